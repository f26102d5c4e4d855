// Goods that one player buys for another, also on request. Gifts and requests travel by mail.
#include "server/shop/gifts.hpp"

#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/mail.hpp"
#include "client/protocol/messages/shop.hpp"
#include "server/core/checks.hpp"
#include "server/core/days.hpp"
#include "server/core/results.hpp"
#include "server/player/boxes.hpp"
#include "server/player/news.hpp"
#include "server/player/relations.hpp"
#include "server/shop/gifts_kept.hpp"
#include "server/shop/presents.hpp"
#include "server/social/mailbox.hpp"
#include "server/town/inhabitants.hpp"
#include "server/wishes/wishes.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;
using enum NOTE_TYPE;

namespace {

// Limits the lines of a bill in CheckLetter, and the places that Post fills in one letter.
constexpr std::size_t kPlacesInALetter = 5;
constexpr int kAsksAMinute = 5;

// The checks that gifts and requests share. The caller's code `unknown` stands for a missing
// receiver, too many lines and goods that cannot go into a bag alike.
void CheckLetter(Session& sender, int receiver, const Till::Bill& bill, const std::string& words,
                 ret_error_code unknown) {
  Require(Players::Exists(sender.server, receiver) && bill.goods.size() <= kPlacesInALetter &&
              Till::CanGoIntoBag(sender.server, bill),
          unknown);
  RequireReadable(words, Gifts::kLongestWords);
  Require(!Relations::HasBlocked(sender.server, receiver, sender.usersn), ERROR_SOCIAL_BLACKLIST_EXIST);
}

// One line that the player owns or expects is enough, so a bill is refused as a whole and never in
// part.
bool OwnsOrExpectsAny(GameServer& server, int usersn, const Till::Bill& bill) {
  return std::ranges::any_of(bill.goods,
                             [&](auto& line) { return Till::OwnsOrExpects(server, usersn, line.code); });
}

// Buys goods for another player, on the giver's own account, for a wish or in answer to a request.
// The checks come before the payment, and the payment before the letter.
void SendGift(Session& player, const CS_PacketItemShopSendReq& request, CS_PacketItemShopSendRes&) {
  auto bill = Till::PriceFor(player, request.shopbatch.get(), ERROR_SHOP_SEND_NO_ITEM);
  if (request.wishid) Wishes::MarkFulfilled(player, request);
  if (request.noteid) {
    // Taking the letter out means that a request can be granted only once. It must come from the
    // receiver and name the same goods in the same numbers, or a cheap gift could settle a request
    // for something else.
    auto letter = Mail::RemoveLetter(player, request.noteid);
    Require(letter && letter->head->type == NOTE_TYPE_TAKE && letter->head->sendersn == request.targetsn &&
                letter->head->pid == request.shopbatch->shopid &&
                letter->head->pidcnt == request.shopbatch->buycnt,
            ERROR_SHOP_REFUSED_NOMAIL);
  }
  Gifts::Check(player, request.targetsn, bill, request.content);
  // Comes before Pay, which charges the bill that the coupon was applied to.
  Till::RedeemCoupon(player, bill, request.itemcode, ERROR_SHOP_SEND_CANNOTUSECARD);
  Till::Pay(player, bill, ERROR_SHOP_SEND_NO_MONEY);
  Gifts::Post(player, request.targetsn, bill, request.content,
              request.wishid ? NOTE_TYPE_WISHSEND : NOTE_TYPE_SEND);
}

// Asks another player to buy goods. Nothing is paid here: the goods are priced only to see that
// they are for sale and fit a letter.
void AskFor(Session& player, const CS_PacketItemShopTakeReq& request, CS_PacketItemShopTakeRes&) {
  auto& server = player.server;
  Require(request.targetsn != player.usersn, ERROR_SHOP_TAKE_SELF);
  const auto bill = Till::Price(server, request.shopbatch.get(), ERROR_SHOP_TAKE_NO_ITEM);
  CheckLetter(player, request.targetsn, bill, request.content, ERROR_SHOP_TAKE_UNKNOWN);
  Require(!server.store.Get<Kept::Character>(request.targetsn).refusesBills, ERROR_SHOP_TAKE_REFUSE);
  // Tests the asker and not the target, as the asker would receive the goods.
  Require(!OwnsOrExpectsAny(server, player.usersn, bill), ERROR_SHOP_BUY_ZHEKOU_FOREVER);
  // Allows one open request to each player, so that mailboxes do not fill up.
  std::erase_if(server.store.Get<Kept::Mailbox>(request.targetsn).letters, [&](auto& letter) {
    // A new request thus replaces the player's earlier one to the same target instead of being
    // refused.
    return letter->head->type == NOTE_TYPE_TAKE && letter->head->sendersn == player.usersn;
  });
  Require(player.IsWithinRateLimit("asks", kAsksAMinute, 60), ERROR_SHOP_TAKE_UNKNOWN);
  auto head = Mail::MakeLetterHead(server, player.usersn, NOTE_TYPE_TAKE);
  // For a request, pid holds shop ids and not item codes. SendGift compares them with the order,
  // and AnswerRequest copies them back into one, so isitem gets a false for each.
  head.pid = request.shopbatch->shopid;
  head.pidcnt = request.shopbatch->buycnt;
  head.isitem.assign(head.pid.size(), false);
  Require(Mail::Send(server, request.targetsn, head, request.content), kNoRoomThere);
}

void Refuse(Session& player, const CS_PacketItemShopRefuseReq& request, CS_PacketItemShopRefuseRes&) {
  auto letter = Mail::RemoveLetter(player, request.noteid);
  Require(letter && letter->head->type == NOTE_TYPE_TAKE, ERROR_SHOP_REFUSED_NOMAIL);
  const int asker = letter->head->sendersn;
  // If the asker has blocked this player, the request still disappears, but no letter tells the
  // asker.
  if (!Relations::HasBlocked(player.server, asker, player.usersn))
    Mail::Send(player.server, asker,
               Mail::MakeLetterHead(player.server, player.usersn, NOTE_TYPE_TAKE_REFUSE), "");
}

// Inhabitants unpack gifts, and grant modest requests, up to a daily limit per player.

void OpenMailbox(Session& me) {
  constexpr double kSecondsToNotice = 6;
  me.Ask<CS_PacketNoteListReq>(kSecondsToNotice);
}

// First step of an inhabitant's round: the mark for new mail leads to a request for the list, and
// GoThroughLetters handles the list when it arrives.
void NoticeLetter(Session& me, const CS_PacketRedPointRes& push) {
  if (push.point == REDPOINT::REDPOINT_NOTE && push.bNew) OpenMailbox(me);
}

// Covers letters that are already in the mailbox, for which no new mark may come.
void AnswerPending(Session& me, const PendingRequests&) {
  if (!me.My<Kept::Mailbox>().letters.empty()) OpenMailbox(me);
}

// Counts another gift to `asker` today. False if the limit is reached.
bool CountGrant(GameServer& server, int asker) {
  constexpr int kGiftsADay = 5;
  auto& granted = server.store.Get<Kept::GrantedRequests>(asker);
  if (SetToToday(granted.day)) granted.count = 0;
  // The increment happens only below the limit, and its result is above 0 and so true. With 4
  // granted, the count becomes 5 and the gift is allowed; with 5, it stays 5 and the gift is
  // refused.
  return granted.count < kGiftsADay && ++granted.count;
}

// Grants or refuses a request through the same messages that a player's client sends, so SendGift
// and Refuse do the work and apply their own checks.
void AnswerRequest(Session& me, const PacketNoteInfoLite& head) {
  constexpr int kModestGold = 600;
  auto batch = std::make_shared<ShopBatch>();
  batch->shopid = head.pid;
  batch->buycnt = head.pidcnt;
  const auto bill = Gifts::AffordableBill(me.server, *batch, kModestGold);
  // CountGrant stands last because it changes the count: a request that fails an earlier test uses
  // up none of the asker's daily gifts.
  if (!bill || OwnsOrExpectsAny(me.server, head.sendersn, *bill) || !CountGrant(me.server, head.sendersn))
    return me.Ask<CS_PacketItemShopRefuseReq>(0, [&](auto& request) { request.noteid = head.id; });
  // Gives the inhabitant exactly the price, which SendGift then takes again, so the request must
  // come after this.
  Wallet::Give(me.server, me.usersn, MONEYTYPE::GCASH, bill->gold);
  me.Ask<CS_PacketItemShopSendReq>(0, [&](auto& request) {
    request.targetsn = head.sendersn;
    request.noteid = head.id;
    request.shopbatch = batch;
    request.content = me.server.catalogue.Text("server_gift_granted");
  });
}

void GoThroughLetters(Session& me, const CS_PacketNoteListRes& list) {
  for (auto& head : list.notelist) {
    // Requests are answered, other letters with something attached are fetched, and plain letters
    // stay as they are.
    if (head->type == NOTE_TYPE_TAKE)
      AnswerRequest(me, *head);
    else if (!head->pid.empty())
      me.Ask<CS_PacketNoteFetchReq>(0, [&](auto& request) { request.noteid = head->id; });
  }
}

const Handlers kGifts{Answer(SendGift),
                      Answer(AskFor),
                      Answer(Refuse),
                      OnInhabitantMessage(NoticeLetter),
                      OnInhabitantMessage(GoThroughLetters),
                      When(AnswerPending)};

}  // namespace

