#pragma once
// What a room may be called, and what it may dance to, and where.
#include "client/config/rows/songs.hpp"
#include "server/rooms/rooms.hpp"

namespace Qm {
struct CS_PacketRoomCreateReq;
}

namespace Server::Choices {

constexpr int kEasy = 1, kHard = 3;

bool IsName(const std::string& name);
bool IsPassword(const std::string& password);
bool IsDanceMode(Qm::GAMEMODE mode);  // alone, in teams or as couples
bool MayUseStage(Session& player, Qm::ROOMKIND kind, int stage);
int Stage(Session& player, const Qm::CS_PacketRoomCreateReq& request);  // of a new room
// Some stages are nobody's, unless a feature that hears this gives them to the player.
struct WantsStage {
  int stage;
  bool& may;
};
int SocialStage(GameServer& server);

const Qm::DanceSongInfo* Song(GameServer& server, int id, int mode);  // none without charts for the mode
bool IsLesson(const Qm::DanceSongInfo& song);
int DrawSong(GameServer& server, int mode);  // 0: there is none
// The teacher's own rooms begin with the lesson. Whoever chooses its song in a waiting room has no teacher,
// and dances a newcomer's first song: this says which song a round is danced to.
void ChooseSong(Room& room, int song);
int DancedSong(Room& room);
void TellSong(Room& room);
void ReplaceLostSong(Room& room);  // by another: it has been taken back, or has no charts for the room's mode
// What a new room for dancing begins with.
void Dance(Session& player, const Qm::CS_PacketRoomCreateReq& request, Qm::PacketRoomInfo& settings);

}  // namespace Server::Choices
