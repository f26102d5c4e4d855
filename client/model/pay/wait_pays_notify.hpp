#pragma once
#include "client/core/native.hpp"
#include "client/net/ears.hpp"

// One paid order. Asks the server every five seconds, up to seven times, until destroyed.
class WaitPaysNotify : public Object {
 public:
  explicit WaitPaysNotify(ExcuNativeInterface::Reply cmd);
  void ReflashRecharge(Args pars);
  bool IsPaymentReach(int a);  // true if a credit of `a` settles the order
  int rmb() const { return _rmb; }
  const std::string& OrderId() const { return orderId; }

 private:
  void CheckPaymentLater();
  ExcuNativeInterface::Reply _cmd;
  int _times = 6;
  float _delaytime = 5;
  std::string _payway, orderId;
  int _rmb = 0;
};

// Matches the server's credits to paid orders by amount, for analytics.
class WaitPaysNotifyMgr : public Singleton<WaitPaysNotifyMgr>, public Ears {
 public:
  WaitPaysNotifyMgr();
  void AddReChargeInfo(ExcuNativeInterface::Reply reply);
  void NewReChargeReach(int num);  // the account's total has grown by `num` price units
  void AppReset(Args pars);

  int _totalrmb = 0;  // credited, but not matched yet
  std::vector<std::unique_ptr<WaitPaysNotify>> _WaitPaysNotifys;

 private:
  void ReportUnmatchedPayments();
};