// What a giver must meet for any gift, whether bought freely or on request. It changes nothing
// itself, and refuses if the receiver already owns or expects even one of the goods.
void Gifts::Check(Session& giver, int receiver, const Till::Bill& bill, const std::string& words) {
  auto& server = giver.server;
  Require(receiver != giver.usersn, ERROR_SHOP_SEND_SELF);
  Require(Players::Base(server, giver.usersn).level >= server.catalogue.Value("GIVE_NEED_LEVEL"),
          ERROR_SHOP_SEND_NOLEVEL);
  CheckLetter(giver, receiver, bill, words, ERROR_SHOP_SEND_UNKNOWN);
  Require(!OwnsOrExpectsAny(server, receiver, bill), ERROR_SHOP_SEND_WISH_ALREADY);
}

// Turns the refusal that Price throws into an empty result, so that callers need not catch it.
// With a limit of 600, a bill of 600 gold passes, while one of 601, or with a single diamond, does
// not.
std::optional<Till::Bill> Gifts::AffordableBill(GameServer& server, const ShopBatch& goods, int mostGold) {
  try {
    const auto bill = Till::Price(server, &goods, ERROR_SHOP_SEND_NO_ITEM);
    if (!bill.diamonds && bill.gold <= mostGold) return bill;
  } catch (const Refusal&) {  // no longer for sale
  }
  return std::nullopt;
}

