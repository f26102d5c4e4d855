#pragma once
// Inhabitants: players without a connection, with the same records as others. They act mostly by simulated
// requests, and react to the messages sent to them. A feature takes free ones, and releases them when done.
#include "server/core/days.hpp"

namespace Server {

// Raised for each inhabitant after the server starts, and then hourly. Requests to them may have waited since
// a shutdown, or for a slot that is free by now.
struct PendingRequests {};

namespace Inhabitants {

constexpr int kWait = 21 * kDay;  // waiting time for a partner or guild member

const std::vector<Session*>& All(GameServer& server);
Session& Named(GameServer& server, const std::string& nick);
bool Has(GameServer& server, int usersn);

// Takes up to `count` free inhabitants, preferably not from the square, to keep it lively. They are in no
// channel: the caller sets `gameServer` and `channel`.
std::vector<Session*> Reserve(GameServer& server, int count,
                              const std::function<bool(Session&)>& fits = nullptr);
bool Reserve(Session& somebody);  // false for players, and for inhabitants who are not free
void Release(Session& inhabitant);
bool IsFree(Session& somebody);
int CountFree(GameServer& server);

}  // namespace Inhabitants

}  // namespace Server
