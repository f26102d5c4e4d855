#pragma once
// Prices shop goods and takes payment, for the buyer's own use or as gifts.
#include "client/protocol/records/items.hpp"
#include "server/player/players.hpp"

namespace Server::Till {

constexpr int kMostLines = 50, kMostPieces = 9999;

struct Line {
  int code = 0;
  int count = 0;  // pieces, days of a timed item, or Bag::kForEver
};

struct Bill {
  std::vector<Line> goods;
  std::int64_t gold = 0, diamonds = 0;
};

// Prices a basket. Refuses an absent or empty one, bad counts, and items not for sale.
Bill Price(GameServer& server, const Qm::ShopBatch* batch, Qm::ret_error_code notForSale);
// Like Price, but also refuses items above the buyer's VIP level.
Bill PriceFor(Session& buyer, const Qm::ShopBatch* batch, Qm::ret_error_code notForSale);
// Takes the coupon from the bag, and its value off the diamonds. Coupon 0 is none.
void RedeemCoupon(Session& payer, Bill& bill, int coupon, Qm::ret_error_code doesNotApply);
void Pay(Session& payer, const Bill& bill, Qm::ret_error_code tooLittle);  // counts a purchase, unless free
bool CanGoIntoBag(GameServer& server, const Bill& bill);                   // false for babies' clothes
bool OwnsForGood(GameServer& server, int usersn, int code);
bool OwnsOrExpects(GameServer& server, int usersn, int code);  // for good: owned, mailed, or owed by a group
void Deliver(GameServer& server, int usersn, const Bill& bill);  // refuses items owned for good, or expected
// Uses up `count` items: first from the bag, then bought on the spot, for at most `shownPrice`. The player
// keeps the rest of a pack.
void UseOrBuy(Session& player, int code, int count, Qm::ret_error_code cannot, int shownPrice = -1);

}  // namespace Server::Till
