/*
 * Runs the shop where a baby tries clothes on before they are bought. A tap on an item changes the
 * model and the baby's list of saved items, then sends a shop message that brings both badges up
 * to date. Saving sends the look at once if each listed item is owned, and otherwise opens the
 * purchase window. Switching babies rebuilds the model from the record and that baby's saved
 * items, so m_babyId must be changed before anything is refreshed.
 */
#include "client/babies/baby_shop_window.hpp"

#include "client/model/babies/baby_texts.hpp"
#include "client/model/guide/guide_manager.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/resources/resource_manager.hpp"
#include "client/shop/cart/cart_windows.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/animation/tween_components.hpp"

CLASS(BabyShopWindow, ShopWindow);
FIELDS(BabyShopWindow, shopBaby, m_babyId, m_Baby, CameraBaby, m_layerSelect, m_ToggleBaby);

using namespace Qm;

namespace {

enum Language { kLeaveTheCart = 179, kLeaveTheOutfit = 460, kLeaveBoth = 461, kCartIsEmpty = 2092 };
// Counts accepted taps on items; refused ones return before the counter.
constexpr int kUsesUntilCleaned = 10;
const std::string kBottom = "Mask/LeftBottom/", kSelect = "Mask/BoardLeft/select/";

CartData& Cart() { return *RoleManager::Instance().Cart; }
// Two different enums are compared by number, so their values for male and female must stay equal.
// OnOpen relies on the same match when it casts the record's gender.
bool IsForGender(const Item& item, GENDER gender) {
  return item.Gender == Gender::Both || static_cast<int>(item.Gender) == static_cast<int>(gender);
}

}  // namespace

void BabyShopWindow::OnInit() {
  SCRIPTED(BabyShopWindow, OnInit);
  Listen<CS_PacketBabyAvatarRes>({this, &BabyShopWindow::OnBabyEquipRes});
  Listen<CS_PacketBabyInfoRes>({this, &BabyShopWindow::OnBabyInfoRes});
  // Each of these messages can change the cart or the saved items, so all three refresh both
  // badges.
  for (auto action : {MA_Shop, MA_CartBuy, MA_SaveCartBuy})
    Listen(MH_Shop, action, {this, &BabyShopWindow::OnRefreshCartNum});
  Listen(MH_ShopItemSelect, MA_ShopItemSelectCheck, {this, &BabyShopWindow::OnShopItemSelectCheck});
  // OnDestroy sends the same message with false; the two calls belong together.
  ClientMsgDispatcher::Instance().Dispatch(MH_ShowDiscountCart, MA_ShowDiscountCart, {true});
}

void BabyShopWindow::OnDestroy() {
  SCRIPTED(BabyShopWindow, OnDestroy);
  // Covers a window destroyed without OnClose; after OnClose it has no effect.
  ClosePreview();
  UIWindow::OnDestroy();
  ClientMsgDispatcher::Instance().Dispatch(MH_ShowDiscountCart, MA_ShowDiscountCart, {false});
}

void BabyShopWindow::OnOpen(Args pars) {
  SCRIPTED(BabyShopWindow, OnOpen, pars);
  TopUI::Instance().Show({TopName::Riches, TopName::HorseLamp});
  const std::pair<std::string, void (BabyShopWindow::*)()> buttons[] = {
      {"Mask/TopLeft/Return", &BabyShopWindow::OnReturn},
      {"Mask/BottomRight/Bag", &BabyShopWindow::OnBag},
      {kBottom + "Cart", &BabyShopWindow::OnBtnCartClicked},
      {kBottom + "btn_save", &BabyShopWindow::onBtnSaveClicked},
      {kSelect + "btnLeft", &BabyShopWindow::OnBtnLeft},
      {kSelect + "btnRight", &BabyShopWindow::OnBtnRight}};
  for (auto& [path, handler] : buttons) OnTap(path, Callback<void()>(this, handler));
  ListenerOf("Mask/BoardLeft/dizuo/AvatarShow")->SetDrag({this, &BabyShopWindow::OnDrag});
  _labelShopTitle = GetChildComponent<Label>("Mask/TopLeft/Label_zi");
  saveBtn = GetChildComponent<Button>(kBottom + "btn_save");
  buyNumLab = GetChildComponent<Label>(kBottom + "Cart/redSpr/num");
  saveNumLab = GetChildComponent<Label>(kBottom + "btn_save/redSpr/num");
  _FlyPanel = GetChild(kBottom + "Cart/FlyPanel");

  OpenPreview(pars.Get<int>(0, 0));
  // OpenPreview has to come first: it fills m_ToggleBaby and selects the starting baby before a
  // change can reach OnChangeBaby.
  for (auto& toggle : m_ToggleBaby) toggle->SetChange({this, &BabyShopWindow::OnChangeBaby});
  const auto record = Record();
  // _Gender stays None for a couple without a baby.
  _Gender = record ? static_cast<::Gender>(record->gender) : ::Gender::None;
  shopBaby = GetChildComponent<ShopBaby>("Mask/BottomRight/ShopBaby");
  shopBaby->m_Shop = this;
  shopBaby->node->SetActive(true);
  if (record) Show(std::make_shared<BabyData>(record));
  RefreshBabyInfo();
  if (Cart().GetCartItemBagCount() > 0) Cart().ClearCart();  // the cart may hold the player's own items
  OnRefreshCartNum(nullptr);
}

