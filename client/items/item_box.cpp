#include "client/items/item_box.hpp"

#include "client/items/cost_boxes.hpp"
#include "client/model/items/item_picture.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/ui/overlay/top_ui.hpp"

CLASS(ItemBox, UIWindow);
FIELDS(ItemBox, item, shopItem, currentNum);
CLASS(PriceTag, Object);

void ItemBox::OnInit() {
  SCRIPTED(ItemBox, OnInit);
  OnTap("Mask", {this, &ItemBox::onBtnCloseClicked});
  OnTap("Mask/Board/Background/btn_close", {this, &ItemBox::onBtnCloseClicked});
  OnTap(Info("Number/btn_up"), {this, &ItemBox::onBtnUpClicked});
  OnTap(Info("Number/btn_down"), {this, &ItemBox::onBtnDownClicked});
}

void ItemBox::onBtnUpClicked() {
  SCRIPTED(ItemBox, onBtnUpClicked);
  if (currentNum < Most()) ++currentNum;
  refreshLabels();
}

void ItemBox::onBtnDownClicked() {
  SCRIPTED(ItemBox, onBtnDownClicked);
  if (currentNum > 1) --currentNum;
  refreshLabels();
}

void ItemBox::onBtnCloseClicked() {
  SCRIPTED(ItemBox, onBtnCloseClicked);
  Qm::UIManager::CloseWindow(Name(), true);
}

void ItemBox::refreshLabels() {
  SCRIPTED(ItemBox, refreshLabels);
  SetText("Number/lab_num", std::to_string(currentNum));
  if (shopItem) PriceTag::Show(GetChild(Info("Price")), shopItem->CostType, Price());
}

void ItemBox::SetText(const std::string& path, const std::string& text) {
  GetChildComponent<Label>(Info(path))->SetText(text);
}

void ItemBox::ShowItem(const char* sentence) {
  SetText("lab_name", item->Name);
  SetText(sentence, Replace(item->Tip, "\\n", "\n"));
  Helper::SetCommomItemQuality(GetChildComponent<Sprite>(Info("Item")), item->Quality);
  if (!item->Avatar.empty()) ItemPicture::Show(GetChildComponent<Image>(Info("Item/tex_icon")), item);
  GetChild(Info("Price"))->SetActive(shopItem != nullptr);
  refreshLabels();
}

bool Prices::CanPay(CostType money, std::int64_t price, Shortage texts) {
  auto me = RoleManager::Instance().SelfData();
  const int shortage = money == CostType::Gold && me->Gold < price         ? texts.gold
                       : money == CostType::Diamond && me->Diamond < price ? texts.diamonds
                                                                           : 0;
  if (shortage && money == CostType::Gold)
    MoneyExchangeWindow::Offer(shortage, nullptr);
  else if (shortage)
    TopUI::Instance().ShowTip(shortage);
  return !shortage;
}

void PriceTag::Show(Node* tag, CostType money, std::int64_t amount) {
  SCRIPTED_STATIC(PriceTag, Show, tag, money, amount);
  tag->Need("spr_diamond")->SetActive(amount && money == CostType::Diamond);
  tag->Need("spr_gold")->SetActive(amount && money != CostType::Diamond);
  tag->Need("lab_price")->Need<Label>()->SetText(amount ? std::to_string(amount) : "");
  tag->Need("Free")->SetActive(!amount);
}

void Purchase::Ask(int entry, int count) {
  constexpr double kLongestWait = 10;  // the answer may be lost with the line
  if (Time::Real() < waitsUntil) return;
  shopID = entry;
  waitsUntil = Time::Real() + kLongestWait;
  ShopDataManager::Buy(entry, count);
}

bool Purchase::IsGranted(const Bytes& stream) {
  auto answer = Message::Read<Qm::CS_PacketItemShopBuyRes>(stream);
  if (!shopID || (answer->shopbatch && answer->shopbatch->shopid != std::vector{shopID})) return false;
  shopID = 0;
  constexpr double kFadeSeconds = 0.5;  // of the window that has its goods
  const bool isGranted = answer->res == Qm::ret_error_code::ERROR_NONE;
  waitsUntil = isGranted ? Time::Real() + kFadeSeconds : 0;
  return isGranted;
}
