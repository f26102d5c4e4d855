#pragma once
// Functions on players for all features; with a `usersn`, also for offline ones. Each change checks its
// amount, refuses as Require does, and notifies the player. Only these give or take money, experience, items.
#include "server/core/game_server.hpp"
#include "server/player/bag_kept.hpp"
#include "server/player/mail_kept.hpp"
#include "server/player/news_kept.hpp"
#include "server/player/players_kept.hpp"

namespace Server {

// Sends a message to the player, if online.
template <class Push>
void Tell(GameServer& server, int usersn, std::function<void(Push&)> fill = nullptr) {
  if (Session* player = server.FindPlayer(usersn)) player->Send<Push>(std::move(fill));
}

struct LooksChanged {};  // raised when data that others see has changed: clothes, name, guild, pet ...

namespace Players {
Qm::PacketBaseInfo& Make(Session& player, const std::string& nick);  // adds starting money and items
bool Exists(GameServer& server, int usersn);
int Find(GameServer& server, const std::string& nick);     // 0: none
Qm::PacketBaseInfo& Base(GameServer& server, int usersn);  // refuses if there is no such player
std::shared_ptr<Qm::PacketUserInfo> Info(GameServer& server, int usersn);  // as others see the player
void CountRound(GameServer& server, int usersn);
bool HasJustLeft(GameServer& server, int usersn);  // within two minutes; may soon return
void SendPlayerValues(GameServer& server,
                      int usersn);  // sends PacketUpdateInfo; call after changing its data
}  // namespace Players

namespace Wallet {
// Gold or diamonds that do not fit into the purse come by mail. Other money beyond its limit is lost.
void Give(GameServer& server, int usersn, Qm::MONEYTYPE money, std::int64_t amount);
bool HasSpaceFor(GameServer& server, int usersn, Qm::MONEYTYPE money, int amount);
void Pay(Session& player, Qm::MONEYTYPE money, std::int64_t amount, Qm::ret_error_code tooLittle);
}  // namespace Wallet

// A player with fewer than MAX_HEART hearts gets one every HEART_GROWUP_SEC seconds.
namespace Hearts {
int Count(GameServer& server, int usersn);
void Give(GameServer& server, int usersn, int count);
bool Take(GameServer& server, int usersn, int count);  // false if too few
}  // namespace Hearts

// Points fill levels, whose sizes are in tables. Each function returns the player's new level.
namespace Experience {
int Give(GameServer& server, int usersn, int points);  // pays the rewards of new levels
int GiveCharm(GameServer& server, int usersn, int points);
int GivePopularity(GameServer& server, int usersn, int points);
int GiveSpendingPoints(GameServer& server, int usersn, int points);
}  // namespace Experience

namespace Bag {
using List = std::vector<std::shared_ptr<Qm::PacketItemInfo>>;
constexpr int kForEver = -1;
List& Items(GameServer& server, int usersn);  // without expired items
List Worn(GameServer& server, int usersn);
Qm::PacketItemInfo* Find(GameServer& server, int usersn, int code);
// `count` is a number of pieces, or of days for a timed item, or kForEver. Codes of money, hearts, points and
// pets are credited as such.
void Give(GameServer& server, int usersn, int code, int count,
          Qm::ret_error_code full = Qm::ret_error_code::ERROR_SHOP_BUY_NO_SLOT);
// Like Give, but sends the item by mail if the bag is full. Does nothing if `count` is 0.
void Reward(GameServer& server, int usersn, int code, int count);
void Take(Session& player, int code, int count, Qm::ret_error_code tooFew);
}  // namespace Bag

namespace Dots {
void Light(GameServer& server, int usersn, Qm::REDPOINT point);
void Clear(GameServer& server, int usersn, Qm::REDPOINT point);
}  // namespace Dots

namespace Mail {
// Sends a letter, and sets its number and date. A full mailbox drops a letter without attachments, preferably
// a stranger's. False if that is the new one.
bool Send(GameServer& server, int usersn, Qm::PacketNoteInfoLite head, const std::string& text);
}  // namespace Mail

}  // namespace Server
