#pragma once
// Keeps those up to date who look at the list of rooms.
#include "server/rooms/rooms.hpp"

namespace Server::Lobby {

// In a room or at home, for one who loses the line: seconds in which a game notices that, waits in vain for
// one answer, and signs in again.
constexpr double kPlaceIsKept = 20;

struct PutOutBy {  // of a player
  std::set<int> hosts;
};

// Of a room. Until its time, an invitation opens also a lock that has been set since.
struct OpenInvitations {
  std::map<int, double> until;
};

// Raised for whom somebody looks for. They are in a room, on a square or on the way there, unless the house
// that hears this says otherwise.
struct IsSought {
  bool& isAtHome;
};

bool Shows(Room& room, int usersn);    // to one whom its host has blocked, a room is not there
bool Expects(Room& room, int usersn);  // so that he needs no password
bool OpensTo(Room& room, int usersn);  // if it waits, has a place, and he knows its password
void TellChanged(Room& room);
void TellGone(Room& room);
// What may hide the room from somebody: for him it has gone then.
void Change(Room& room, const std::function<void()>& change);
void TellWhere(GameServer& server, Place place, int usersn, int room);  // 0: in none
// As if all who look had sent it: some kinds of rooms have a list of their own.
void AskAnew(GameServer& server, const Message& request);
std::shared_ptr<Qm::UserStatusInfo> StatusOf(Session& asker, int usersn);

}  // namespace Server::Lobby
