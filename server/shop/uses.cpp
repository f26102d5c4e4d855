// Using items from the bag: opens chests, changes skins, lifts rooms in the list, assembles fragments.
#include "client/protocol/messages/item_use.hpp"
#include "client/protocol/messages/offers.hpp"
#include "client/protocol/messages/shop.hpp"
#include "server/core/chance.hpp"
#include "server/core/days.hpp"
#include "server/player/looks.hpp"
#include "server/rooms/rooms.hpp"
#include "server/shop/till.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;
using enum BIGTYPE;

namespace {

constexpr int kSkin = 330;
constexpr int kLesserTop = static_cast<int>(ITEMCODE::ITEMCODE_ROOMTOPCODE1),
              kGreaterTop = static_cast<int>(ITEMCODE::ITEMCODE_ROOMTOPCODE2);

// A box gives all its items, a chest draws some; what the player owns for good is left out.
void OpenPack(Session& player, const CatalogueItem& pack, CS_PacketItemUseRes& answer) {
  // Items owned for good drop out first, then a chest loses random lines down to pack.value: with
  // 8 items, 2 of them owned, and a value of 3, 3 of the remaining 6 are removed. If fewer remain
  // than the value, the player gets them all.
  std::vector<Till::Line> lines;
  for (std::size_t i = 0; i < std::min(pack.subItems.size(), pack.subItemNums.size()); ++i)
    if (!Till::OwnsOrExpects(player.server, player.usersn, pack.subItems[i]))
      lines.push_back({pack.subItems[i], pack.subItemNums[i]});
  while (pack.type == static_cast<int>(BIGTYPE_RANDOM) && std::ssize(lines) > pack.value) TakeRandom(lines);
  Require(!lines.empty(), ERROR_ITEM_USE_FAILED);
  for (auto& line : lines) {
    Bag::Reward(player.server, player.usersn, line.code, line.count);  // to the mailbox if the bag is full
    answer.gotcode.push_back(line.code);
    answer.gotcnt.push_back(line.count);
  }
}

void ChangeSkin(Session& player, int code) {
  auto& base = Players::Base(player.server, player.usersn);
  // The skin already worn is refused, since using it would change nothing.
  Require(base.defaultskin != code, ERROR_ITEM_USE_LIMITED);
  base.defaultskin = code;
  Players::SendPlayerValues(player.server, player.usersn);
  Looks::Update(player);
}

// Sets a room's list position by its master's card.
void UpdateListPosition(Room& room) {
  const int master = room.info.mastersn;
  if (!Players::Exists(room.server, master)) return;
  auto& base = Players::Base(room.server, master);
  if (const auto card = room.server.catalogue.Item(base.roomtopcode))
    LimitDeadline(base.roomtopsec, card->value);
  // A card past its deadline counts as none: the code becomes 0 and the room loses its raised
  // place.
  const int left = base.roomtopsec - Now(), code = left > 0 ? base.roomtopcode : 0;
  // Stops if the code is the same as before, so repeated calls neither update the lobby nor set
  // further timers.
  if (std::exchange(room.info.roomtopcode, code) == code) return;
  Rooms::UpdateLobby(room);
  // Comes back a second after the deadline, when the time left is below 0 and the card no longer
  // counts.
  if (code) room.After(left + 1, UpdateListPosition);
}

// Uses a card that lifts the player's room in the list. Only the greater may replace an active lesser one.
void MoveRoomToTop(Session& player, const CatalogueItem& card) {
  auto& base = Players::Base(player.server, player.usersn);
  // An active greater card blocks both kinds, and an active lesser one blocks another lesser.
  Require(base.roomtopsec <= Now() || (base.roomtopcode == kLesserTop && card.id == kGreaterTop),
          ERROR_ITEM_USE_ALREADY_ROOMTOP);
  base.roomtopcode = card.id;
  // Counts from now, so time left on a replaced lesser card is lost.
  base.roomtopsec = Now() + card.value;
  Players::SendPlayerValues(player.server, player.usersn);
  // Outside a room only the deadline starts to run, and kLifts updates the position when the
  // player enters one. The master's card decides, so a guest's card does not lift the room.
  if (Room* room = Rooms::Of(player)) UpdateListPosition(*room);
}

void Use(Session& player, const CS_PacketItemUseReq& request, CS_PacketItemUseRes& answer) {
  answer.itemcode = request.itemcode;
  const auto thing = player.server.catalogue.Item(request.itemcode);
  Require(thing && request.itemcnt == 1, ERROR_ITEM_USE_NO_ITEM);
  Bag::Take(player, thing->id, 1, ERROR_ITEM_USE_NO_ITEM);
  const auto type = static_cast<BIGTYPE>(thing->type);
  if (type == BIGTYPE_BOX || type == BIGTYPE_RANDOM) return OpenPack(player, *thing, answer);
  if (thing->subType == kSkin) return ChangeSkin(player, thing->id);
  // What is neither a pack nor a skin has to be one of the two cards.
  Require(thing->id == kLesserTop || thing->id == kGreaterTop, ERROR_ITEM_USE_FAILED);
  MoveRoomToTop(player, *thing);
}

void CombineFragments(Session& player, const CS_PacketFragExchangeReq& request,
                      CS_PacketFragExchangeRes& answer) {
  answer.itemcode = request.itemcode;
  const auto fragments = player.server.catalogue.Items(static_cast<int>(BIGTYPE_FRAG));
  // Looks for the fragment whose only product is this item. Its value is the number of fragments
  // needed, and its first subItemNums entry the count given.
  auto found = std::ranges::find_if(
      fragments, [&](auto* each) { return each->subItems == std::vector{request.itemcode}; });
  Require(found != fragments.end(), ERROR_FRAG_NOITEM);
  Require(!Till::OwnsOrExpects(player.server, player.usersn, request.itemcode),
          ERROR_SHOP_BUY_ZHEKOU_FOREVER);
  // A number other than 0 is the one the client reckons with, and must match the catalogue.
  Require(!request.fragments || request.fragments == (*found)->value, ERROR_SHOP_BUY_UNKNOWN);
  Bag::Take(player, (*found)->id, (*found)->value, ERROR_FRAG_NOITEM);
  Bag::Give(player.server, player.usersn, request.itemcode, (*found)->subItemNums.at(0), ERROR_FRAG_BAGFULL);
}

const Handlers kUses{Answer(Use), Answer(CombineFragments)};
// The update is put off instead of running inside the notice, and then goes by whoever is the
// master at that time.
const RoomListener kLifts{{.entered = [](Room& room, Session&) { room.After(0, UpdateListPosition); },
                           .left = [](Room& room, int) { room.After(0, UpdateListPosition); }}};

}  // namespace

}  // namespace Server
