/*
 * Takes a purchase from the tap to its settlement. Recharge asks the server for an order ID,
 * GetCpOrderId saves the order and opens the store, and RechargeCallBack notes the result and
 * passes it to WaitPaysNotifyMgr. ReflashRecharge sends proofs of payment, and CheckBalanceRes
 * drops an order once the server has credited it. `_getRechargeInfo` is set only while an order ID
 * is awaited, `watingCharge` until the store replies or time runs out. Paid orders stay in
 * `_unfinishPayment` until settled, and ReportUnfinishPay hands them on again.
 */
#include "client/model/pay/rechargehelper.hpp"

#include "client/config/rows/shops.hpp"
#include "client/model/pay/wait_pays_notify.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "client/protocol/messages/rewards.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/data/json.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"

using namespace Qm;

CLASS(rechargehelper, LuaObjectBase);
FIELDS(rechargehelper, watingCharge, _unfinishPayment);
FIELDS(rechargehelper::unfinishiPayInfo, cporderid, json, hasPay);
METHODS(rechargehelper, payway, arg);

namespace {

bool UsesPaymentWaitWindow() {
  auto& edition = sdkhelper::Instance();
  return (edition.sdk() == "9game" && edition.platform() == "ios") || Helper::IsSdkForeignSdk() ||
         edition.sdk() == "kelsdkMyCard";
}

void SendPaymentProof(const Json& proof) {
  Client::Send<CS_PacketSdkBalanceReq>([&](auto& request) { request.json = Bytes(proof.Write()); });
}

}  // namespace

rechargehelper::rechargehelper()
    : _payFile(Files::Join(Device::persistentPath, "pay.txt")),
      _savePath(Files::Join(Device::persistentPath, "nofinishiPay.txt")) {
  Listen(MH_RESET, MA_RESET, {this, &rechargehelper::StopWaiting});
  Listen<CS_PacketCPOrderIDRes>({this, &rechargehelper::GetCpOrderId});
  Listen<CS_PacketSdkBalanceRes>({this, &rechargehelper::CheckBalanceRes});
}

void rechargehelper::Init() {
  SCRIPTED(rechargehelper, Init);
  // Empties the list of orders before reading the files, so it belongs before the first purchase.
  InitUnfinishPay();
}

void rechargehelper::Recharge(std::shared_ptr<RechargeInfo> data) {
  SCRIPTED(rechargehelper, Recharge, data);
  if (UsesPaymentWaitWindow()) {
    // With the wait window, a second purchase is refused while one is open. Without it, a new one
    // takes the place of the one awaiting its order ID.
    if (watingCharge) return;
    UIManager::OpenWindow("RechargeWaiteWindow");
  }
  // Set before the request goes out, as the answer is matched against it.
  _getRechargeInfo = data;
  watingCharge = true;
  StartTimeout(kServerPatience);
  Client::Send<CS_PacketCPOrderIDReq>([&](auto& request) {
    request.pid = data->pid;
    request.amount = data->rmb;
  });
  LogInfo("Send Recharge:" + data->pid);
}

void rechargehelper::GetCpOrderId(const Bytes& stream) {
  SCRIPTED(rechargehelper, GetCpOrderId, stream);
  auto answer = Message::Read<CS_PacketCPOrderIDRes>(stream);
  LogInfo("Recv Recharge:" + answer->pid);
  LogInfo("Recv Recharge Res:" + std::to_string(answer->respcode));
  // Answers are matched by product. One that comes after the timeout, or for a product since
  // replaced, doesn't open the store.
  const bool isAwaited = _getRechargeInfo && _getRechargeInfo->pid == answer->pid;
  if (answer->respcode != 0) {
    // An error for another product still shows its message but doesn't end the current wait.
    if (isAwaited) StopWaiting();
    return TopUI::Instance().ShowTip(answer->respmsg);
  }
  if (!isAwaited) return;
  // Clears the product, so that a double tap opens the store once.
  const auto command =
      SdkRechargeCmd::RechargeCmd(std::exchange(_getRechargeInfo, nullptr), answer->cporderid, answer);
  AddPayInfo(answer->cporderid, command);  // throws when the disk is full: then nothing is paid
  // Replaces the server's time limit with the store's, as the player now has to act there.
  StartTimeout(kStorePatience);
  ExcuNativeInterface::ExcuNative(command, {this, &rechargehelper::RechargeCallBack});
}

