#pragma once
// Where goods of the shop are priced and paid, whoever gets them. Each step refuses as Require does.
#include "client/protocol/records/items.hpp"
#include "server/player/players.hpp"

namespace Server::Till {

constexpr int kMostLines = 50, kMostPieces = 9999;

struct Line {
  int code = 0;
  int count = 0;  // pieces, days of a timed thing, or Bag::kForEver
};

struct Bill {
  std::vector<Line> goods;
  std::int64_t gold = 0, diamonds = 0;
};

// What a basket costs. Refuses an absent or empty one, odd counts, and what is not for sale.
Bill Price(GameServer& server, const Qm::ShopBatch* batch, Qm::ret_error_code notForSale);
// Likewise, and refuses what is above the buyer's VIP level.
Bill PriceFor(Session& buyer, const Qm::ShopBatch* batch, Qm::ret_error_code notForSale);
// Takes the coupon out of the bag and its worth off the diamonds. 0 is none.
void Redeem(Session& payer, Bill& bill, int coupon, Qm::ret_error_code doesNotApply);
void Pay(Session& payer, const Bill& bill, Qm::ret_error_code tooLittle);  // a purchase, unless it is free
bool FitsABag(GameServer& server, const Bill& bill);                       // babies' clothes hang elsewhere
bool OwnsForGood(GameServer& server, int usersn, int code);
bool HasForGood(GameServer& server, int usersn,
                int code);  // or it waits in the mail or for a group: one is enough
void Deliver(GameServer& server, int usersn, const Bill& bill);  // refuses what they have for good, too
// Uses up so many: those in the bag first, and what is missing is bought on the spot, for no more than was
// shown. Of a pack they keep the rest.
void Spend(Session& player, int code, int count, Qm::ret_error_code cannot, int shownPrice = -1);

}  // namespace Server::Till
