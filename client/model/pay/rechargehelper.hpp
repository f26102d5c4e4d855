#pragma once
#include "client/core/callbacks.hpp"
#include "client/core/native.hpp"
#include "client/net/ears.hpp"

namespace Qm {
struct CS_PacketCPOrderIDRes;
struct RechargeInfo;
}  // namespace Qm

// One purchase, from tap to credit: the server numbers the order, the order is saved, the store takes the
// payment, and a paid order stays saved until the server confirms the credit.
class rechargehelper : public Singleton<rechargehelper>, public Ears {
 public:
  using Reply = ExcuNativeInterface::Reply;
  struct unfinishiPayInfo {
    std::string cporderid;
    std::string json;  // the command for the store; once paid, its reply
    bool hasPay = false;
  };

  rechargehelper();
  void Init();
  void Recharge(std::shared_ptr<Qm::RechargeInfo> data);
  void GetCpOrderId(const Bytes& stream);
  void RechargeCallBack(Reply reply);
  void ReflashRecharge(Args args);  // asks the server; args: [a paid order's reply]
  void CheckBalanceRes(const Bytes& stream);
  void ReportUnfinishPay();

  const std::string& payway() const { return _payway; }  // payment method in the store's last reply
  const Reply& arg() const { return _arg; }

  // Unsettled orders: pending_orders.cpp. New ones are saved only for stores that do not notify the server.
  void InitUnfinishPay();
  void AddPayInfo(std::string cporderid, std::string json);
  void changePayState(std::string cporderid, Reply reply);
  void RemoveUnfinishPay(std::string cporderid);
  void UpdateUnfinishPayFile();
  std::vector<unfinishiPayInfo> _unfinishPayment;

  bool watingCharge = false;  // true from the request for an order to the store's reply
  static constexpr float kServerPatience = 10, kStorePatience = 30;  // seconds

 private:
  void StartTimeout(float seconds);
  void OnTimeout(Args);
  void StopWaiting(Args = nullptr);
  void ReadOrders();
  void MergeReceipts(const std::string& receipts);
  void WriteOrders();

  std::string _payway, _payFile, _savePath;
  Reply _arg;
  Held<Qm::RechargeInfo> _getRechargeInfo;  // the product whose order is awaited
};

class SdkRechargeCmd : public Object {
 public:
  static std::string RechargeCmd(std::shared_ptr<Qm::RechargeInfo> data, std::string cpid,
                                 std::shared_ptr<Qm::CS_PacketCPOrderIDRes> res);
};