void rechargehelper::RechargeCallBack(Reply reply) {
  SCRIPTED(rechargehelper, RechargeCallBack, reply);
  if (!_getRechargeInfo) StopWaiting();  // not for a late reply during the next purchase
  // Gives empty text for a missing key, since not every reply has to contain them all.
  auto valueOf = [&](const char* key) { return reply.contains(key) ? reply[key] : std::string(); };
  LogInfo("RechargeCallBack:" + valueOf("res"));
  // Guarded, so that trouble with saving doesn't keep the reply from being passed on below.
  RunGuarded("noting the store's reply", [&] {
    // Only "0" counts as paid. With any other result, or none, the order is forgotten.
    if (valueOf("res") == "0")
      changePayState(valueOf("cpid"), reply);
    else
      RemoveUnfinishPay(valueOf("cpid"));
  });
  _arg = reply;
  _payway = valueOf("payway");
  WaitPaysNotifyMgr::Instance().AddReChargeInfo(reply);
}

void rechargehelper::StartTimeout(float seconds) {
  // Removes the running timer first, so one wait can't be cut short by the timer of the step
  // before.
  TimerManager::Instance().DelTimer({this, &rechargehelper::OnTimeout});
  TimerManager::Instance().AddTimer(seconds, {this, &rechargehelper::OnTimeout});
}

// A late reply of the store is still accepted.
void rechargehelper::OnTimeout(Args) {
  // The product is cleared once the order ID arrives, so its presence tells who is silent: the
  // server if set, else the store. Must be read before StopWaiting clears it.
  TopUI::Instance().ShowTip(Helper::GetLanguage(_getRechargeInfo ? "server_silent" : "pay_store_silent"));
  StopWaiting();
}

// Ends the waiting but leaves the saved order alone, so that a late reply still finds it.
void rechargehelper::StopWaiting(Args) {
  TimerManager::Instance().DelTimer({this, &rechargehelper::OnTimeout});
  watingCharge = false;
  _getRechargeInfo = nullptr;
  UIManager::CloseWindow("RechargeWaiteWindow");
}

void rechargehelper::ReflashRecharge(Args args) {
  SCRIPTED(rechargehelper, ReflashRecharge, args);
  // Without a reply, this just asks for the current recharge info.
  if (args.size() > 0) {
    const auto reply = args.Get<Reply>(0);
    const auto &sdk = sdkhelper::Instance().sdk(), &platform = sdkhelper::Instance().platform();
    const bool isForeign = Helper::IsSdkForeignSdk();
    if (sdk == "yyb") SendPaymentProof(reply);
    // Here the server gets a new object with the receipt and the order ID under its own keys, not
    // the whole reply. `at` throws if either is missing.
    if ((sdk == "9game" || isForeign) && platform == "ios")
      SendPaymentProof(Json::Object(
          {{"platform", "apple"}, {"receipt", reply.at("receipt")}, {"ysdkExtInfo", reply.at("cpid")}}));
    // MarkPaid sets "sendtoserver" when not on a phone, so receipts merged there are sent as well.
    if (reply.contains("sendtoserver") || (isForeign && platform == "android")) SendPaymentProof(reply);
  }
  Client::Send<CS_PacketRechargeInfoReq>();
}

void rechargehelper::CheckBalanceRes(const Bytes& stream) {
  SCRIPTED(rechargehelper, CheckBalanceRes, stream);
  auto answer = Message::Read<CS_PacketSdkBalanceRes>(stream);
  if (answer->btransferred) RemoveUnfinishPay(answer->cpid);  // else the next sign-in asks again
}

void rechargehelper::ReportUnfinishPay() {
  SCRIPTED(rechargehelper, ReportUnfinishPay);
  // Loops over a copy, as handing on a reply may lead to RemoveUnfinishPay, which would invalidate
  // the loop.
  for (auto& order : std::vector(_unfinishPayment)) {
    // Orders without a known payment are kept but have nothing to report.
    if (!order.hasPay) continue;
    Reply reply;
    for (auto& [key, value] : Json::Parse(order.json).AllMembers()) reply[key] = value.Text();
    WaitPaysNotifyMgr::Instance().AddReChargeInfo(reply);
  }
}
