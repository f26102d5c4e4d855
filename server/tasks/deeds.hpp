#pragma once
// Counts what players do, for tasks, badges, the first seven days, the jigsaw and friendship points. A
// feature reports a deed in one line, within its own job:
//
//   Deeds::Count(server, usersn, Deed::Draw, 5);
//
// Other features read the counts, or listen:
//
//   const DeedListener kPieces{{.counted = Advance}};
#include "server/core/game_server.hpp"
#include "server/core/listener.hpp"

namespace Server {

// Tables and saves use the numbers: only append.
enum class Deed {
  Dance = 1,
  Sing = 2,
  EarnStar = 3,  // each star of each round
  Chat = 4,
  Win = 5,  // a dance against others
  DanceWithoutMiss = 6,
  DanceTopGrade = 7,
  SingTopGrade = 8,
  Follow = 9,
  GivePresent = 10,
  Buy = 11,
  SpendDiamond = 12,
  SignIn = 13,
  Level = 14,  // the total is the player's level
  DanceWithFriend = 15,
  SingWithFriend = 16,
  GiveFriendPresent = 17,
  FinishTask = 18,
  Draw = 19,
  Grab = 20,
  WinToy = 21,
  Wish = 22,
  FulfilWish = 23,
  GetPet = 24,
  JoinGuild = 25,
  HelpAtWedding = 26,
  ShareSong = 27,  // sings or hears a song to its end: for players without microphone
  // Not 29 to 36, 44 to 46 or 70: clients use these numbers for links to shop pages.
  LearnFallingNotes = 37,
  LearnDrum = 38,
  LearnBubbles = 39,
  RateGame = 40,  // reported by the client, without proof
};

namespace Deeds {
void Count(GameServer& server, int usersn, Deed deed, int times = 1);
int Total(GameServer& server, int usersn, Deed deed);
int Today(GameServer& server, int usersn, Deed deed);
}  // namespace Deeds

struct DeedHooks {
  void (*counted)(GameServer&, int usersn, Deed, int times) = nullptr;
};
using DeedListener = Listener<DeedHooks>;

}  // namespace Server
