/*
 * Holds what giving and asking have in common: the list of friends, the message and the price. A
 * derived window stores its selection first and then calls SetUpWindow(), which connects the
 * buttons and fills the price and the list. Taps on a friend end up in the derived window's own
 * field through Chosen(), and Finish() empties the cart's shared state once the server has
 * accepted.
 */
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/pieces/prices.hpp"
#include "client/shop/cart/gift_windows.hpp"
#include "client/ui/lists/short_list.hpp"

CLASS(FriendChoiceWindow, UIWindow);
FIELDS(FriendChoiceWindow, _SelectItems, message, inputMessage);

void FriendChoiceWindow::SetSelection(const Value& value) {
  _SelectItems = value.Is<ShopSelection>() ? value.To<ShopSelection>() : ShopSelection();
}

void FriendChoiceWindow::SetUpWindow(Callback<void()> send, Callback<void()> cancel) {
  OnTap("Mask/BtnOk", send);
  OnTap("Mask/BtnCancel", cancel);
  OnTap("Mask/BtnClose", cancel);
  inputMessage = GetChildComponent<InputField>("Mask/Msg");
  inputMessage->onChange.Set({this, &FriendChoiceWindow::OnClickInputMessage});
  FillGifts();
  FillFriends();
}

void FriendChoiceWindow::FillGifts() {
  SCRIPTED(FriendChoiceWindow, FillGifts);
  // UpdateCart() is virtual, so a window that sells something other than the cart can show its own
  // price here.
  UpdateCart(true);
}

void FriendChoiceWindow::UpdateCart(bool repos) {
  SCRIPTED(FriendChoiceWindow, UpdateCart, repos);
  auto& shop = ShopDataManager::Instance();
  CostDisplay::Show(GetChild("Mask"), shop.GoldCutoffCost, shop.GermCutoffCost);
}

void FriendChoiceWindow::FillFriends() {
  SCRIPTED(FriendChoiceWindow, FillFriends);
  const auto friends = SocialSystemMgr::Ins().FriendList();
  FillRows(GetChild("Mask/AskLst/friendLst/background/DragablePanel/Grid/friendItem"), cells, friends,
           [this](Node* cell, auto& info) {
             // The cell's name carries the friend's id; OnSelectFriend() reads it back from there.
             cell->name = std::to_string(info->usersn);
             cell->Need("background/Toggle")->Need<Toggle>()->SetSilently(false);
             FillFriendInfo(cell, info);
           });
  GetChild("Mask/NoFriends")->SetActive(friends.empty());
}

void FriendChoiceWindow::FillFriendInfo(Node* cell, std::shared_ptr<Qm::FriendInfo> info) {
  SCRIPTED(FriendChoiceWindow, FillFriendInfo, cell, info);
  RoleData::GetHeadIcon(info->usersn, cell->Need("background/iconBg/Texture")->Need<Image>(), info->headicon,
                        info->headiconurl, info->md5);
  cell->Need("background/friendname")->Need<Label>()->SetText(info->name);
  cell->Need("background/iconBg/Label_dengji")->Need<Label>()->SetText(Format("Lv.{0}", info->level));
  cell->Need("background/Toggle")->Need<Toggle>()->onChange.Set({this, &FriendChoiceWindow::OnSelectFriend});
}

void FriendChoiceWindow::OnSelectFriend() {
  SCRIPTED(FriendChoiceWindow, OnSelectFriend);
  // The handler gets no argument, so it starts from the current toggle. That sits at
  // background/Toggle, hence two steps up to the cell: one named "4711" makes 4711 the choice.
  // Being switched off is ignored, or the friend just left could overwrite the new choice. A name
  // that is no number gives kNobody.
  if (const auto toggle = Toggle::Current(); toggle && toggle->Value())
    Chosen() = ToNumber<int>(toggle->node->Parent()->Parent()->name).value_or(kNobody);
}

void FriendChoiceWindow::OnClickInputMessage() {
  SCRIPTED(FriendChoiceWindow, OnClickInputMessage);
  message = Helper::ValidateText(inputMessage->Value(), false);
  // The checked text is written back, so the player sees exactly what will be sent.
  inputMessage->SetValue(message);
}

void FriendChoiceWindow::Finish() {
  auto& shop = ShopDataManager::Instance();
  RoleManager::Instance().Cart->ClearCart();
  // Cart, totals and quantities are emptied before the news goes out, so whoever refreshes on it
  // finds them empty.
  shop.ResetDiscountTotals();
  shop.SelectShopItemNums.clear();
  Qm::UIManager::CloseWindow(Name(), true);
  ClientMsgDispatcher::Instance().Dispatch(MH_Shop, MA_Shop, {});
}
