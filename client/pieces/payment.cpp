#include "client/pieces/payment.hpp"

#include "client/core/prefab_manager.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/net/answers.hpp"
#include "client/net/asking.hpp"
#include "client/net/numbered.hpp"
#include "client/protocol/messages/account.hpp"

static constexpr double kPatience = 8, kSilence = 1.5;  // seconds

void Payment::Await(UIWindow& window) {
  busy = PrefabManager::Load("UI/boxes/paying", window.Root.get());
  busy->SetActive(false);
  window.Listen(MH_Reconnect, MA_Refresh, [this](Args news) { isLost |= news.Get<bool>(1, false); });
  window.Listen<Qm::CS_PacketUserinfoSelfRes>([this](const Bytes& record) { Hear(record); });
  window.RepeatAction(1, [this](int) { AskWhenLate(); });
}

bool Payment::Ask(Qm::PacketID2 message, const std::function<void()>& send) {
  if (number) return false;
  const Numbered one;
  number = one.number;
  asked = message;
  isLost = false;
  askedAt = Time::Real();
  asksAgainAt = askedAt + kPatience;
  busy->SetActive(true);
  busy->Need("Late")->SetActive(false);
  const Asking asking;  // nobody else need say that the answer is late
  send();
  const bool isSent = !Numbered::Take();
  if (!isSent) MakeUp(false);
  return isSent;
}

bool Payment::End() {
  busy->SetActive(false);
  return std::exchange(number, 0) != 0;
}

void Payment::Hear(const Bytes& ownRecord) {
  if (!number || !isLost) return;
  const auto record = Message::Read<Qm::CS_PacketUserinfoSelfRes>(ownRecord);
  const bool isGranted = std::ranges::count(record->granted, number);
  if (!isGranted && Answers::MayStillCome(askedAt)) return;  // this record is older than the purchase
  MakeUp(isGranted);
}

void Payment::MakeUp(bool isGranted) {
  const auto answer = answers.at(asked);  // the window's end takes the others with it
  answer(isGranted ? Qm::ret_error_code::ERROR_NONE : Qm::ret_error_code::ERROR_OPERATE_FAILED);
}

void Payment::AskWhenLate() {
  if (!number) return;
  const bool isSaid = busy->Parent()->Find("Late") != nullptr;  // by what the window asked when it opened
  busy->Need("Late")->SetActive(!isSaid && Time::Real() > askedAt + kSilence);
  if (Time::Real() < asksAgainAt) return;
  asksAgainAt = Time::Real() + kPatience;
  isLost = true;
  const Asking asking;
  Client::Instance().ping();  // its answer comes before the record, and after all that is older
  GameNetHandler::Instance().GetSelfUserInfoReq();
}

void Purchase::Ask(const ShopItem& entry, int count) {
  if (IsOnItsWay()) return;
  shopID = entry.ShopID;
  Payment::Ask(Qm::CS_PacketItemShopBuyReq::kMessage, [&] { ShopDataManager::Buy(shopID, count); });
}

bool Purchase::IsGranted(const Bytes& stream) {
  const auto answer = Message::Read<Qm::CS_PacketItemShopBuyRes>(stream);
  if (answer->shopbatch && answer->shopbatch->shopid != std::vector{shopID}) return false;
  if (!End()) return false;
  if (!answer->shopbatch) {  // made up: the catalogue has not heard it
    answer->shopbatch = std::make_shared<Qm::ShopBatch>();
    answer->shopbatch->shopid = {shopID};
    ShopDataManager::Instance().onShopBuyRes(Bytes(answer->Encode()));
  }
  return answer->res == Qm::ret_error_code::ERROR_NONE;
}
