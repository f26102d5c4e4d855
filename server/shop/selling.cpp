// Selling makes room in a full bag: all of a kind at once, for a part of the shop's lowest price.
#include "client/protocol/messages/shop.hpp"
#include "server/player/prices.hpp"
#include "server/shop/till.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr int kInDiamonds = 1;

void Sell(Session& player, const CS_PacketItemSellReq& request, CS_PacketItemSellRes& answer) {
  auto& server = player.server;
  Require(!request.itemcode.empty() && request.itemcode.size() <= Till::kMostLines,
          ERROR_ITEM_SELL_CANNOT_DEL);
  std::int64_t price = 0;
  for (int code : request.itemcode) {
    auto* owned = Bag::Find(server, player.usersn, code);
    const auto offer = server.catalogue.OfferOf(code);
    // An item with an expiry date is refused, unless that date is the mark of owning it for good.
    // A date of 0 does not count as lent.
    const bool isLent = owned && owned->expireddate && !Till::OwnsForGood(server, player.usersn, code);
    Require(owned && offer && !isLent, ERROR_ITEM_SELL_CANNOT_DEL);
    const int count = owned->itemcnt;
    const int rate = offer->costType == kInDiamonds ? server.catalogue.Value("GOLD_FOR_A_DIAMOND") : 1;
    // Supposing 10 gold for a diamond and 20 percent, a cost of 30 diamonds is worth 30 * 10 * 20
    // / 100 = 60 gold.
    const std::int64_t worth =
        std::int64_t{offer->cost} * rate * server.catalogue.Value("SELL_PERCENT") / 100;
    // The cost covers a whole pack, so pieces count in proportion: at 60 gold for a pack of 10, 3
    // pieces bring 18. Timed items are not divided.
    const int bought = server.catalogue.Item(code)->isTimed ? 1 : std::max(offer->times, 1);  // pack size
    const std::int64_t proceeds = worth * count / bought;
    Require(proceeds <= INT32_MAX, ERROR_ITEM_SELL_CANNOT_DEL);
    Bag::Take(player, code, count, ERROR_ITEM_SELL_CANNOT_DEL);
    price += proceeds;
    if (proceeds) Wallet::Give(server, player.usersn, MONEYTYPE::GCASH, proceeds);
  }
  // Only after the loop is the whole sum known, to compare with the price the player was shown.
  Require(server.MayCharge(player), ERROR_SHOP_BUY_UNKNOWN);
  Prices::RequireShown(request.price, price);
  answer.itemcode = request.itemcode;
}

const Handlers kSelling{Answer(Sell)};

}  // namespace

}  // namespace Server
