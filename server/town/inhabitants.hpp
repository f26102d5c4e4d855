#pragma once
// The people of the town: players without a line, with everybody's records. They act only by Session::Ask and
// react by Hears. A feature takes some who are free, and lets them go when it is done with them.
#include "server/core/days.hpp"

namespace Server {

// Raised for each of them when the server has started, and then each hour. What others have asked him for may
// wait since the server went down, or for a place that is free by now.
struct WhatWaits {};

namespace Inhabitants {

constexpr int kWait = 21 * kDay;  // for a player who stays away, in a couple or a guild

const std::vector<Session*>& All(GameServer& server);
Session& Named(GameServer& server, const std::string& nick);
bool Has(GameServer& server, int usersn);

// Fewer when not so many are free. Those at home come first, so that the square stays lively. Whoever is free
// is in no channel: the taker sets `gameServer` and `channel`.
std::vector<Session*> Take(GameServer& server, int count,
                           const std::function<bool(Session&)>& fits = nullptr);
bool Take(Session& somebody);  // false for a player, and for one who is taken
void Release(Session& inhabitant);
bool IsFree(Session& somebody);
int CountFree(GameServer& server);

}  // namespace Inhabitants

}  // namespace Server
