#pragma once
// What all channels of the chat share: who may talk, what a line may be, and how it is signed.
#include "server/chat/pens.hpp"
#include "server/player/players.hpp"
#include "server/player/portrait.hpp"
#include "server/tasks/deeds.hpp"

namespace Server {

// Their sentences stand in content/scripts/texts/chat_en.lua.
constexpr auto kTalksTooFast = static_cast<Qm::ret_error_code>(343);
constexpr auto kNobodyListens = static_cast<Qm::ret_error_code>(344);  // not in a room, a guild or a house
constexpr auto kTooManyBanners = static_cast<Qm::ret_error_code>(345);

// Raised for a speaker. The feature that knows his guild, or who is in the house with him, lists them all.
struct GuildListens {
  std::vector<int>& players;
};
struct HouseListens {
  std::vector<int>& players;
};

// Of a resident, who stands on every channel's square: whom he answers just now, on hers alone.
struct AnswersOnSquare {
  int usersn = 0;
};

namespace Talk {

constexpr const char *kLineLength = "CHAT_MAX_NUM", *kHornLength = "HORN_MAX_NUM";  // also of banners

void Ban(GameServer& server, int usersn, int seconds);  // 0 lifts it
int BannedFor(Session& player);                         // seconds
// Refuses one who is banned or too fast, and a text that is not plain or longer than the value of that name.
// Who keeps on being too fast is banned for a while.
void Check(Session& player, const std::string& content, int type, const char* longest = kLineLength);
// Before a line goes to everybody: refuses it when many others have come from the same address. But each of
// the players there may say something now and then, whatever his neighbours do.
void CheckCrowd(Session& player);
bool Reaches(int speaker, Session& listener);  // not one who has blocked him

// The line as its listeners get it.
template <class Line, class Request>
std::shared_ptr<Line> Signed(Session& player, const Request& request) {
  const auto& base = Players::Base(player.server, player.usersn);
  auto line = Message::New<Line>();
  line->res = Qm::ret_error_code::ERROR_CHAT_NOTICE;
  line->sourcesn = base.usersn;
  Portray(*line, base);
  line->pencode = Pens::InUse(player.server, player.usersn, Qm::PENBG_TYPE::TYPE_COLOR_PEN);
  line->bgcode = Pens::InUse(player.server, player.usersn, Qm::PENBG_TYPE::TYPE_QIPAO);
  line->content = request.content;
  line->type = request.type;
  return line;
}

// As Check, and an answer that refuses says how long a ban still lasts.
template <class Request, class Reply>
void Admit(Session& player, const Request& request, Reply& answer, const char* longest = kLineLength) {
  answer.remainsec = BannedFor(player);
  Check(player, request.content, request.type, longest);
  Deeds::Count(player.server, player.usersn, Deed::Chat);
}

}  // namespace Talk

}  // namespace Server
