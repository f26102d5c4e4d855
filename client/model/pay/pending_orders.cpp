// Unsettled orders, and the two files that keep them across restarts: ours, and the one where the host stores
// receipts that it could not deliver.
#include "client/model/pay/rechargehelper.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "engine/base/time.hpp"
#include "engine/data/json.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"

namespace {

using Order = rechargehelper::unfinishiPayInfo;

// True for stores that do not notify the server. The desktop's cannot, whatever edition it simulates.
bool ShouldKeepPendingOrders() {
  auto& edition = sdkhelper::Instance();
  return (edition.sdk() == "9game" && edition.platform() == "ios") || edition.sdk() == "yyb" ||
         !Device::IsPhone();
}

void MarkPaid(Order& order, std::string_view receipt) {
  Json reply = Json::Parse(order.json);
  reply.Set("res", "0");
  reply.Set("receipt", receipt);
  if (!Device::IsPhone()) reply.Set("sendtoserver", "1");
  order.json = reply.Write();
  order.hasPay = true;
}

// None for invalid JSON. The error is dropped: its text might quote a receipt.
Json ParseJsonOrNone(const std::string& text) {
  try {
    return Json::Parse(text);
  } catch (const std::exception&) {
    return {};
  }
}

// Adds all readable orders; false if some were unreadable.
bool ParseOrders(std::vector<Order>& orders, const std::string& text) {
  const Json list = ParseJsonOrNone(text);
  if (!list.Is(Json::Kind::Array)) return false;
  for (auto& entry : list.Items())
    if (ParseJsonOrNone(entry["json"].Text()).Is(Json::Kind::Object))
      orders.push_back({entry["cporderid"].Text(), entry["json"].Text(), entry["hasPay"].Bool()});
  return orders.size() == list.size();
}

}  // namespace

void rechargehelper::InitUnfinishPay() {
  SCRIPTED(rechargehelper, InitUnfinishPay);
  ReadOrders();
  auto receipts = Files::Read(_payFile);
  if (!receipts) return;
  RunGuarded("taking the store's receipts", [&] {
    MergeReceipts(*receipts);
    WriteOrders();  // saves in any edition, as the edition is not yet known
    Files::Delete(_payFile);
  });
}

void rechargehelper::ReadOrders() {
  _unfinishPayment.clear();
  auto text = Files::Read(_savePath);
  if (!text) return;
  if (ParseOrders(_unfinishPayment, *text)) return;
  const std::string aside = _savePath + ".damaged" + std::to_string(Time::Utc());
  LogError("The list of orders cannot be read; it is kept as " + aside);
  RunGuarded("putting the orders aside", [&] {
    // Any receipt may belong to a lost order.
    if (auto receipts = Files::Read(_payFile)) Files::Write(aside + ".receipts", *receipts);
    Files::Rename(_savePath, aside);
    WriteOrders();
  });
}

// Receipts that name an order go to it, the others to the unpaid orders in turn.
void rechargehelper::MergeReceipts(const std::string& receipts) {
  std::vector<std::string_view> nameless;
  for (auto line : Split(receipts, '\n')) {
    const auto receipt = Trim(line);
    if (receipt.empty()) continue;
    auto named = std::ranges::find_if(
        _unfinishPayment, [&](auto& order) { return receipt.starts_with(order.cporderid + ":"); });
    if (named == _unfinishPayment.end())
      nameless.push_back(receipt);
    else  // also replaces a receipt that an earlier start only guessed
      MarkPaid(*named, receipt);
  }
  auto next = nameless.begin();
  for (auto& order : _unfinishPayment)
    if (!order.hasPay && next != nameless.end()) MarkPaid(order, *next++);
}

void rechargehelper::AddPayInfo(std::string cporderid, std::string json) {
  SCRIPTED(rechargehelper, AddPayInfo, cporderid, json);
  _unfinishPayment.push_back({cporderid, json});
  UpdateUnfinishPayFile();
}

void rechargehelper::changePayState(std::string cporderid, Reply reply) {
  SCRIPTED(rechargehelper, changePayState, cporderid, reply);
  auto order = std::ranges::find(_unfinishPayment, cporderid, &Order::cporderid);
  if (order != _unfinishPayment.end()) *order = {cporderid, Json(reply).Write(), true};
  UpdateUnfinishPayFile();
}

void rechargehelper::RemoveUnfinishPay(std::string cporderid) {
  SCRIPTED(rechargehelper, RemoveUnfinishPay, cporderid);
  auto order = std::ranges::find(_unfinishPayment, cporderid, &Order::cporderid);
  if (order != _unfinishPayment.end()) _unfinishPayment.erase(order);
  UpdateUnfinishPayFile();
}

void rechargehelper::UpdateUnfinishPayFile() {
  SCRIPTED(rechargehelper, UpdateUnfinishPayFile);
  if (ShouldKeepPendingOrders()) WriteOrders();
}

void rechargehelper::WriteOrders() {
  Json list;
  for (auto& order : _unfinishPayment)
    list.Add(Json::Object({{"cporderid", order.cporderid}, {"json", order.json}, {"hasPay", order.hasPay}}));
  if (list)
    Files::Write(_savePath, list.Write());
  else
    Files::Delete(_savePath);
}
