#pragma once
// Rooms of every kind, and who sits where. They are notes: change them after a handler's last Require.
#include <map>
#include <optional>
#include <set>

#include "client/protocol/records/rooms.hpp"
#include "server/core/listener.hpp"
#include "server/core/results.hpp"
#include "server/player/players.hpp"

namespace Server {

constexpr int kDancerSlots =
    4;  // the slots behind them are for watchers; in social and singing rooms all are alike
constexpr int kNoTeams = 0, kTeams = 1, kCouples = 2;  // a room's `teammode`
constexpr int kOfEachGender = 2;                       // in a room of couples
constexpr int kModesInFamily =
    100;  // a game mode's hundreds are its team mode, the rest says how it is danced
constexpr int kClassic = 1, kFalling = 2, kDrum = 3, kBubble = 4;
// Stands for a room's password in all that leaves the server.
constexpr const char* kLocked = "*";

// Where players meet: a channel of a game server.
struct Place {
  int gameServer = 0, channel = 0;
  static Place Of(const Session& player) { return {player.gameServer, player.channel}; }
  auto operator<=>(const Place&) const = default;
};

struct Room {
  Room(GameServer& server, Place place) : server(server), place(place) {}

  GameServer& server;
  const Place place;
  Qm::PacketRoomInfo info;  // as it is sent
  std::string password;
  bool isEntered = false;    // just now; see Rooms::LetIn
  bool isFirstShow = false;  // of a newcomer: until a round has ended, no password opens the door
  std::vector<std::shared_ptr<Qm::PacketSlotUserInfo>> slots;  // none is missing; features may edit them
  std::vector<Session*> sessions;  // by slot; none where it is empty, or its player has lost the line
  std::set<int> invited;           // they need no password
  Notes notes;                     // what features keep with the room

  int Number() const { return info.roomno; }
  int Mode() const { return static_cast<int>(info.gamemode) % kModesInFamily; }
  bool Waits() const { return info.state == Qm::FIELD_STATE::FIELD_STATE_WAIT; }
  bool IsForSinging() const { return !info.ktvpos.empty(); }  // see server/karaoke
  bool IsOpen() const { return Waits() || IsForSinging(); }   // a song can be heard from any place in it
  int Seats() const;                                          // how many of the slots are not for watchers
  int PlayerIn(int slot) const;                               // 0: nobody, or no such slot
  int SlotOf(int usersn) const;                               // -1: not here
  bool Dances(int usersn) const;
  std::vector<int> Dancers() const;  // their slots
  std::optional<int> FreeSeat() const { return FreeSlot(0, Seats()); }
  bool MayDance(int usersn) const;  // once there is a free seat
  std::optional<int> FreeWatcherSlot() const { return FreeSlot(Seats(), static_cast<int>(slots.size())); }
  bool AllAreReady() const;
  bool TeamsAreFair() const;
  Qm::TEAMIDX TeamFor(int slot) const;  // where that dancer is needed most

  // To everybody in the room.
  template <class Push>
  void Tell(std::function<void(Push&)> fill = nullptr, const Session* except = nullptr) {
    auto push = Message::New<Push>();
    if (fill) fill(*push);
    Tell(*push, except);
  }
  void Tell(const Message& push, const Session* except = nullptr);
  void After(double seconds, std::function<void(Room&)> job);  // unless the room is gone by then
  // Again and again, behind a pause each. One that fails does not end the rest.
  void Every(double (*pause)(Room&), void (*run)(Room&));

 private:
  std::optional<int> FreeSlot(int from, int to) const;
};

struct Invited {  // raised for whoever is invited into a room
  int by, room;
};

// What a feature wants to hear of rooms, at the top level of its source:
//
//   const RoomListener kStars{{.roundEnds = EarnStars}};
//
// None may count on being called before or behind another: who needs what others do waits for the job's end.
struct RoomHooks {
  void (*wantsSeat)(Room&, Session&) = nullptr;  // before a free one is looked for
  void (*entered)(Room&, Session&) = nullptr;
  void (*moves)(Room&, int usersn) = nullptr;                      // between dancers and watchers
  void (*left)(Room&, int usersn) = nullptr;                       // the slot is empty by now
  void (*closes)(Room&) = nullptr;                                 // the last one has left
  void (*changesState)(Room&) = nullptr;                           // from waiting to a round, or back
  void (*danceBegins)(Room&, int usersn) = nullptr;                // for one of them; perhaps told again
  void (*earns)(GameServer&, Qm::PacketRecord& record) = nullptr;  // before it is paid; may be changed
  // Before the results go out, best first; they may be changed.
  void (*roundEnds)(Room&, std::vector<std::shared_ptr<Qm::PacketRecord>>&) = nullptr;
};
using RoomListener = Listener<RoomHooks>;

namespace Rooms {
Room* Find(GameServer& server, int number);
Room* Of(Session& player);
Room* Holding(GameServer& server, int usersn);  // also one who has lost the line
std::vector<Room*> All(GameServer& server);

// An empty room with these settings; seat somebody in the same job. Refuses when there are too many.
Room& Open(GameServer& server, Place place, const Qm::PacketRoomInfo& settings, bool big = false);
// Out of any other room, into a free slot; the first one is the master. The others are told, the player is
// not.
void Seat(Room& room, Session& player, int slot);
// Runs what seats somebody. Whoever makes way for her does not end the room, though he were the last one.
void LetIn(Room& room, const std::function<void()>& enter);
// The others are told, and go on. The room ends with its last player.
enum class Parting { Leaves, Kicked };
void Unseat(Room& room, int slot, Parting parting = Parting::Leaves);
void PutOut(Room& room, int slot, int reason = 0);  // by the server, and the player is told so
// Between dancers and watchers. `hasMadeWay`: the others need not wait for the player any longer.
void Move(Room& room, int from, int to, bool hasMadeWay = false);
void SetTeam(Room& room, int slot, Qm::TEAMIDX team);
void MakeMaster(Room& room, int slot);
void Lock(Room& room, const std::string& password);
void Announce(Room& room);  // after a change that the lobby shows

std::shared_ptr<Qm::PacketRoomInfo> Info(const Room& room);
void Describe(GameServer& server, int usersn, Qm::PacketSlotUserInfo& slot);  // as the player looks now
}  // namespace Rooms

// A request of somebody in a room. What is granted, the handler tells the room; a refusal goes to the one who
// asked, if the reply can carry it.
template <class Reply, class Request>
Handler InRoom(void (*run)(Room&, Session&, const Request&)) {
  return On<Request>([run](Session& player, const Request& request) {
    try {
      Room* room = Rooms::Of(player);
      Require(room, kNoLongerInRoom);
      run(*room, player, request);
      player.Grant();
    } catch (const Refusal& refusal) {
      player.TakeBack();
      if constexpr (requires(Reply reply) { reply.res; })
        player.Send<Reply>([&](Reply& answer) { answer.res = refusal.code; });
    }
  });
}

}  // namespace Server