void BabyShopWindow::OnClose() {
  SCRIPTED(BabyShopWindow, OnClose);
  // These two windows work on this shop's cart and outfit, so they must not outlive it.
  for (auto* over : {"CartWindow", "CartSaveWindow"}) UIManager::CloseWindow(over, true);
  Common::ResourceManager::UnloadUnusedAssets();
  ClosePreview();
}

void BabyShopWindow::RefreshBabyInfo() { SCRIPTED(BabyShopWindow, RefreshBabyInfo); }
void BabyShopWindow::OnRefreshItem(Node* go, Value data) {
  SCRIPTED(BabyShopWindow, OnRefreshItem, go, data);
}
bool BabyShopWindow::OnUpdate(float seconds) {
  SCRIPTED(BabyShopWindow, OnUpdate, seconds);
  return false;
}

// Trying clothes on

void BabyShopWindow::OnSelectItem(Value par) {
  SCRIPTED(BabyShopWindow, OnSelectItem, par);
  const auto item = par.To<Held<Item>>();
  const auto record = Record();
  if (!record) return TopUI::Instance().ShowTip(Helper::GetLanguage("baby_none"));
  // The model may still be loading, and there is nothing to dress until it arrives.
  if (!m_Baby) return;
  if (BabyManager::IsGarment(*item)) {
    auto& overlay = TopUI::Instance();
    if (!IsForGender(*item, record->gender)) return overlay.ShowTip(Texts::kDoesNotSuit);
    // For a garment, Value is the lowest stage that may wear it: a baby at stage 2 is refused an
    // item with Value 3.
    if (record->evol < item->Value) return overlay.ShowTip(Texts::kTooYoung);
    if (IsWornByOtherBaby(item->ID)) return overlay.ShowTip(Texts::kOtherBabyWearsIt);
  }
  // A negative place means the item does not go on the body; then only the message below is sent.
  if (const int place = BabyData::GetBabyPart(item->SubType); place >= 0) {
    const auto at = static_cast<std::size_t>(place);
    // Tapping an item that is already on takes it off again. If the record has 5 in this place and
    // 9 was tried on, a second tap on 9 brings back 5 and removes 9 from the saved items.
    if (m_Baby->babyData->mParts.at(at) == item->ID) {
      PutOn(place, BabyData(record).mParts.at(at));
      BabyManager::Instance().RemoveSavedItem(m_babyId, item->ID);
    } else {
      PutOn(place, item->ID);
      AddSaveItem(item);
    }
  }
  // Reaches OnRefreshCartNum through the listener set in OnInit, so it has to follow the change to
  // the saved items.
  ClientMsgDispatcher::Instance().Dispatch(MH_Shop, MA_SaveCartBuy, {});
  // The first nine taps return here; the tenth resets the counter and unloads assets that previews
  // have left unused.
  if (++times < kUsesUntilCleaned) return;
  times = 0;
  Common::ResourceManager::UnloadUnusedAssets();
}

