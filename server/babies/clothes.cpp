// The babies' clothes: bought by either partner, and worn by one baby at a time.
#include "client/protocol/messages/babies.hpp"
#include "server/babies/babies.hpp"
#include "server/core/results.hpp"
#include "server/shop/till.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

bool IsGarment(const CatalogueItem* thing) {
  return thing && thing->type == static_cast<int>(BIGTYPE::BIGTYPE_BABY_AVATAR);
}

BabyAvatar* FindGarment(Kept::Nursery& nursery, int code) {
  // A nursery holds each garment once, which Buy, MoveClothesToNursery and RestoreWornClothes all
  // check here before they add one. The result points to the garment itself, not into the list, so
  // it stays valid while the list grows.
  const auto found = std::ranges::find(nursery.clothes, code, &BabyAvatar::itemcode);
  return found == nursery.clothes.end() ? nullptr : found->get();
}

void Buy(Session& player, const CS_PacketBabyAvatarBuyReq& request, CS_PacketBabyAvatarBuyRes& answer) {
  answer.pid = request.pid;
  auto& nursery = Babies::Nursery(player);
  ShopBatch basket;
  basket.shopid = request.pid;
  // One of each garment, since a nursery cannot hold a second.
  basket.buycnt.assign(request.pid.size(), 1);
  auto bill = Till::PriceFor(player, &basket, ERROR_OPERATE_FAILED);
  Till::RedeemCoupon(player, bill, request.itemcode, ERROR_SHOP_BUY_CANNOT_USECARD);
  for (auto& line : bill.goods) {
    Require(IsGarment(player.server.catalogue.Item(line.code)), ERROR_OPERATE_FAILED);
    // Garments of earlier lines are already in the nursery, so this also refuses a request that
    // names the same one twice.
    Require(!FindGarment(nursery, line.code), ERROR_BABY_AVATAR_BUY_ALREADY);
    auto& garment = *nursery.clothes.emplace_back(std::make_shared<BabyAvatar>());
    // Decides who gets the garment back if the couple parts while no baby wears it.
    garment.buyersn = player.usersn;
    garment.itemcode = line.code;
    garment.sec = Bag::kForEver;
  }
  Till::Pay(player, bill, ERROR_BABY_AVATAR_BUY_NOMONEY);
  Babies::TellPartner<CS_PacketBabyUpdateRes>(player);
}

// Puts clothes on a baby. The request has a 0 for each empty place.
void Dress(Session& player, const CS_PacketBabyAvatarReq& request, CS_PacketBabyAvatarRes& answer) {
  answer.babyid = request.babyid;
  auto& baby = Babies::RequireBaby(player, request.babyid);
  auto& nursery = Babies::Nursery(player);
  // Undresses the baby first. Otherwise a garment it keeps on would count as worn and be refused
  // below.
  for (auto& garment : nursery.clothes)
    if (garment->babyid == baby.id) garment->babyid = 0;
  baby.avatarid.clear();
  std::set<int> places;
  for (int code : request.itemcode) {
    if (!code) continue;
    auto* garment = FindGarment(nursery, code);
    const auto thing = player.server.catalogue.Item(code);
    // The subType is the place on the body, and insert fails for a second garment in the same
    // place. IsGarment has to come before it, as it also rules out a null item.
    Require(garment && IsGarment(thing) && places.insert(thing->subType).second, ERROR_OPERATE_FAILED);
    // This baby wears nothing at this point, so a babyid here is the other baby's.
    Require(!garment->babyid, kOtherBabyWearsIt);
    constexpr int kBoth = 3;
    // An item's gender of 3 fits both, and its value is the lowest stage that may wear it: a value
    // of 2 refuses a baby at stage 1.
    Require((thing->gender == kBoth || thing->gender == static_cast<int>(baby.gender)) &&
                thing->value <= baby.evol,
            ERROR_OPERATE_FAILED);
    garment->babyid = baby.id;
    baby.avatarid.push_back(code);
  }
  answer.itemcode = baby.avatarid;
  answer.babyavatar = nursery.clothes;
  if (baby.usersn) Babies::Publish(player.server, baby.usersn);
  Babies::TellPartner<CS_PacketBabyUpdateRes>(player);
}

const Handlers kClothes{Answer(Buy), Answer(Dress)};

}  // namespace

void Babies::ReturnClothesToOwners(GameServer& server, int couple) {
  // Worn garments go to the baby's record, where RestoreWornClothes finds them, and the others to
  // their buyer's. The nursery's list is left as it is, so the caller has to empty it, or the
  // garments would be in two places.
  for (auto& garment : server.store.Get<Kept::Nursery>(couple).clothes)
    (garment->babyid ? server.store.Get<Kept::Baby>(garment->babyid).clothes
                     : server.store.Get<Kept::Parent>(garment->buyersn).clothes)
        .push_back(garment);
}

// Moves the partners' clothes to their nursery. If both own the same garment, one stays with its buyer.
void Babies::MoveClothesToNursery(GameServer& server, int couple) {
  auto& nursery = server.store.Get<Kept::Nursery>(couple);
  for (int partner : Couples::Get(server, couple).partners)
    std::erase_if(server.store.Get<Kept::Parent>(partner).clothes, [&](auto& garment) {
      // Returning false leaves the garment in the partner's own record, where it waits for a later
      // couple. Moved garments leave that record, so calling this again adds nothing twice.
      if (FindGarment(nursery, garment->itemcode)) return false;
      nursery.clothes.push_back(garment);
      return true;
    });
}

// Gives a baby its clothes back. It wears the nursery's copy of a garment if there is one.
void Babies::RestoreWornClothes(Session& player, BabyInfo& baby) {
  auto& server = player.server;
  const int couple = Couples::Of(server, player.usersn);
  // Has to come first, so that the search for duplicates below also sees what both partners own.
  MoveClothesToNursery(server, couple);
  auto& nursery = server.store.Get<Kept::Nursery>(couple);
  auto clothes = std::exchange(server.store.Get<Kept::Baby>(baby.id).clothes, {});
  for (int code : baby.avatarid) {
    // `avatarid` says what the baby wears. A code without a stored garment gets a new one, with
    // the player who calls the baby back as its buyer.
    if (std::ranges::count(clothes, code, &BabyAvatar::itemcode)) continue;
    auto& garment = *clothes.emplace_back(std::make_shared<BabyAvatar>());  // old versions stored none
    garment.buyersn = player.usersn;
    garment.itemcode = code;
    garment.sec = Bag::kForEver;
  }
  for (auto& garment : clothes) {
    // Cleared first because the garment may end up as a spare in its buyer's record, where it must
    // not count as worn.
    garment->babyid = 0;
    if (!FindGarment(nursery, garment->itemcode))
      nursery.clothes.push_back(garment);
    else
      server.store.Get<Kept::Parent>(garment->buyersn).clothes.push_back(garment);
    // Finds either the garment just added or the copy that was there before. If the couple already
    // owns the same hat, the baby wears theirs, and its own goes back to whoever bought it.
    FindGarment(nursery, garment->itemcode)->babyid = baby.id;
  }
}

}  // namespace Server
