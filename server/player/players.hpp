#pragma once
// What every feature needs of a player, whether there or away. Each change checks its amount, refuses as
// Require does, and tells the player by itself. Nobody else changes money, levels or bags.
#include "server/core/game_server.hpp"
#include "server/player/bag_kept.hpp"
#include "server/player/mail_kept.hpp"
#include "server/player/news_kept.hpp"
#include "server/player/players_kept.hpp"

namespace Server {

// A message for somebody who may be away.
template <class Push>
void Tell(GameServer& server, int usersn, std::function<void(Push&)> fill = nullptr) {
  if (Session* player = server.FindPlayer(usersn)) player->Send<Push>(std::move(fill));
}

struct LooksChanged {};  // raised when a player has put something on or taken it off

namespace Players {
Qm::PacketBaseInfo& Make(Session& player, const std::string& nick);  // with what everybody starts with
bool Exists(GameServer& server, int usersn);
int Find(GameServer& server, const std::string& nick);     // 0: nobody
Qm::PacketBaseInfo& Base(GameServer& server, int usersn);  // refuses when there is no such player
std::shared_ptr<Qm::PacketUserInfo> Info(GameServer& server, int usersn);  // as others see them, dressed
void CountRound(GameServer& server, int usersn);
bool HasJustLeft(GameServer& server, int usersn);  // and may be back at once: the line was lost, perhaps
void TellValues(GameServer& server, int usersn);   // after a change of another member of PacketUpdateInfo
}  // namespace Players

namespace Wallet {
void Give(GameServer& server, int usersn, Qm::MONEYTYPE money, std::int64_t amount);  // the rest by mail
bool HasRoomFor(GameServer& server, int usersn, Qm::MONEYTYPE money, int amount);
void Pay(Session& player, Qm::MONEYTYPE money, std::int64_t amount, Qm::ret_error_code tooLittle);
}  // namespace Wallet

// Below MAX_HEART, one grows every HEART_GROWUP_SEC.
namespace Hearts {
int Count(GameServer& server, int usersn);
void Give(GameServer& server, int usersn, int count);
bool Take(GameServer& server, int usersn, int count);  // false: there are too few
}  // namespace Hearts

// Points fill one level after the other, as the tables say. Each gives the level that the player has then.
namespace Experience {
int Give(GameServer& server, int usersn, int points);  // with the rewards of each new level
int GiveCharm(GameServer& server, int usersn, int points);
int GivePopularity(GameServer& server, int usersn, int points);
int GiveSpending(GameServer& server, int usersn, int points);
}  // namespace Experience

namespace Bag {
using List = std::vector<std::shared_ptr<Qm::PacketItemInfo>>;
constexpr int kForEver = -1;
List& Items(GameServer& server, int usersn);  // without what has run out
List Worn(GameServer& server, int usersn);
Qm::PacketItemInfo* Find(GameServer& server, int usersn, int code);
// Anything of the catalogue: pieces, or days of a timed thing, or kForEver. The codes of money, hearts and
// points go where they belong.
void Give(GameServer& server, int usersn, int code, int count,
          Qm::ret_error_code full = Qm::ret_error_code::ERROR_SHOP_BUY_NO_SLOT);
// Likewise, but by mail when it is full. A row may say that there is none of it.
void Reward(GameServer& server, int usersn, int code, int count);
void Take(Session& player, int code, int count, Qm::ret_error_code tooFew);
}  // namespace Bag

namespace Dots {
void Light(GameServer& server, int usersn, Qm::REDPOINT point);
void PutOut(GameServer& server, int usersn, Qm::REDPOINT point);
}  // namespace Dots

namespace Mail {
// Numbers and dates the letter. In a full box, one that has nothing attached makes room. False when that is
// the new one, as all others come from people whom its owner follows.
bool Send(GameServer& server, int usersn, Qm::PacketNoteInfoLite head, const std::string& text);
}  // namespace Mail

}  // namespace Server
