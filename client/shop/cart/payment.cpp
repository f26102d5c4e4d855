/*
 * Follows one purchase from Begin() to End() and settles it when its answer is lost. Await() sets
 * up the listeners and a check each second; after kPatience seconds the own record is requested,
 * and its arrival reports success if money was seen to go down, else failure.
 */
#include "client/shop/cart/payment.hpp"

#include "client/model/player/role_manager.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/protocol/messages/account.hpp"

namespace {
constexpr double kPatience = 8;  // seconds
}

void Payment::Await(UIWindow& window, std::function<void(Qm::ret_error_code)> answer) {
  busy = window.GetChild("Busy");
  window.Listen(MH_Reconnect, MA_Refresh, [this](Args news) { isLost |= news.Get<bool>(1, false); });
  window.Listen(MH_RoleInfo, MA_Refresh, [this](Args) { Look(); });
  window.Listen<Qm::CS_PacketUserinfoSelfRes>([this, answer](const Bytes&) {
    // The record may also arrive for other reasons, so it ends the wait only once the answer
    // counts as lost.
    if (!lastSeen || !isLost) return;
    Look();
    answer(isPaid ? Qm::ret_error_code{} : Qm::ret_error_code::ERROR_OPERATE_FAILED);
  });
  window.RepeatAction(1, [this](int) { AskWhenLate(); });
}

bool Payment::Begin() {
  if (lastSeen) return false;
  const auto self = RoleManager::Instance().SelfData();
  lastSeen = Purse{self->Gold, self->Diamond};
  isPaid = isLost = false;
  asksAt = Time::Real() + kPatience;
  busy->SetActive(true);
  return true;
}

bool Payment::End() {
  busy->SetActive(false);
  return std::exchange(lastSeen, std::nullopt).has_value();
}

// Money may come in meanwhile, so each change counts.
void Payment::Look() {
  if (!lastSeen) return;
  const auto self = RoleManager::Instance().SelfData();
  // Compared with the last look, not the first: gold going 100, 150, 120 counts as paid, though
  // 120 is above the start.
  isPaid |= self->Gold < lastSeen->gold || self->Diamond < lastSeen->diamonds;
  lastSeen = Purse{self->Gold, self->Diamond};
}

void Payment::AskWhenLate() {
  if (!lastSeen || Time::Real() < asksAt) return;
  asksAt = Time::Real() + kPatience;
  isLost = true;
  GameNetHandler::Instance().GetSelfUserInfoReq();
}
