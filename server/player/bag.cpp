// The bag: items that a player owns, and those worn.
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/shop.hpp"
#include "server/core/days.hpp"
#include "server/player/expiry_kept.hpp"
#include "server/player/listener.hpp"
#include "server/player/looks.hpp"
#include "server/player/mail.hpp"
#include "server/player/news.hpp"
#include "server/player/prices.hpp"
#include "server/player/spending.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;
using enum BIGTYPE;

namespace {

constexpr std::uint32_t kNever = UINT32_MAX;  // clients show an expiry five or more years ahead as permanent
constexpr int kPocket = 100008;               // an item that adds bag slots, and takes none

BIGTYPE TypeOf(const CatalogueItem& thing) { return static_cast<BIGTYPE>(thing.type); }

const CatalogueItem& RequireItem(GameServer& server, int code) {
  const auto thing = server.catalogue.Item(code);
  Require(thing, ERROR_OPERATE_FAILED);
  return *thing;
}

void TellBagChanged(GameServer& server, int usersn) {
  if (Session* player = server.FindPlayer(usersn))
    player->SendReplacingEarlier(*Message::New<CS_PacketUpdateBagRes>());
}

// Money, points and pets are catalogue items, so that rewards can name them. False for other items.
bool GiveMoneyOrPoints(GameServer& server, int usersn, const CatalogueItem& thing, int count) {
  switch (TypeOf(thing)) {
    case BIGTYPE_GCASH:
      Wallet::Give(server, usersn, MONEYTYPE::GCASH, count);
      break;
    case BIGTYPE_MCASH:
      Wallet::Give(server, usersn, MONEYTYPE::MCASH, count);
      break;
    case BIGTYPE_WCASH:
      Wallet::Give(server, usersn, MONEYTYPE::WCASH, count);
      break;
    case BIGTYPE_REDHEART:
      Hearts::Give(server, usersn, count);
      break;
    case BIGTYPE_EXP:
      Experience::Give(server, usersn, count);
      break;
    case BIGTYPE_POPULAR:
      Experience::GivePopularity(server, usersn, count);
      break;
    case BIGTYPE_AVPET:
      // Handled by whoever listens to this hook; pets.cpp connects it to Pets::Give.
      PlayerListener::Call(&PlayerHooks::getsPet, server, usersn, thing.id, count);
      break;
    default:
      // Tells AddToBag to go on and put the item into the bag.
      return false;
  }
  return true;
}

// Credits the price of an item already owned forever. False if the shop has no price for it.
bool RefundItsPrice(GameServer& server, int usersn, const CatalogueItem& thing, int days) {
  const auto offer = Prices::OfferForDays(server, thing.id, days);
  if (!offer) return false;
  constexpr int kInDiamonds = 1;
  // The offer may cover more days than were given; then only that part is credited, but at least
  // 1. If 30 days cost 300, 7 days bring 300 * 7 / 30 = 70. A count for ever is not a part and
  // brings the full cost.
  const bool inDiamonds = offer->costType == kInDiamonds, isPart = days > 0 && days < offer->times;
  const int worth = isPart ? std::max(offer->cost * days / offer->times, 1) : offer->cost;
  Wallet::Give(server, usersn, inDiamonds ? MONEYTYPE::MCASH : MONEYTYPE::GCASH, worth);
  News::Tell(server, usersn, thing.id, worth,
             server.catalogue.Text(inDiamonds ? "server_bag_diamonds_instead" : "server_bag_gold_instead",
                                   thing.name, worth));
  return true;
}

int CountBagExtensions(GameServer& server, int usersn) {
  auto* pockets = Bag::Find(server, usersn, kPocket);
  return pockets ? pockets->itemcnt : 0;
}

// Each kind of item takes one slot. Fragments take none, nor do items withdrawn from the catalogue.
// Inhabitants get items for years, and always have room.
bool HasSlotFor(GameServer& server, int usersn, int code) {
  if (const Session* player = server.FindPlayer(usersn); player && player->isInhabitant) return true;
  auto takesAPlace = [&](int code) {
    const auto thing = server.catalogue.Item(code);
    return code != kPocket && thing && TypeOf(*thing) != BIGTYPE_FRAG;
  };
  int places = server.catalogue.Value("BAG_LIMIT");
  if (const int pockets = CountBagExtensions(server, usersn))
    places += pockets * server.catalogue.Value("BAG_POCKET");
  // A kind already in the bag needs no new slot. The comparison is strict because a new kind takes
  // one more: with a limit of 50 and 2 pockets of 10 slots, the 70th kind fits and the 71st does
  // not.
  return !takesAPlace(code) || Bag::Find(server, usersn, code) ||
         std::ranges::count_if(Bag::Items(server, usersn),
                               [&](auto& item) { return takesAPlace(item->itemcode); }) < places;
}

void ExtendLease(PacketItemInfo& item, int days) {
  // A running lease is extended from its end, an expired or undated one starts now: 3 days left
  // and 7 more make 10. The sum is made in 64 bits and cut to kNever, so it cannot wrap round to
  // an early date. A permanent item stays permanent.
  const std::int64_t from = std::max<std::int64_t>(item.expireddate, Now());
  item.itemcnt = 1;
  item.in_intime = true;
  item.expireddate =
      days == Bag::kForEver
          ? kNever
          : static_cast<std::uint32_t>(std::min<std::int64_t>(from + std::int64_t{days} * kDay, kNever));
}

// False when the bag is full.
bool AddToBag(GameServer& server, int usersn, int code, int count) {
  auto& thing = RequireItem(server, code);
  Require(Players::Exists(server, usersn) && (count > 0 || count == Bag::kForEver), ERROR_OPERATE_FAILED);
  // Comes before the slot check, so that money, points and pets arrive even when the bag is full.
  if (GiveMoneyOrPoints(server, usersn, thing, count)) return true;
  if (!HasSlotFor(server, usersn, code)) return false;
  auto* item = Bag::Find(server, usersn, code);
  // If there is no price to credit, the code goes on, and ExtendLease leaves the item permanent.
  if (item && item->expireddate == kNever && RefundItsPrice(server, usersn, thing, count)) return true;
  if (!item) item = Bag::Items(server, usersn).emplace_back(std::make_shared<PacketItemInfo>()).get();
  item->itemcode = code;
  if (thing.isTimed) {
    constexpr int kLentShare = 5;  // a lease brings a fifth of the charm, as in the cart
    // Has to run before ExtendLease, which may set the date to kNever and so hide that the item
    // was not permanent before. A charm of 50 brings 50 for ever and 10 for a lease of any length.
    if (thing.charm && item->expireddate != kNever)
      Experience::GiveCharm(server, usersn, count == Bag::kForEver ? thing.charm : thing.charm / kLentShare);
    ExtendLease(*item, count);
  } else {
    // An untimed item given for ever is a single piece.
    const int pieces = count == Bag::kForEver ? 1 : count;
    // Compares with the room left, since the sum itself could overflow. The caller sees false, as
    // for a full bag, so Bag::Reward sends the pieces by mail.
    if (pieces > INT32_MAX - item->itemcnt) return false;
    item->itemcnt += pieces;
  }
  TellBagChanged(server, usersn);
  return true;
}

// An outfit also covers coat and trousers.
bool CoversBodySlot(int site, int other) {
  constexpr int kOutfit = 0, kCoat = 2, kTrousers = 3;
  return site == other || (site == kOutfit && (other == kCoat || other == kTrousers));
}

// Clothes are compared by body slot, in both directions: a coat replaces an outfit and an outfit
// replaces a coat, while coat and trousers go together. Other types clash if their subtypes are
// equal.
bool HaveSameBodySlot(const CatalogueItem& one, const CatalogueItem& other) {
  if (one.type != other.type) return false;
  if (TypeOf(one) != BIGTYPE_AVATAR) return one.subType == other.subType;
  return CoversBodySlot(one.site, other.site) || CoversBodySlot(other.site, one.site);
}

void Equip(Session& player, const CS_PacketItemEquipReq& request, CS_PacketItemEquipRes& answer) {
  answer.itemcode = request.itemcode;
  answer.inuse = request.inuse;
  auto& server = player.server;
  auto* item = Bag::Find(server, player.usersn, request.itemcode);
  Require(item, ERROR_ITEM_EQUIP_NOITEM);
  // Takes off whatever clashes, which includes the item itself if it is worn already. The flag
  // therefore has to be set after the loop. Worn returns a new list, but it shares the items, so
  // the change reaches the bag.
  if (request.inuse)
    for (auto& worn : Bag::Worn(server, player.usersn))
      if (HaveSameBodySlot(RequireItem(server, worn->itemcode), RequireItem(server, item->itemcode)))
        worn->inuse = false;
  item->inuse = request.inuse;
  Looks::Update(player);
}

void BuyBagSlots(Session& player, const CS_PacketItemBuyBagReq&, CS_PacketItemBuyBagRes&) {
  auto& server = player.server;
  // Counts the pieces of the pocket item, all of which share one entry in the bag.
  Require(CountBagExtensions(server, player.usersn) < server.catalogue.Value("BAG_POCKETS_MOST"),
          ERROR_ITEM_BUY_BAG_LIMIT);
  Bag::Give(server, player.usersn, kPocket, 1, ERROR_ITEM_BUY_BAG_FAILED);
  server.catalogue.readings.NoteRead("BAG_POCKET");  // so that MayCharge checks the pocket's size
  Spending::Buy(player, MONEYTYPE::GCASH, server.catalogue.Value("BAG_POCKET_PRICE"),
                ERROR_ITEM_BUY_BAG_NO_MONEY);
}

const Handlers kBag{Answer(Equip), Answer(BuyBagSlots)};

}  // namespace

