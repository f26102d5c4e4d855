// Extras for payments: VIP levels with gifts, a daily present, and month cards. The numbers are in
// content/scripts/pay/vip.lua.
#include "server/pay/vip.hpp"

#include "client/protocol/messages/rewards.hpp"
#include "server/core/days.hpp"
#include "server/player/boxes.hpp"
#include "server/player/mail.hpp"
#include "server/town/square.hpp"

namespace Server {

using namespace Qm;

namespace {

constexpr auto kNotReached = static_cast<ret_error_code>(8301), kTaken = static_cast<ret_error_code>(8302);
constexpr int kFirstPay = 0, kDailyPresent = -1;  // sent in place of a VIP level
// The payment total is kept in tenths of the price's unit, so the VIP_EXP_ values are in tenths
// too.
constexpr int kDaysOfCard = 30, kTenths = 10;

// The level is appended to the name: "VIP_GIFT_" and 3 read the value VIP_GIFT_3.
int LevelValue(Session& player, const char* name, int level) {
  return player.server.catalogue.Value(name + std::to_string(level));
}

bool IsSecondCard(const std::string& product) { return product.starts_with("month2"); }

// Sends all diamonds due, also for missed days.
void SendCardDiamonds(Session& player) {
  for (auto& card : player.My<Kept::Payments>().cards) {
    // A `paidUpTo` after today moves back to today, and `lastDay` by as much, so that the days
    // still to come are kept. On day 100, a card paid up to 102 and ending on 130 becomes 100 and
    // 128.
    const int ahead = std::max(card->paidUpTo - DayOf(Now()), 0);  // days, if the clock once ran ahead
    card->paidUpTo -= ahead;
    card->lastDay -= ahead;
    // Counts the days after `paidUpTo`, up to today or the card's end. On day 100, a card paid up
    // to 97 owes 3 days, but only 1 if it ended on 98. A second call on the same day finds 0.
    const int days = std::min(DayOf(Now()), card->lastDay) - card->paidUpTo;
    if (days <= 0) continue;
    card->paidUpTo += days;
    auto& catalogue = player.server.catalogue;
    PacketNoteInfoLite head;
    Mail::Attach(head, Mail::ItemCodeOf(MONEYTYPE::MCASH),
                 days * catalogue.Value(IsSecondCard(card->product) ? "MONTH2_PER_DAY_DIAMOND"
                                                                    : "MONTH1_PER_DAY_DIAMOND"));
    Mail::Send(player.server, player.usersn, head, catalogue.Text("server_month_card"));
  }
}

void ProlongCard(Session& player, const std::string& product) {
  // Pays what an expired card still owes, before its `paidUpTo` is reset below and those days are
  // lost.
  SendCardDiamonds(player);
  auto& cards = player.My<Kept::Payments>().cards;
  auto found = std::ranges::find(cards, product, [](auto& card) { return card->product; });
  auto& card = found != cards.end() ? **found : *cards.emplace_back(std::make_shared<Kept::MonthCard>());
  card.product = product;
  // A new or expired card starts from yesterday, so that today counts: on day 100 both become 99,
  // and the card runs from 100 to 129. A running card keeps its dates and just gets 30 days more.
  if (card.lastDay < DayOf(Now())) card.lastDay = card.paidUpTo = DayOf(Now()) - 1;
  card.lastDay += kDaysOfCard;
  SendCardDiamonds(player);
}

void DescribePayments(Session& player, const CS_PacketRechargeInfoReq&, CS_PacketRechargeInfoRes& answer) {
  SendCardDiamonds(player);
  auto& paid = player.My<Kept::Payments>();
  answer.recharge = paid.total;
  answer.pid = paid.products;
  answer.gotvipreward = paid.gifts;
  if (paid.dayOfPresent == DayOf(Now())) answer.gotvipreward.push_back(kDailyPresent);
  // `lastDay` + 1 is the first day without the card. The clamp gives 0 for expired cards and keeps
  // the value within an int.
  for (auto& card : paid.cards)  // the answer has the seconds left
    (IsSecondCard(card->product) ? answer.monthcard2 : answer.monthcard) = static_cast<int>(
        std::clamp<std::int64_t>(Midnight(card->lastDay + 1 - DayOf(Now())) - Now(), 0, INT32_MAX));
}

void TakeGift(Session& player, const CS_PacketVipOnceRewardGetReq& request,
              CS_PacketVipOnceRewardGetRes& answer) {
  const int wanted = answer.viplevel = request.viplevel;
  const int level = Players::Base(player.server, player.usersn).vip;
  auto& paid = player.My<Kept::Payments>();
  if (wanted == kDailyPresent) {
    Require(level > 0, kNotReached);
    // Both the test and the record: it sets the day, and fails if that was today already.
    Require(SetToToday(paid.dayOfPresent), kTaken);
    return Boxes::Reward(player.server, player.usersn, LevelValue(player, "VIP_PRESENT_", level));
  }
  // The first-payment gift needs any payment at all. Each level up to the current one has its own
  // gift, to be taken once.
  Require(wanted == kFirstPay ? paid.total > 0 : wanted > 0 && wanted <= level, kNotReached);
  Require(!std::ranges::count(paid.gifts, wanted), kTaken);
  paid.gifts.push_back(wanted);
  Boxes::Reward(player.server, player.usersn, LevelValue(player, "VIP_GIFT_", wanted));
}

template <class Occasion>
void SendCardDiamondsOnEvent(Session& player, const Occasion&) {
  SendCardDiamonds(player);
}

const Handlers kVip{Answer(DescribePayments), Answer(TakeGift), When<NewDay>(SendCardDiamondsOnEvent),
                    When<Square::Arrived>(SendCardDiamondsOnEvent)};

}  // namespace

void Vip::CountPayment(Session& player, const std::string& product, int price) {
  auto& paid = player.My<Kept::Payments>();
  // Adds no more than the room left, so the total stops at INT32_MAX.
  paid.total += std::min(price * kTenths, INT32_MAX - paid.total);
  // Listed once, however often it is bought. Credit in orders.cpp doubles a product that is not
  // listed here, so it must look before it calls this.
  if (!std::ranges::count(paid.products, product)) paid.products.push_back(product);
  int& level = Players::Base(player.server, player.usersn).vip;
  const int before = level;
  // One payment can raise several levels. The limit is tested first, so no threshold is read
  // beyond the highest level.
  while (level < player.server.catalogue.Value("VIP_LEVELS") &&
         paid.total >= LevelValue(player, "VIP_EXP_", level + 1))
    ++level;
  if (level != before) Raise(player, LooksChanged{});  // others see the new VIP mark
  Players::SendPlayerValues(player.server, player.usersn);
  if (product.starts_with("month")) ProlongCard(player, product);
}

}  // namespace Server
