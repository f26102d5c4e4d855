#include "server/chat/crier.hpp"

#include "client/config/rows/events.hpp"
#include "client/protocol/messages/chat_skins.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "server/player/players.hpp"
#include "server/shop/presents.hpp"

namespace Server {

using namespace Qm;

namespace {

void TellAll(GameServer& server, const Message& message) {
  for (Session* each : server.Players()) each->Send(message);
}

void PraisePresent(Session& giver, const PresentGiven& present) {
  constexpr int kWorthTelling = 200;  // popularity: the crown, and what is finer
  constexpr double kPause = 30;       // a banner takes the place of one that waits
  GameServer& server = giver.server;
  auto& thing = *server.catalogue.Item(present.itemcode);
  if (thing.value < kWorthTelling || !giver.Allows("crier", 1, kPause)) return;
  Crier::Banner(server, HENGFU_TYPE::HENGFU_SYSTEM_SENDPRESENT, Players::Base(server, giver.usersn).nick,
                Players::Base(server, present.target).nick, thing.name);
}

const Handlers kCrier{When(PraisePresent)};

}  // namespace

void Crier::Announce(GameServer& server, const std::string& text) {
  const auto push = Message::New<CS_PacketSystemGonggaoRes>();
  push->str = text;
  TellAll(server, *push);
}

void Crier::Banner(GameServer& server, HENGFU_TYPE kind, const std::string& first, const std::string& second,
                   const std::string& third) {
  auto& rows = server.Rows<BannerInfo>("banner");
  const auto row = std::ranges::find(rows, kind, &BannerInfo::type);
  if (row == rows.end()) return LogError("The table of banners has no row for " + NameOf(kind));
  const auto banner = Message::New<CS_PacketChatHengfuRes>();
  banner->res = ret_error_code::ERROR_CHAT_NOTICE;
  banner->type = kind;
  banner->content = Format(row->content, first, second, third);
  TellAll(server, *banner);
  Announce(server, banner->content);
}

}  // namespace Server