// Each access first dates undated leases and removes expired items, so callers see only valid
// ones. Even a mere lookup can therefore shrink the list: do not keep iterators or plain item
// pointers across a later call.
Bag::List& Bag::Items(GameServer& server, int usersn) {
  auto& bag = server.store.Get<Kept::Bag>(usersn);
  auto& items = bag.items;
  for (auto& item : items)  // a timed item stored without a date is permanent
    if (const auto thing = item->expireddate ? nullptr : server.catalogue.Item(item->itemcode);
        thing && thing->isTimed)
      ExtendLease(*item, kForEver);
  std::erase_if(items, [&, now = Now()](auto& item) {
    // A date of 0 means no expiry, and an item ends in the very second of its date. The comparison
    // is made without converting between signed and unsigned values.
    const bool hasRunOut = item->expireddate && std::cmp_less_equal(item->expireddate, now);
    if (!hasRunOut) return false;
    // Each code is listed once, while `at` keeps the latest expiry among the items removed.
    if (!std::ranges::count(bag.ranOut, item->itemcode)) bag.ranOut.push_back(item->itemcode);
    int& at = server.store.Get<Kept::RanOut>(usersn).at;
    at = std::max(at, static_cast<int>(item->expireddate));
    return true;
  });
  return items;
}

Bag::List Bag::Worn(GameServer& server, int usersn) {
  // Copies the list, so erasing here does not touch the bag. Items that left the catalogue are
  // skipped, so Equip can look up all the rest.
  List worn = Items(server, usersn);
  std::erase_if(worn, [&](auto& item) { return !item->inuse || !server.catalogue.Item(item->itemcode); });
  return worn;
}

