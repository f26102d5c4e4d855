#pragma once
// Rooms and their slots. Not rolled back: change them only after a handler's last Require.
#include <map>
#include <optional>
#include <set>

#include "client/protocol/records/rooms.hpp"
#include "server/core/listener.hpp"
#include "server/core/results.hpp"
#include "server/player/players.hpp"

namespace Server {

constexpr int kDancerSlots = 4;  // the rest are for watchers, except in social and singing rooms
constexpr int kNoTeams = 0, kTeams = 1, kCouples = 2;  // a room's `teammode`
constexpr int kOfEachGender = 2;                       // dancers in couples mode
constexpr int kModesInFamily = 100;                    // gamemode = 100 * teammode (ladder: 3) + dance mode
constexpr int kClassic = 1, kFalling = 2, kDrum = 3, kBubble = 4;
// Replaces a room's password in messages to clients. Clients send it to return to the room after a reconnect.
constexpr const char* kLocked = "*";

// A channel of a game server, where players meet.
struct Place {
  int gameServer = 0, channel = 0;
  static Place Of(const Session& player) { return {player.gameServer, player.channel}; }
  auto operator<=>(const Place&) const = default;
};

struct Room {
  Room(GameServer& server, Place place) : server(server), place(place) {}

  GameServer& server;
  const Place place;
  Qm::PacketRoomInfo info;  // as sent to clients
  std::string password;
  bool isEntered = false;    // true during Rooms::KeepOpenWhile
  bool isFirstShow = false;  // a newcomer's first room: no password opens it until a round ends
  std::vector<std::shared_ptr<Qm::PacketSlotUserInfo>> slots;  // never null; features may edit them
  std::vector<Session*> sessions;                              // by slot; null if empty or disconnected
  std::set<int> invited;                                       // they need no password
  FeatureStates notes;                                         // state of features

  int Number() const { return info.roomno; }
  int Mode() const { return static_cast<int>(info.gamemode) % kModesInFamily; }
  bool IsWaiting() const { return info.state == Qm::FIELD_STATE::FIELD_STATE_WAIT; }
  bool IsForSinging() const { return !info.ktvpos.empty(); }     // see server/karaoke
  bool IsOpen() const { return IsWaiting() || IsForSinging(); }  // players may join karaoke during a song
  int SeatCount() const;                                         // slots that are not for watchers
  int PlayerIn(int slot) const;                                  // 0: nobody, or no such slot
  int SlotOf(int usersn) const;                                  // -1 if not in the room
  bool IsDancer(int usersn) const;
  std::vector<int> DancerSlots() const;  // slots taken by dancers
  std::optional<int> FreeSeat() const { return FreeSlot(0, SeatCount()); }
  bool MayDance(int usersn) const;  // if a seat is free; couples mode limits each gender
  std::optional<int> FreeWatcherSlot() const { return FreeSlot(SeatCount(), static_cast<int>(slots.size())); }
  bool AllAreReady() const;
  bool TeamsAreFair() const;
  Qm::TEAMIDX TeamFor(int slot) const;  // team that most needs this dancer

  // Sends a message to all players in the room but `except`.
  template <class Push>
  void Tell(std::function<void(Push&)> fill = nullptr, const Session* except = nullptr) {
    auto push = Message::New<Push>();
    if (fill) fill(*push);
    Tell(*push, except);
  }
  void Tell(const Message& push, const Session* except = nullptr);
  void After(double seconds, std::function<void(Room&)> job);  // dropped if the room closes first
  // Repeats `run`, each time after a pause, even when a run fails.
  void Every(double (*pause)(Room&), void (*run)(Room&));

 private:
  std::optional<int> FreeSlot(int from, int to) const;
};

struct InvitedToRoom {  // raised for a player invited into a room
  int by, room;
};

// Events of rooms. A feature subscribes at the top level of its source:
//
//   const RoomListener kStars{{.roundEnds = StoreStars}};
//
// Listeners run in no particular order: one that needs the effects of others uses Room::After(0, ...).
struct RoomHooks {
  void (*wantsSeat)(Room&, Session&) = nullptr;  // before looking for a free seat
  void (*entered)(Room&, Session&) = nullptr;
  void (*moves)(Room&, int usersn) = nullptr;                      // between dancers and watchers
  void (*left)(Room&, int usersn) = nullptr;                       // the slot is already empty
  void (*closes)(Room&) = nullptr;                                 // the last player has left
  void (*changesState)(Room&) = nullptr;                           // from waiting to a round, or back
  void (*danceBegins)(Room&, int usersn) = nullptr;                // for one player; may repeat
  void (*earns)(GameServer&, Qm::PacketRecord& record) = nullptr;  // before paying; may edit `record`
  // Called before the results are sent, with the best first. Listeners may edit them.
  void (*roundEnds)(Room&, std::vector<std::shared_ptr<Qm::PacketRecord>>&) = nullptr;
};
using RoomListener = Listener<RoomHooks>;

namespace Rooms {
Room* Find(GameServer& server, int number);
Room* Of(Session& player);
Room* FindByPlayer(GameServer& server, int usersn);  // even if disconnected
std::vector<Room*> All(GameServer& server);

// Opens an empty room; seat somebody in the same job. Refuses when there are too many rooms.
Room& Open(GameServer& server, Place place, const Qm::PacketRoomInfo& settings, bool big = false);
// Moves the player into a free slot, out of any other room. The first dancer becomes master. Notifies only
// the others.
void Seat(Room& room, Session& player, int slot);
// Runs `enter`, which seats a player. Keeps the room open even if its last inhabitant leaves to make way.
void KeepOpenWhile(Room& room, const std::function<void()>& enter);
// Unseat notifies the others, and a player who is kicked. The room closes when its last player leaves.
enum class Parting { OnPlayerLeaving, Kicked };
void Unseat(Room& room, int slot, Parting parting = Parting::OnPlayerLeaving);
void Kick(Room& room, int slot, int reason = 0);  // by the server; notifies the player, too
// Moves a player between dancers and watchers. `hasMadeWay` tells clients that others had been waiting.
void Move(Room& room, int from, int to, bool hasMadeWay = false);
void SetTeam(Room& room, int slot, Qm::TEAMIDX team);
void MakeMaster(Room& room, int slot);
void SetPassword(Room& room, const std::string& password);
void UpdateLobby(Room& room);  // after a change that the lobby shows

std::shared_ptr<Qm::PacketRoomInfo> Info(const Room& room);
void DescribePlayer(GameServer& server, int usersn, Qm::PacketSlotUserInfo& slot);  // as the player looks now
}  // namespace Rooms

// Handles a request from a player in a room. The handler tells the room about success; a refusal goes to the
// player only, if `Reply` has a code.
template <class Reply, class Request>
Handler InRoom(void (*run)(Room&, Session&, const Request&)) {
  return On<Request>([run](Session& player, const Request& request) {
    try {
      Room* room = Rooms::Of(player);
      Require(room, kNoLongerInRoom);
      run(*room, player, request);
      player.StoreGrantedRequest();
    } catch (const Refusal& refusal) {
      player.RollBack();
      if constexpr (requires(Reply reply) { reply.res; })
        player.Send<Reply>([&](Reply& answer) { answer.res = refusal.code; });
    }
  });
}

}  // namespace Server
