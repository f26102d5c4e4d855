#pragma once
// The box of short news: what others do for a player, and the server's messages about items.
#include "client/protocol/enums.hpp"
#include "server/core/game_server.hpp"
#include "server/player/news_kept.hpp"

namespace Server {

struct NewsRequested {};  // raised when the box is requested, so that features add events that came due

namespace News {
// Adds an entry. Repeating an action moves its entry to the new time, so that nobody floods the box. `from`
// is 0 for events without a sender, `item` is the subject; `at` is the time, if it was earlier.
void Write(GameServer& server, int usersn, Qm::MessageType type, int from, int item = 0, int at = Now());
// Writes news that can be withdrawn. `about` is the number of a photo, for example.
void WriteAbout(GameServer& server, int usersn, Qm::MessageType type, int from, int about);
void Withdraw(GameServer& server, int usersn, const std::function<bool(const Kept::Occasion&)>& isOver);
// A message from the server about an item. Shown at once to players online.
void Tell(GameServer& server, int usersn, int item, int count, const std::string& words, int at = Now());
}  // namespace News

}  // namespace Server