void BabyShopWindow::AddSaveItem(std::shared_ptr<Item> item) {
  SCRIPTED(BabyShopWindow, AddSaveItem, item);
  // Only an item that suits the baby and is on sale joins the outfit to be saved. Other clothes
  // can still be on the model without being listed.
  const auto record = Record();
  if (record && IsForGender(*item, record->gender) &&
      ShopDataManager::Instance().GetItemByItemId(item->ID)->Sale)
    BabyManager::Instance().AddSavedItem(m_babyId, item->ID);
}

void BabyShopWindow::OnShopItemSelectCheck(Args pars) {
  SCRIPTED(BabyShopWindow, OnShopItemSelectCheck, pars);
  // The answer goes back through the list passed as the second argument: its first entry becomes
  // true if the baby wears the item, and is left alone if not.
  if (Wears(pars.Get<int>(0))) pars.Get<Args>(1)[0] = true;
}

void BabyShopWindow::OnBabyShown() {
  // Wears is false for every item while no model is shown, so the shelf gets a selection message
  // once the baby has arrived.
  ClientMsgDispatcher::Instance().Dispatch(MH_ShopItemSelect, MA_ShopItemSelect, {0});
}

void BabyShopWindow::OnRefresh1() {
  SCRIPTED(BabyShopWindow, OnRefresh1);
  // Must come before ChangeBaby, which would otherwise dress the new model in the same saved
  // items.
  BabyManager::Instance().ClearSavedItems(m_babyId);
  ChangeBaby();
  OnRefreshCartNum(nullptr);
}

void BabyShopWindow::OnDrag(Node* go, Vector2 delta) {
  SCRIPTED(BabyShopWindow, OnDrag, go, delta);
  RotateBaby(delta);
}

// Paying

void BabyShopWindow::ShowCount(const Ref<Label>& label, int count) {
  // The label's parent is the badge, so a count of 0 hides the number together with its
  // background.
  label->node->Parent()->SetActive(count > 0);
  label->SetText(std::to_string(count));
}

void BabyShopWindow::OnRefreshCartNum(Args pars) {
  SCRIPTED(BabyShopWindow, OnRefreshCartNum, pars);
  // The cart is shared by both babies, but the saved items are counted for the chosen one only.
  const int saved = BabyManager::Instance().GetSavedItemCount(m_babyId);
  ShowCount(buyNumLab, static_cast<int>(Cart().CartItems.size()));
  ShowCount(saveNumLab, saved);
  PulseSaveButton(saved > 0);
}

void BabyShopWindow::PulseSaveButton(bool on) {
  // _Tween itself tells whether the button pulses. Repeated calls with the same state neither
  // restart the animation nor add a second one.
  if (on == static_cast<bool>(_Tween)) return;
  if (on) {
    _Tween = saveBtn->node->Add<TweenScale>();
    _Tween->duration = 0.75f;
    _Tween->to = {1.2f, 1.2f, 1};
    _Tween->style = TweenStyle::PingPong;
    _Tween->Restart();
    return;
  }
  // The animation can stop at any size up to 1.2, so the button is set back to its normal scale
  // after the component is removed.
  _Tween->Rewind();
  ::Destroy(_Tween);
  _Tween = nullptr;
  saveBtn->node->SetLocalScale(Vector3(1));
}

void BabyShopWindow::onBtnSaveClicked() {
  SCRIPTED(BabyShopWindow, onBtnSaveClicked);
  auto& manager = BabyManager::Instance();
  if (!Record() || !m_Baby) return;
  // With saved items {31, 32} of which only 31 is owned, the purchase window opens; if both are
  // owned, the look is sent directly. An empty list also counts as owned, so it sends the look as
  // shown.
  if (std::ranges::all_of(manager.GetSavedItems(m_babyId),
                          [&](int code) { return manager.GetBabyAvatar(code) != nullptr; })) {
    // Clearing the list does not lose the outfit, because SendOutfit reads the parts from the
    // model.
    manager.ClearSavedItems(m_babyId);
    SendOutfit();
  } else {
    UIManager::OpenWindow("CartSaveWindow", {CartSaveWindow::kOfABaby, m_babyId, ShownItems()});
  }
  PulseSaveButton(false);
}

void BabyShopWindow::OnBtnCartClicked() {
  SCRIPTED(BabyShopWindow, OnBtnCartClicked);
  if (Cart().CartItems.empty()) return TopUI::Instance().ShowTip(kCartIsEmpty);
  UIManager::OpenWindow("CartWindow", {CartSaveWindow::kOfABaby});
}

