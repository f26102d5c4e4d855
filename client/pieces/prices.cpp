#include "client/pieces/prices.hpp"

#include "client/model/player/role_manager.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/net/pings.hpp"
#include "client/pieces/cost_boxes.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/ui/overlay/top_ui.hpp"

CLASS(PriceTag, Object);
CLASS(CostDisplay, Object);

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
  Ref(tag)->Need("spr_diamond")->SetActive(amount && money == CostType::Diamond);
  tag->Need("spr_gold")->SetActive(amount && money != CostType::Diamond);
  tag->Need("lab_price")->Need<Label>()->SetText(amount ? std::to_string(amount) : "");
  tag->Need("Free")->SetActive(!amount);
}

void CostDisplay::Show(Node* parent, std::int64_t gold, std::int64_t diamonds) {
  SCRIPTED_STATIC(CostDisplay, Show, parent, gold, diamonds);
  auto write = [&](const char* path, std::int64_t amount) {
    parent->Need(path)->Need<Label>()->SetText(std::to_string(amount));
  };
  Ref(parent)->Need("Cost")->SetActive(gold && diamonds);
  write("Cost/juchi/gold/CutOffLab", gold);
  write("Cost/juchi/gem/CutOffLab", diamonds);
  parent->Need("OneCost")->SetActive(!gold || !diamonds);
  parent->Need("OneCost/gold")->SetActive(gold != 0);
  parent->Need("OneCost/gem")->SetActive(gold == 0);
  write("OneCost/CutOffLab", gold ? gold : diamonds);
}

void Purchase::Ask(int entry, int count) {
  constexpr double kLongestWait = 10;  // the answer may be lost with the line
  if (Time::Real() < waitsUntil || (shopID && Pings::MayStillBeAnswered(waitsUntil - kLongestWait))) return;
  const auto self = RoleManager::Instance().SelfData();
  if (shopID && (self->Gold < gold || self->Diamond < diamonds)) return MakeUpAnswer();
  gold = self->Gold, diamonds = self->Diamond;
  shopID = entry;
  if (Client::Instance().tcpClient->CanSend()) waitsUntil = Time::Real() + kLongestWait;
  ShopDataManager::Buy(entry, count);
}

// It has been paid, but its answer went with the line.
void Purchase::MakeUpAnswer() {
  auto answer = Message::New<Qm::CS_PacketItemShopBuyRes>();
  answer->shopbatch = std::make_shared<Qm::ShopBatch>();
  answer->shopbatch->shopid = {shopID};
  Client::Dispatcher().Dispatch(answer->kFamily, answer->kMessage, Bytes(answer->Encode()));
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
