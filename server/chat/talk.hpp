#pragma once
// Shared by all chat channels: bans, limits on lines, and the sender's details.
#include "server/chat/pens.hpp"
#include "server/player/players.hpp"
#include "server/player/portrait.hpp"
#include "server/tasks/deeds.hpp"

namespace Server {

// Result codes of the chat. Their texts are in content/scripts/texts/chat_en.lua.
constexpr auto kTalksTooFast = static_cast<Qm::ret_error_code>(343);
constexpr auto kNobodyListens = static_cast<Qm::ret_error_code>(344);  // not in a room, a guild or a house
constexpr auto kTooManyBanners = static_cast<Qm::ret_error_code>(345);

// Raised for a player. Features fill in the members of the player's guild, or the partners at home.
struct GuildListeners {
  std::vector<int>& players;
};
struct HouseListeners {
  std::vector<int>& players;
};

// The player whom an inhabitant answers: only that player's channel gets the line.
struct AnsweredPlayer {
  int usersn = 0;
};

namespace Talk {

constexpr const char *kLineLength = "CHAT_MAX_NUM", *kHornLength = "HORN_MAX_NUM";  // banners use the latter

void Ban(GameServer& server, int usersn, int seconds);  // 0 lifts the ban
int SecondsBanned(Session& player);
// Refuses players who are banned or too fast, and text that is not plain or longer than the setting
// `longest`. Floods lead to a temporary ban.
void Check(Session& player, const std::string& content, int type, const char* longest = kLineLength);
// Rate-limits public lines by address. Beyond the limit, a player may still send one line per 30 seconds.
void LimitByAddress(Session& player);
bool CanReach(int speaker, Session& listener);  // false if the listener has blocked the speaker

// Returns the message for listeners, with the speaker's details.
template <class Line, class Request>
std::shared_ptr<Line> MakeLine(Session& player, const Request& request) {
  const auto& base = Players::Base(player.server, player.usersn);
  auto line = Message::New<Line>();
  line->res = Qm::ret_error_code::ERROR_CHAT_NOTICE;
  line->sourcesn = base.usersn;
  FillPlayerFields(*line, base);
  line->pencode = Pens::ChosenPenOrBubble(player.server, player.usersn, Qm::PENBG_TYPE::TYPE_COLOR_PEN);
  line->bgcode = Pens::ChosenPenOrBubble(player.server, player.usersn, Qm::PENBG_TYPE::TYPE_QIPAO);
  line->content = request.content;
  line->type = request.type;
  return line;
}

// Like Check; also counts the deed, and sets a ban's seconds left.
template <class Request, class Reply>
void CheckRequest(Session& player, const Request& request, Reply& answer, const char* longest = kLineLength) {
  answer.remainsec = SecondsBanned(player);
  Check(player, request.content, request.type, longest);
  Deeds::Count(player.server, player.usersn, Deed::Chat);
}

}  // namespace Talk

}  // namespace Server
