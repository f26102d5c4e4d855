/*
 * Draws one exchange offer and handles its two taps: trying the item on and paying for it with
 * fragments. SetData stores the offer and both callbacks, then fills the cell. A tap on the cell
 * dresses or undresses the avatar and reports the selection. The exchange button goes through
 * OnBuy, which checks ownership and the fragment count, and OnEnsureBuy, which sends the request
 * once the player has agreed.
 */
#include "client/shop/special/constellation_shop_item_info.hpp"

#include "client/model/items/bag_data_manager.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/pieces/item_picture.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/world/avatar/fitting_room.hpp"

using Cell = ConstellationShopItemInfo;

CLASS(ConstellationShopItemInfo, ShelfCell);
FIELDS(ConstellationShopItemInfo, labCost, btnExchange, costIcon, _ExhchangeData, _OnSelect, _OnBuy);

namespace {
constexpr int kAskForShards = 2243, kOwnedAlready = 2247;
constexpr int kFirstFragment = 100046, kLastFragment = 100048, kFirstShortageText = 2238;
}  // namespace

void Cell::Wake() {
  ShelfCell::Wake();
  btnExchange->onClick.Set({this, &Cell::OnBuy});
}

void Cell::SetData(std::shared_ptr<Qm::ExchangeShopInfo> data, MethodCallback1 selectItem,
                   MethodCallback2 onBuy) {
  SCRIPTED(ConstellationShopItemInfo, SetData, data, selectItem, onBuy);
  _ExhchangeData = data;
  _OnSelect = selectItem;
  _OnBuy = onBuy;
  ShowItem(data->cid, data->cnt);
  Shine(true);
  labCost->SetText(std::to_string(data->fragcnt));
  ItemPicture::Show(costIcon.get(), ItemDataManager::Instance().GetItem(data->fragid));
  btnExchange->node->SetActive(FittingRoom::ShowsOwnGender());
}

void Cell::OnClick() {
  if (!_ItemData) return;
  if (_ItemData->Type == static_cast<int>(Qm::BIGTYPE::BIGTYPE_AVATAR)) {
    if (FittingRoom::Wears(_ItemData)) {
      RoleManager::Instance().Cart->RemoveCartItem(_ItemData->ID);
      FittingRoom::TakeOff(_ItemData);
    } else {
      FittingRoom::PutOn(_ItemData, true);
    }
  }
  // Reports the selection for items of other types too, though these aren't tried on.
  if (_OnSelect) _OnSelect();
}

void Cell::OnBuy() {
  SCRIPTED(ConstellationShopItemInfo, OnBuy);
  auto& bag = BagDataManager::Instance();
  if (bag.CheckHasItem(_ItemData->ID)) return TopUI::Instance().ShowTip(kOwnedAlready);
  const int named = _ExhchangeData->fragid;
  // Ids other than 100046 and 100047 count as the last fragment, which keeps the text id below in
  // range: 100047 gives text 2239, while 100050 becomes 100048 and gives 2240.
  const int kind = named >= kFirstFragment && named < kLastFragment ? named : kLastFragment;
  if (bag.GetItemNum(kind) < _ExhchangeData->fragcnt)
    Qm::UIManager::OpenWindow("ConstellationTipWindow",
                              {true, Helper::GetLanguage(kFirstShortageText + kind - kFirstFragment)});
  else
    Box::Ask("zodiac_title", kAskForShards, [cell = Ref(this), asked = _ExhchangeData](bool yes) {
      if (!cell) return;
      // The question belongs to the asked offer, so that one stands in for the cell's current
      // offer while OnEnsureBuy reads _ExhchangeData, and is swapped back afterwards.
      const auto drawn = std::exchange(cell->_ExhchangeData, asked);  // the cell may show a new draw
      cell->OnEnsureBuy(yes);
      cell->_ExhchangeData = drawn;
    });
}

void Cell::OnEnsureBuy(bool b) {
  SCRIPTED(ConstellationShopItemInfo, OnEnsureBuy, b);
  if (!b) return;
  AskedOnce::Ask<Qm::CS_PacketItemExchangeReq>(
      [&](auto& request) { request.exchangeshopid = _ExhchangeData->shopid; });
  if (_OnBuy) _OnBuy(_ExhchangeData);
}
