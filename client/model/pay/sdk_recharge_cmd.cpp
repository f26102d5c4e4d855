// Builds a store's payment command. Some stores need extra members.
#include "client/config/rows/shops.hpp"
#include "client/core/game.hpp"
#include "client/model/pay/rechargehelper.hpp"
#include "client/model/platform/report_data.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/rewards.hpp"
#include "engine/data/json.hpp"
#include "engine/device/settings.hpp"

// Turns a product, an order id and the server's answer for that order into the JSON text that
// starts a payment. RechargeCmd adds the members in groups: product, player, server, order id, and
// whatever OrderFieldsForStore returns for the current sdk. The player and store groups are each
// collected in full under a guard of their own, so an exception in one leaves out that group and
// not the others.
CLASS(SdkRechargeCmd, Object);

namespace {

// Text() turns numbers into text as well, so a value of 60 goes out as "60".
void Add(Json& command, const Json::Members& members) {
  for (auto& [key, value] : members) command.Set(key, value.Text());  // hosts take texts only
}

Json::Members PlayerFields() {
  auto self = RoleManager::Instance().SelfData();
  // Thrown before Add gets to run, so the command holds either all four player members or none of
  // them.
  if (!self) throw std::runtime_error("there is no player");
  return {
      {"userid", self->ID}, {"username", self->Name}, {"userlv", self->Level}, {"userviplv", self->VIPLevel}};
}

Json::Members OrderFieldsForStore(const Qm::CS_PacketCPOrderIDRes& order) {
  const std::string& sdk = sdkhelper::Instance().sdk();
  if (sdk == "9game" || sdk == "wdj" || sdk == "wdj2")
    return {{"url", order.notify_url}, {"sdkaccountid", order.user_info}, {"sign", order.signature}};
  if (sdk == "youku") {
    auto& settings = Game::BuildSettings.Store;
    // A NotifyUrl in the build's store settings wins over the one that came with the order.
    return {{"url", settings.contains("NotifyUrl") ? settings.at("NotifyUrl") : order.notify_url}};
  }
  // The one order number fills both transNo and orderNumber.
  if (sdk == "vivo")
    return {{"transNo", order.ordernumber},    {"respCode", order.respcode},
            {"respMsg", order.respmsg},        {"signMethod", order.signmethod},
            {"signature", order.signature},    {"orderNumber", order.ordernumber},
            {"orderAmount", order.orderamount}};
  if (sdk == "meizu")
    return {{"buy_amount", order.buy_amount},
            {"cp_order_id", order.cp_order_id},
            {"create_time", order.create_time},
            {"pay_type", order.pay_type},
            {"product_body", order.product_body},
            {"product_id", order.product_id},
            {"product_per_price", order.product_per_price},
            {"product_subject", order.product_subject},
            {"product_unit", order.product_unit},
            {"total_price", order.total_price},
            {"uid", order.uid},
            {"user_info", order.user_info},
            {"mzsignature", order.mzsignature},
            {"signtype", "md5"}};
  // This store takes a single member whose value is an object of its own. The account id is read
  // from the saved login JSON; if that throws, the whole member is missing from the command.
  if (sdk == "zuv")
    return {{"yuenancpinfo",
             Json::Object({{"platform", sdkhelper::Instance().platform()},
                           {"cpinfo", order.cp_order_id},
                           {"gsid", std::to_string(Settings::GetInt("SERVERID"))},
                           {"accid", Json::Parse(Settings::GetText("LOGINJSON"))["userid"].Text()}})}};
  // Any other store gets just the common members.
  return {};
}

}  // namespace

// `data` and `res` must not be null: the first group reads both outside the guards.
std::string SdkRechargeCmd::RechargeCmd(std::shared_ptr<Qm::RechargeInfo> data, std::string cpid,
                                        std::shared_ptr<Qm::CS_PacketCPOrderIDRes> res) {
  SCRIPTED_STATIC(SdkRechargeCmd, RechargeCmd, data, cpid, res);
  constexpr int kTenths = 10;
  Json command;
  Add(command, {{"type", "Recharge"},
                {"itempid", data->pid},
                {"itemname", data->name},
                {"itemdesc", data->desc},
                {"itemdesc2", data->desc2},
                {"itemrmb", data->rmb},
                {"itemmcash", data->mcash},
                {"itemratio", data->ratio},
                {"itembonus", data->bonus},
                {"itemextrper", data->extrper},
                {"itemorder", data->order},
                {"itemplatform", data->plantform},
                {"accessKey", res->accesskey}});
  RunGuarded("the player of an order", [&] { Add(command, PlayerFields()); });
  Add(command, {{"userserverid", Settings::GetInt("SERVERID")}});
  // An unlisted server costs the command this one member; it is still built and returned.
  if (auto server = ReportData::ServerName())
    Add(command, {{"userservername", *server}});
  else
    LogError("The server of an order is not listed.");
  Add(command, {{"guildname", ReportData::GuildName()}, {"cpid", cpid}});
  RunGuarded("the store's part of an order", [&] { Add(command, OrderFieldsForStore(*res)); });
  // saveValue is the price in tenths, so a price of 6 gives 60.
  Add(command, {{"zoneId", "1"}, {"saveValue", data->rmb * kTenths}, {"isCanChange", "False"}});
  return command.Write();
}
