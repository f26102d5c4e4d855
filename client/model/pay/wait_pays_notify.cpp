/*
 * Follows paid orders until the server credits them and reports the outcome to analytics.
 * AddReChargeInfo takes the store's reply and starts a WaitPaysNotify, which keeps asking the
 * server on a timer. NewReChargeReach then settles orders by amount, since a credit carries no
 * order id. Money that fits no order yet is kept in _totalrmb for the next credit.
 */
#include "client/model/pay/wait_pays_notify.hpp"

#include "client/model/pay/rechargehelper.hpp"
#include "client/model/platform/ali_collection.hpp"

CLASS(WaitPaysNotify, Object);
METHODS(WaitPaysNotify, rmb);
CLASS(WaitPaysNotifyMgr, LuaObjectBase);
FIELDS(WaitPaysNotifyMgr, _totalrmb);

namespace {
// A missing or unreadable price counts as 0.
int AmountOf(ExcuNativeInterface::Reply& reply) { return ToNumber<int>(reply["itemrmb"]).value_or(0); }
}  // namespace

WaitPaysNotify::WaitPaysNotify(ExcuNativeInterface::Reply cmd)
    : _cmd(cmd), _payway(cmd["payway"]), orderId(cmd["cpid"]), _rmb(AmountOf(cmd)) {
  CheckPaymentLater();
}

void WaitPaysNotify::CheckPaymentLater() {
  // The count starts at 6 and the test comes before the decrement, so 6 down to 0 gives seven
  // timers, at 5 to 35 seconds. The failure is reported right after the seventh request; the order
  // stays in the manager's list, so a later credit can still settle it.
  if (_times-- >= 0)
    TimerManager::Instance().AddTimer(_delaytime, {this, &WaitPaysNotify::ReflashRecharge});
  else
    AliCollection::chargeFailed(_rmb, "No response from server", _payway);
}

void WaitPaysNotify::ReflashRecharge(Args pars) {
  SCRIPTED(WaitPaysNotify, ReflashRecharge, pars);
  LogInfo("ReflashRecharge : " + std::to_string(_times));
  rechargehelper::Instance().ReflashRecharge({Value(_cmd)});
  CheckPaymentLater();
}

bool WaitPaysNotify::IsPaymentReach(int a) {
  SCRIPTED(WaitPaysNotify, IsPaymentReach, a);
  if (a != _rmb) return false;
  TimerManager::Instance().DelTimer({this, &WaitPaysNotify::ReflashRecharge});
  // The credit may belong to another order of the same price, so an order unknown to the server is reported
  // again.
  auto& orders = rechargehelper::Instance();
  if (_cmd.contains("receipt") &&
      std::ranges::count(orders._unfinishPayment, orderId, &rechargehelper::unfinishiPayInfo::cporderid))
    orders.ReflashRecharge({Value(_cmd)});
  AliCollection::chargeOk(_rmb, _payway);
  return true;
}

WaitPaysNotifyMgr::WaitPaysNotifyMgr() { Listen(MH_RESET, MA_RESET, {this, &WaitPaysNotifyMgr::AppReset}); }

void WaitPaysNotifyMgr::AddReChargeInfo(ExcuNativeInterface::Reply reply) {
  SCRIPTED(WaitPaysNotifyMgr, AddReChargeInfo, reply);
  if (!reply.contains("res")) return;
  LogInfo("AddReChargeInfo res:" + reply["res"]);
  if (reply["res"] != "0") {
    LogInfo("AddReChargeInfo result:" + reply["result"]);
    return AliCollection::chargeFailed(AmountOf(reply), reply["result"], rechargehelper::Instance().payway());
  }
  // A second reply for the same order replaces the first, and its requests start again from the
  // full count.
  auto order = std::make_unique<WaitPaysNotify>(reply);
  std::erase_if(_WaitPaysNotifys, [&](auto& older) { return older->OrderId() == order->OrderId(); });
  _WaitPaysNotifys.push_back(std::move(order));
}

void WaitPaysNotifyMgr::NewReChargeReach(int num) {
  SCRIPTED(WaitPaysNotifyMgr, NewReChargeReach, num);
  LogInfo("NewReChargeReach num:" + std::to_string(num));
  auto& orders = _WaitPaysNotifys;
  if (orders.empty()) return AliCollection::chargeOk(num, rechargehelper::Instance().payway());
  // IsPaymentReach also settles the order it matches; find_if stops there, so one credit never
  // settles two orders of the same price.
  auto exact = std::ranges::find_if(orders, [&](auto& order) { return order->IsPaymentReach(num); });
  if (exact != orders.end()) return static_cast<void>(orders.erase(exact));
  // With orders of 6 and 30, a credit of 10 settles the 6 and leaves 4; a later 26 makes 30 and
  // settles the other. The sum is taken in 64 bits and clamped, so it cannot overflow. Each pass
  // erases an order, so the loop ends even if an order's amount is 0.
  for (_totalrmb = ClampToInt(std::int64_t{_totalrmb} + num); _totalrmb >= 1;) {
    auto fitting = std::ranges::find_if(orders, [&](auto& order) { return order->rmb() <= _totalrmb; });
    if (fitting == orders.end()) break;
    _totalrmb -= (*fitting)->rmb();
    (*fitting)->IsPaymentReach((*fitting)->rmb());
    orders.erase(fitting);
  }
  if (orders.empty()) ReportUnmatchedPayments();
}

void WaitPaysNotifyMgr::ReportUnmatchedPayments() {
  if (_totalrmb > 0) AliCollection::chargeOk(_totalrmb, rechargehelper::Instance().payway());
  _totalrmb = 0;
}

// Drops the orders and their timers: the next account must not send this one's receipts.
void WaitPaysNotifyMgr::AppReset(Args pars) {
  SCRIPTED(WaitPaysNotifyMgr, AppReset, pars);
  ReportUnmatchedPayments();
  _WaitPaysNotifys.clear();
}
