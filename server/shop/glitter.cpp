// Glitter on clothes, which other players see.
#include "client/protocol/messages/lottery.hpp"
#include "server/player/players.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

// A code that the catalogue does not know has no type, so the answer is false.
bool HasType(Session& player, int code, BIGTYPE type) {
  const auto thing = player.server.catalogue.Item(code);
  return thing && static_cast<BIGTYPE>(thing->type) == type;
}

// Returns the item in the bag itself, not a copy, so that callers change the player's clothes
// through it.
PacketItemInfo& FindClothes(Session& player, int code) {
  auto* item = Bag::Find(player.server, player.usersn, code);
  Require(item && HasType(player, code, BIGTYPE::BIGTYPE_AVATAR), ERROR_ITEM_EQUIP_NOITEM);
  return *item;
}

void SprinkleOn(Session& player, int code, int glitter) {
  auto& clothes = FindClothes(player, code);
  // Clothes carry one glitter at a time; the old one must be brushed off first.
  Require(!clothes.effectid, ERROR_ITEM_USE_LIMITED);
  clothes.effectid = glitter;
  Raise(player, LooksChanged{});
}

int BrushOff(Session& player, int code) {
  // Clearing before the check does no harm: when the check fails, the value was 0 already. The old
  // glitter is returned for MoveGlitter to compare.
  const int glitter = std::exchange(FindClothes(player, code).effectid, 0);
  Require(glitter, ERROR_ITEM_USE_LIMITED);
  Raise(player, LooksChanged{});
  return glitter;
}

void List(Session& player, const CS_PacketEffectInfoReq&, CS_PacketEffectInfoRes& answer) {
  for (auto& item : Bag::Items(player.server, player.usersn))
    if (HasType(player, item->itemcode, BIGTYPE::BIGTYPE_EFFECT)) answer.effectid.push_back(item->itemcode);
}

void Sprinkle(Session& player, const CS_PacketEffectFumoReq& request, CS_PacketEffectFumoRes& answer) {
  answer.avatarid = request.avatarid;
  answer.effectid = request.effectid;
  Require(HasType(player, request.effectid, BIGTYPE::BIGTYPE_EFFECT), ERROR_FUMO_NO_MATERIAL);
  SprinkleOn(player, request.avatarid, request.effectid);
  // Uses up one glitter from the bag, after SprinkleOn has accepted the clothes.
  Bag::Take(player, request.effectid, 1, ERROR_FUMO_NO_MATERIAL);
}

void MoveGlitter(Session& player, const CS_PacketEffectTransferReq& request,
                 CS_PacketEffectTransferRes& answer) {
  answer.orgavatarid = request.orgavatarid;
  answer.effectid = request.effectid;
  answer.desavatarid = request.desavatarid;
  // The codes are compared first, so moving glitter to the same clothes is refused before anything
  // is brushed off. Otherwise it would come off, go on again and be charged. The glitter that
  // comes off must also be the one named in the request.
  Require(
      request.orgavatarid != request.desavatarid && BrushOff(player, request.orgavatarid) == request.effectid,
      ERROR_ITEM_USE_LIMITED);
  SprinkleOn(player, request.desavatarid, request.effectid);
  Wallet::Pay(player, MONEYTYPE::GCASH, player.server.catalogue.Value("GLITTER_MOVE"),
              ERROR_FUMO_TRANSFER_NOMONEY);
}

void RemoveGlitter(Session& player, const CS_PacketEffectClearReq& request, CS_PacketEffectClearRes& answer) {
  answer.avatarid = request.avatarid;
  // The result is dropped: removed glitter is lost and does not return to the bag.
  BrushOff(player, request.avatarid);
}

const Handlers kGlitter{Answer(List), Answer(Sprinkle), Answer(MoveGlitter), Answer(RemoveGlitter)};

}  // namespace

}  // namespace Server
