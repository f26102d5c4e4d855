/*
 * Walks an item's offers by rising shop number, which must be adjacent and ordered by length: of
 * 1, 7 and 30 days, asking for 3 gives 7.
 */
#include "server/player/prices.hpp"

#include "server/player/players.hpp"

namespace Server {

Maybe<const Qm::CatalogueOffer> Prices::OfferForDays(GameServer& server, int code, int days) {
  auto offer = server.catalogue.OfferOf(code);
  while (offer && offer->item == code && offer->times != Bag::kForEver &&
         (days == Bag::kForEver || offer->times < days))
    offer = server.catalogue.Offer(offer->shopID + 1);
  // The walk may have run on into another item's offers.
  return offer && offer->item == code ? offer : nullptr;
}

}  // namespace Server