void BabyShopWindow::OnBag() {
  SCRIPTED(BabyShopWindow, OnBag);
  constexpr int kItemsPage = 1;
  param = {m_babyId};  // reopens with the same baby
  UIManager::OpenWindow("BabyGrowthWindow", {m_babyId, kItemsPage});
}

void BabyShopWindow::OnReturn() {
  SCRIPTED(BabyShopWindow, OnReturn);
  const bool hasCart = !Cart().CartItems.empty(),
             hasOutfit = BabyManager::Instance().GetSavedItemCount(m_babyId) > 0;
  // During a forced guide the question is skipped, as it is when neither the cart nor the chosen
  // baby's outfit would be lost.
  if (GuideManager::Instance().IsForceGuiding() || (!hasCart && !hasOutfit)) return ReturnCallBack(true);
  const int question = hasCart && hasOutfit ? kLeaveBoth : hasCart ? kLeaveTheCart : kLeaveTheOutfit;
  Box::Ask("baby_shop", question, {this, &BabyShopWindow::ReturnCallBack}, {"leave"});
}

void BabyShopWindow::ReturnCallBack(bool yes) {
  SCRIPTED(BabyShopWindow, ReturnCallBack, yes);
  if (yes) BabyManager::Instance().ClearSavedItems(0);
  // The answer is passed on even if it is no; only the saved items depend on a yes.
  ShopWindow::ReturnCallBack(yes);
}

// Switching babies

void BabyShopWindow::OnMale() {
  SCRIPTED(BabyShopWindow, OnMale);
  // The gender is not looked at: with two babies at most, either button means the other one.
  SwitchBaby();
}

void BabyShopWindow::OnFemale() {
  SCRIPTED(BabyShopWindow, OnFemale);
  SwitchBaby();
}

void BabyShopWindow::OnBtnLeft() {
  SCRIPTED(BabyShopWindow, OnBtnLeft);
  SwitchBaby();
}

void BabyShopWindow::OnBtnRight() {
  SCRIPTED(BabyShopWindow, OnBtnRight);
  SwitchBaby();
}

void BabyShopWindow::SwitchBaby() {
  // Without another baby the id is 0, no toggle is selected, and OnChangeBaby returns early.
  SelectBabyToggle(OtherBabyId());
  OnChangeBaby();
}

void BabyShopWindow::OnChangeBaby() {
  SCRIPTED(BabyShopWindow, OnChangeBaby);
  const int chosen = SelectedBabyId();
  // Ignores a change that leaves no toggle on or the same baby chosen, so the model is not loaded
  // again and tried-on clothes stay.
  if (!chosen || chosen == m_babyId) return;
  m_babyId = chosen;
  ChangeBaby();
  const auto record = Record();
  // The shelf must follow the new baby's gender; a baby without a record gets the girls' shelf.
  record && record->gender == GENDER::GENDER_MALE ? shopBaby->OnMale() : shopBaby->OnFemale();
  OnRefreshCartNum(nullptr);
}

void BabyShopWindow::ChangeBaby() {
  SCRIPTED(BabyShopWindow, ChangeBaby);
  // Passing the saved items along keeps each baby's tried-on outfit when the player switches back
  // and forth.
  if (auto record = Record())
    Show(std::make_shared<BabyData>(record, BabyManager::Instance().GetSavedItems(m_babyId)));
  RefreshBabyInfo();
}

// Answers

void BabyShopWindow::OnBabyEquipRes(const Bytes& ms) {
  SCRIPTED(BabyShopWindow, OnBabyEquipRes, ms);
  // After a refusal the tried-on look stays on the model, so the player can change it and save
  // again.
  if (Message::Read<CS_PacketBabyAvatarRes>(ms)->res != ret_error_code::ERROR_NONE) return;
  ChangeBaby();
  shopBaby->UpdateShopItems(true);
}

void BabyShopWindow::OnBabyInfoRes(const Bytes& ms) {
  SCRIPTED(BabyShopWindow, OnBabyInfoRes, ms);
  // Changes the existing model instead of calling ChangeBaby, so new data does not undo what is
  // being tried on.
  MergePartnerChanges();
  RefreshBabyInfo();
}