// Spreads the goods over as many letters as they need, then writes one piece of news and reports
// the gift's worth. The bill must have at least one line, since the news names the first.
void Gifts::Post(Session& giver, int receiver, const Till::Bill& bill, const std::string& words,
                 NOTE_TYPE type) {
  auto& server = giver.server;
  // Kept as a pattern, so that each further letter starts with the same sender and type but
  // nothing attached.
  const auto empty = Mail::MakeLetterHead(server, giver.usersn, type);
  auto head = empty;
  std::size_t taken = 0;
  for (auto& line : bill.goods) {
    // A box counts with all that it contains, so one line may take several places.
    const std::size_t places = Boxes::Contents(server, line.code, line.count).size();
    // Lines of 3, 2 and 1 places make two letters: the first is full at 5, and the third line
    // opens the next. The test of `taken` keeps a line that alone needs more than 5 places from
    // sending an empty letter ahead of it.
    if (taken && taken + places > kPlacesInALetter) {  // sends this letter; only the last has the text
      Mail::Send(server, receiver, std::exchange(head, empty), "");
      taken = 0;
    }
    taken += places;
    Mail::Attach(head, line.code, line.count);
  }
  Mail::Send(server, receiver, head, words);
  News::Write(server, receiver, MessageType::MessageType_Present, giver.usersn, bill.goods.front().code);
  if (giver.isInhabitant) return;  // the server paid
  // Brings both currencies to gold. If a diamond counted as 10 gold, 500 gold and 20 diamonds
  // would make 700.
  const std::int64_t price = bill.gold + bill.diamonds * server.catalogue.Value("GOLD_FOR_A_DIAMOND");
  const std::int64_t worth = price / server.catalogue.Divisor("GOLD_FOR_CLOSENESS");
  // The event holds an int, so a greater worth is cut to the largest one before the cast.
  Raise(giver, PresentGiven{receiver, static_cast<int>(std::min<std::int64_t>(worth, INT32_MAX))});
}

}  // namespace Server
