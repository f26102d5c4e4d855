/*
 * Tracks one request of a window from sending to answer. Ask records the message and shows the
 * `busy` piece, a repeated check reveals its late notice, and End clears both once the answer
 * belongs to this request. If AwaitedAnswer gives up, SimulateAnswer calls the window's own
 * handler, so real and simulated answers take the same path. Watch must come before Ask, as it
 * creates `busy` and registers that handler.
 */
#include "client/pieces/payment.hpp"

#include "client/core/prefab_manager.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/net/request_recorder.hpp"

void Payment::Await(UIWindow& window) {
  busy = PrefabManager::Load("UI/boxes/paying", window.Root.get());
  busy->SetActive(false);
  window.RepeatAction(1, {&window, [this](int) { ShowWhenLate(); }});
}

bool Payment::Ask(Qm::PacketID2 message, const std::function<void()>& send) {
  if (IsOnItsWay()) return false;
  asked = message;
  askedAt = Time::Real();
  busy->SetActive(true);
  busy->Need("Late")->SetActive(false);
  const RequestRecorder recorder;  // this class shows late answers itself
  // Comes last because a lost connection can call the handler from in here, and End then needs
  // `asked` and `busy` already set.
  return awaited.Ask(send);
}

bool Payment::End() {
  awaited.End();
  if (awaited.IsOnItsWay()) return false;  // the answer was to another request
  busy->SetActive(false);
  // Clears the pending message and returns false if there was none, so a repeated answer counts
  // once.
  return std::exchange(asked, {}) != Qm::PacketID2{};
}

void Payment::SimulateAnswer(bool isGranted) {
  const auto answer = answers.at(asked);  // a copy: the window may be destroyed
  answer(isGranted ? Qm::ret_error_code::ERROR_NONE : Qm::ret_error_code::ERROR_OPERATE_FAILED);
}

void Payment::ShowWhenLate() {
  constexpr double kSilence = 1.5;  // seconds
  if (!IsOnItsWay()) return;
  const bool isSaid = busy->Parent()->Find("Late") != nullptr;  // already shown by AskWhileOpen
  busy->Need("Late")->SetActive(!isSaid && Time::Real() > askedAt + kSilence);
  const RequestRecorder recorder;
  awaited.CheckOverdue();
}

void Purchase::Ask(const ShopItem& entry, int count) {
  if (IsOnItsWay()) return;
  shopID = entry.ShopID;
  Payment::Ask(Qm::CS_PacketItemShopBuyReq::kMessage, [&] { ShopDataManager::Buy(shopID, count); });
}

bool Purchase::IsGranted(const Bytes& stream) {
  const auto answer = Message::Read<Qm::CS_PacketItemShopBuyRes>(stream);
  // Checked before End, so that the answer to another shop purchase leaves this one pending.
  if (answer->shopbatch && answer->shopbatch->shopid != std::vector{shopID}) return false;
  if (!End()) return false;
  if (!answer->shopbatch) {  // simulated: update the catalogue, too
    answer->shopbatch = std::make_shared<Qm::ShopBatch>();
    answer->shopbatch->shopid = {shopID};
    ShopDataManager::Instance().onShopBuyRes(Bytes(answer->Encode()));
  }
  return answer->res == Qm::ret_error_code::ERROR_NONE;
}
