#pragma once
#include "client/core/native.hpp"
#include "client/net/ears.hpp"

// One paid order. It asks the server every five seconds, seven times, or until it is let go.
class WaitPaysNotify : public Object {
 public:
  explicit WaitPaysNotify(ExcuNativeInterface::Reply cmd);
  void ReflashRecharge(Args pars);
  bool IsPaymentReach(int a);  // a credit of exactly its amount settles it
  int rmb() const { return _rmb; }
  const std::string& OrderId() const { return orderId; }

 private:
  void AskLater();
  ExcuNativeInterface::Reply _cmd;
  int _times = 6;
  float _delaytime = 5;
  std::string _payway, orderId;
  int _rmb = 0;
};

// Matches the credits that the server shows to the paid orders, by their amounts, for the analytics.
class WaitPaysNotifyMgr : public Singleton<WaitPaysNotifyMgr>, public Ears {
 public:
  WaitPaysNotifyMgr();
  void AddReChargeInfo(ExcuNativeInterface::Reply reply);
  void NewReChargeReach(int num);  // the account's total has grown, in the unit of prices
  void AppReset(Args pars);

  int _totalrmb = 0;  // credited, and not matched yet
  std::vector<std::unique_ptr<WaitPaysNotify>> _WaitPaysNotifys;

 private:
  void ReportRest();
};