// The bag owns the result. The pointer is valid only until the item expires or is used up.
PacketItemInfo* Bag::Find(GameServer& server, int usersn, int code) {
  for (auto& item : Items(server, usersn))
    if (item->itemcode == code) return item.get();
  return nullptr;
}

// For callers that must know of a full bag: it fails with their error. Reward sends the items by
// mail instead. A count of 0 is refused here and ignored there.
void Bag::Give(GameServer& server, int usersn, int code, int count, ret_error_code full) {
  Require(AddToBag(server, usersn, code, count), full);
}

void Bag::Reward(GameServer& server, int usersn, int code, int count) {
  if (!count || AddToBag(server, usersn, code, count)) return;
  PacketNoteInfoLite head;
  Mail::Attach(head, code, count);
  Mail::Send(server, usersn, head, server.catalogue.Text("server_bag_was_full"));
}

void Bag::Take(Session& player, int code, int count, ret_error_code tooFew) {
  auto* item = Find(player.server, player.usersn, code);
  Require(item && count > 0 && count <= item->itemcnt, tooFew);
  item->itemcnt -= count;
  // Noted now, because the next line may destroy the item.
  const bool wasWorn = item->inuse && !item->itemcnt;
  std::erase_if(Items(player.server, player.usersn), [](auto& each) { return each->itemcnt == 0; });
  TellBagChanged(player.server, player.usersn);
  // The looks are updated only after the item is gone, and only if it was worn.
  if (wasWorn) Looks::Update(player);
}

}  // namespace Server
