// A player's money, of four kinds, and hearts.
#include "server/core/damaged_record.hpp"
#include "server/core/days.hpp"
#include "server/player/listener.hpp"
#include "server/player/mail.hpp"
#include "server/player/spending.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr const char* kWealthForADiamond = "WEALTHEXP_EXCHANGE1";

// The array follows the numbering of MONEYTYPE, so its order must not change. A negative kind
// turns into a huge index and is refused along with those past the end. The result refers to the
// stored number itself, so callers change the record directly.
int& Purse(GameServer& server, int usersn, MONEYTYPE money) {
  auto& base = Players::Base(server, usersn);
  auto& character = server.store.Get<Kept::Character>(usersn);
  int* purses[] = {&base.gcash, &base.mcash, &character.partyCoins, &character.wcash};
  Require(static_cast<std::size_t>(money) < std::size(purses), ERROR_OPERATE_FAILED);
  return *purses[static_cast<std::size_t>(money)];
}

// Mails the part of `amount` that does not fit, as with a full bag, but drops it if `code` is 0.
void AddOrMail(GameServer& server, int usersn, int& purse, std::int64_t amount, int code) {
  // The range check makes the later casts to int lossless. With 2147483000 in the purse and 1000
  // to add, 647 fit and the other 353 are mailed.
  Require(amount >= 0 && amount <= INT32_MAX, ERROR_OPERATE_FAILED);
  const int fits = static_cast<int>(std::min<std::int64_t>(amount, INT32_MAX - purse));
  purse += fits;
  if (fits == amount || !code) return;
  PacketNoteInfoLite head;
  Mail::Attach(head, code, static_cast<int>(amount) - fits);
  Mail::Send(server, usersn, head, server.catalogue.Text("server_purse_was_full"));
}

// A negative amount is refused with the same code as a lack of money, since it would otherwise add
// to the purse. As the amount is at most the purse, the cast loses nothing.
void Subtract(int& purse, std::int64_t amount, ret_error_code tooLittle) {
  Require(amount >= 0 && amount <= purse, tooLittle);
  purse -= static_cast<int>(amount);
}

// Updates hearts on access. `nexttili` is the time at which the next heart is due, 0 while none grows.
int& UpdateHearts(GameServer& server, int usersn) {
  auto& base = Players::Base(server, usersn);
  const int most = server.catalogue.Value("MAX_HEART"), seconds = server.catalogue.Value("HEART_GROWUP_SEC");
  if (!base.nexttili) base.nexttili = Now() + seconds;
  LimitDeadline(base.nexttili, seconds);
  // Catches up on the time since the last access, one heart per interval. With 3 of 5 hearts, 600
  // seconds each and the next due 700 seconds ago, two are added; that makes 5, so the timer is
  // then cleared.
  for (; base.tili < most && base.nexttili <= Now(); base.nexttili += seconds) ++base.tili;
  if (base.tili >= most) base.nexttili = 0;
  return base.tili;
}

}  // namespace

void Wallet::Give(GameServer& server, int usersn, MONEYTYPE money, std::int64_t amount) {
  AddOrMail(server, usersn, Purse(server, usersn, money), amount, Mail::ItemCodeOf(money));
  Players::SendPlayerValues(server, usersn);
}

bool Wallet::HasSpaceFor(GameServer& server, int usersn, MONEYTYPE money, int amount) {
  // Subtracting from the maximum avoids the overflow that adding `amount` to the purse could
  // cause.
  return amount <= INT32_MAX - Purse(server, usersn, money);
}

// The charge comes first, so a refused payment is not counted.
void Wallet::Pay(Session& player, MONEYTYPE money, std::int64_t amount, ret_error_code tooLittle) {
  Spending::PayRefundable(player, money, amount, tooLittle);
  Spending::Count(player.server, player.usersn, money, amount);
}

void Spending::PayRefundable(Session& player, MONEYTYPE money, std::int64_t amount,
                             ret_error_code tooLittle) {
  if (amount && money == MONEYTYPE::MCASH) player.server.catalogue.readings.NoteRead(kWealthForADiamond);
  // A price of 0 skips the MayCharge check, so free goods do not depend on it.
  Require(!amount || player.server.MayCharge(player), ERROR_SHOP_BUY_UNKNOWN);
  Subtract(Purse(player.server, player.usersn, money), amount, tooLittle);
  Players::SendPlayerValues(player.server, player.usersn);
}

// Listeners get the diamonds, while experience gets points: at a rate of 10, a payment of 30 gives
// 300 points, and `spends` hears 30. The product is worked out in 64 bits and capped, as it may
// exceed an int. A payer who is offline is counted like an ordinary player.
void Spending::Count(GameServer& server, int usersn, MONEYTYPE money, std::int64_t amount) {
  const Session* player = server.FindPlayer(usersn);
  const bool isTheTowns = player && player->isInhabitant;  // inhabitants' payments do not count
  if (money != MONEYTYPE::MCASH || amount <= 0 || isTheTowns) return;
  const std::int64_t points = amount * server.catalogue.Value(kWealthForADiamond);
  SkipIfDamaged(server, [&] {
    Experience::GiveSpendingPoints(server, usersn,
                                   static_cast<int>(std::min<std::int64_t>(points, INT32_MAX)));
    PlayerListener::Call(&PlayerHooks::spends, server, usersn, static_cast<int>(amount));
  });
}

void Spending::Buy(Session& player, MONEYTYPE money, std::int64_t price, ret_error_code tooLittle) {
  Wallet::Pay(player, money, price, tooLittle);
  if (price) CountPurchase(player.server, player.usersn);
}

void Spending::CountPurchase(GameServer& server, int usersn) {
  SkipIfDamaged(server, [&] { PlayerListener::Call(&PlayerHooks::buys, server, usersn); });
}

int Hearts::Count(GameServer& server, int usersn) { return UpdateHearts(server, usersn); }

// Gifts may go past MAX_HEART, since AddOrMail stops at the limit of an int. Growth then rests
// until the count is below MAX_HEART again.
void Hearts::Give(GameServer& server, int usersn, int count) {
  constexpr int kHearts = 700005;
  AddOrMail(server, usersn, UpdateHearts(server, usersn), count, kHearts);
  Players::SendPlayerValues(server, usersn);
}

bool Hearts::Take(GameServer& server, int usersn, int count) {
  // Updating first credits the hearts that have grown since the last access, so they can be spent
  // now. The later update leaves a running timer alone; it starts one only if the hearts were full
  // before.
  int& hearts = UpdateHearts(server, usersn);
  if (hearts < count) return false;
  hearts -= count;
  UpdateHearts(server, usersn);  // starts the timer of the next heart
  Players::SendPlayerValues(server, usersn);
  return true;
}

}  // namespace Server
