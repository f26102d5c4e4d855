#include "client/shop/cart/payment.hpp"

#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/account.hpp"

void Payment::WatchTheLine(UIWindow& window, std::function<void(Qm::ret_error_code)> answer) {
  busy = window.GetChild("Busy");
  window.Listen(MH_Reconnect, MA_Refresh, [this](Args news) { isLost |= news.Get<bool>(1, false); });
  window.Listen<Qm::CS_PacketUserinfoSelfRes>([this, answer](const Bytes&) {
    if (!before || !isLost) return;
    const auto self = RoleManager::Instance().SelfData();
    const bool isPaid = self->Gold < before->gold || self->Diamond < before->diamonds;
    answer(isPaid ? Qm::ret_error_code{} : Qm::ret_error_code::ERROR_OPERATE_FAILED);
  });
}

bool Payment::Begin() {
  if (before) return false;
  const auto self = RoleManager::Instance().SelfData();
  before = Purse{self->Gold, self->Diamond};
  isLost = false;
  busy->SetActive(true);
  return true;
}

bool Payment::End() {
  busy->SetActive(false);
  return std::exchange(before, std::nullopt).has_value();
}
