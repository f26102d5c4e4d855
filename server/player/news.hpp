#pragma once
// The box of short news: a line for each thing that others do for a player, there or away.
#include "client/protocol/enums.hpp"
#include "server/core/game_server.hpp"
#include "server/player/news_kept.hpp"

namespace Server {

struct NewsAsked {};  // raised before a player gets his box, for what has come about by itself

namespace News {
// Who does the same again has one line, at its new time, so that nobody fills the box. `from` is 0 for what
// has come about by itself, `item` what it is about; `at` when, for what nobody has looked at since.
void Write(GameServer& server, int usersn, Qm::MessageType type, int from, int item = 0, int at = Now());
// Likewise, of what can be taken back: a photo, a comment on one.
void WriteOf(GameServer& server, int usersn, Qm::MessageType type, int from, int about);
void TakeBack(GameServer& server, int usersn, const std::function<bool(const Kept::Occasion&)>& isOver);
// What the town itself has to say about a thing. Who is there sees it at once.
void Tell(GameServer& server, int usersn, int item, int count, const std::string& words, int at = Now());
}  // namespace News

}  // namespace Server
