#pragma once
// The list of a channel's rooms, who may enter them, and where players are.
#include "server/rooms/rooms.hpp"

namespace Server::Lobby {

// Seconds that a seat is kept after a lost connection: enough to notice it, wait for one answer in vain, and
// sign in again.
constexpr double kPlaceIsKept = 20;

struct HostsWhoKicked {  // per player: masters and hosts who kicked the player
  std::set<int> hosts;
};

// Per room: players invited for a while. An open invitation also bypasses a password set later.
struct OpenInvitations {
  std::map<int, double> until;
};

// Raised when somebody looks for a player. The house sets `isAtHome` if the player is there, not in a
// room or square.
struct AtHomeQuery {
  bool& isAtHome;
};

bool IsVisible(Room& room, int usersn);                // false if blocked by the master, except for hosts
bool MayEnterWithoutPassword(Room& room, int usersn);  // if invited, or a host
bool MayEnter(Room& room, int usersn);                 // invited to a private room; others: not blocked
void TellChanged(Room& room);
void TellClosed(Room& room);
// Runs `change`, then removes the room from lists that may no longer show it.
void ChangeVisibility(Room& room, const std::function<void()>& change);
void TellLocation(GameServer& server, Place place, int usersn, int room);  // 0: no room
// Simulates a request of every player in the lobby: some kinds of rooms have a list of their own to update.
void SimulateRequestForAll(GameServer& server, const Message& request);
std::shared_ptr<Qm::UserStatusInfo> StatusOf(Session& asker, int usersn);

}  // namespace Server::Lobby
