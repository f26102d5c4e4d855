/*
 * Reports what the player and the app do to the host, as "reportdata" commands. The public methods
 * gather the members of one event and pass them to Report, or to ReportWithPlayerInfo when server,
 * role and guild belong in it too. Flags remember whether a user or role was reported online, so
 * that an offline report without its online partner goes out under the ignored tag. Push and Pop
 * stand apart: they keep callbacks by tag until they are asked for.
 */
#include "client/model/platform/ali_collection.hpp"

#include "client/core/os_operate_cmd.hpp"
#include "client/core/texts.hpp"
#include "client/model/platform/report_data.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "client/model/player/role_manager.hpp"
#include "engine/device/phone.hpp"
#include "engine/device/settings.hpp"

CLASS(AliCollection, LuaObjectBase);
FIELDS(AliCollection, onlineusertag, prelv, createRoleTag, onlinerole);

namespace {

using Members = AliCollection::Members;
constexpr const char *kTag = "alidata", *kIgnored = "ffffddd";  // the host ignores reports tagged `kIgnored`

std::string Text(int number) { return std::to_string(number); }
// Pass only a number or a bool: a string literal would convert to bool and come out as "True".
std::string Text(bool yes) { return yes ? "True" : "False"; }

void Report(const char* motion, Members members = {}) {
  // insert() keeps members that are already there, so a caller can send its own tag; offlineUser
  // and offlineRole rely on this.
  members.insert({{"tag", kTag}, {"motion", motion}});
  RunGuarded(motion, [&] { ExcuNativeInterface::ExcuNative(HostCommand("reportdata", members)); });
}

void ReportWithPlayerInfo(const char* motion, Members members = {}) {
  RunGuarded(motion, [&] {
    // merge() adds only the keys that `members` lacks, so an event's own values win over the base
    // ones. Report is called inside the same guard: if the base info throws, this event is not
    // sent.
    members.merge(AliCollection::addBaseInfo({}));
    Report(motion, members);
  });
}

// True once per setting. The mark is written before the caller sends anything, so a report that
// fails is not tried again.
bool IsFirstTime(const char* setting) {
  if (Settings::GetInt(setting) != 0) return false;
  Settings::SetInt(setting, 1);
  return true;
}

// An empty `payway`, as when the store's reply named none, falls back to the name of the sdk.
std::string PaymentMethod(const std::string& payway) {
  return payway.empty() ? sdkhelper::Instance().sdk() : payway;
}

}  // namespace

// One callback per tag: a second Push under the same tag replaces the first.
void AliCollection::Push(std::string tag, VoidCallBack fun) {
  SCRIPTED(AliCollection, Push, tag, fun);
  _stacks[tag] = fun;
}

void AliCollection::Pop(std::string tag) {
  SCRIPTED(AliCollection, Pop, tag);
  // The callback is taken out before it runs, so it runs once and may push the same tag again
  // itself. An unknown tag does nothing.
  if (auto newest = _stacks.extract(tag)) RunGuarded("Ali Pop:" + tag, newest.mapped());
}

// Values already in `cmd` under these names are overwritten, the reverse of what
// ReportWithPlayerInfo does with its members. Before there is a player, the five role members are
// left out; an unlisted server leaves out servername.
Members AliCollection::addBaseInfo(Members cmd) {
  SCRIPTED_STATIC(AliCollection, addBaseInfo, cmd);
  cmd["serverid"] = Text(Settings::GetInt("SERVERID"));
  if (auto name = ReportData::ServerName()) cmd["servername"] = *name;
  if (auto self = RoleManager::Instance().SelfData()) {
    cmd["id"] = Text(self->ID);
    cmd["name"] = self->Name;
    cmd["lv"] = Text(self->Level);
    cmd["viplv"] = Text(self->VIPLevel);
    cmd["coin"] = Text(self->Gold);
  }
  cmd["guildname"] = ReportData::GuildName();
  return cmd;
}

std::string AliCollection::moneytype(Qm::MONEYTYPE type) {
  SCRIPTED_STATIC(AliCollection, moneytype, type);
  // Every type other than MCASH gets the text for gold.
  return Helper::GetLanguage(type == Qm::MONEYTYPE::MCASH ? Texts::kDiamonds : Texts::kGold);
}

void AliCollection::appStartup() {
  SCRIPTED_STATIC(AliCollection, appStartup);
  Report("appStartup");
}

void AliCollection::appCrash(std::string crashMessage) {
  SCRIPTED_STATIC(AliCollection, appCrash, crashMessage);
  Report("appCrash", {{"activityName", "mainActivity"}, {"crashMessage", WithoutSecrets(crashMessage)}});
}

void AliCollection::payForCoins(int amount, std::string coinType, int number) {
  SCRIPTED_STATIC(AliCollection, payForCoins, amount, coinType, number);
  ReportWithPlayerInfo("payForCoins",
                       {{"amount", Text(amount)}, {"coinType", coinType}, {"number", Text(number)}});
}

void AliCollection::gainCoins(std::string source, std::string coinType, int number) {
  SCRIPTED_STATIC(AliCollection, gainCoins, source, coinType, number);
  ReportWithPlayerInfo("gainCoins", {{"source", source}, {"coinType", coinType}, {"number", Text(number)}});
}

void AliCollection::consumeCoins(std::string destination, std::string coinType, int number) {
  SCRIPTED_STATIC(AliCollection, consumeCoins, destination, coinType, number);
  ReportWithPlayerInfo("consumeCoins",
                       {{"destination", destination}, {"coinType", coinType}, {"number", Text(number)}});
}

void AliCollection::consumeForItems(std::string place, std::string coinType, int number, std::string item,
                                    int amount) {
  SCRIPTED_STATIC(AliCollection, consumeForItems, place, coinType, number, item, amount);
  ReportWithPlayerInfo("consumeForItems", {{"place", place},
                                           {"coinType", coinType},
                                           {"number", Text(number)},
                                           {"item", item},
                                           {"amount", Text(amount)}});
}

void AliCollection::gainItems(std::string source, std::string item, int amount) {
  SCRIPTED_STATIC(AliCollection, gainItems, source, item, amount);
  ReportWithPlayerInfo("gainItems", {{"source", source}, {"item", item}, {"amount", Text(amount)}});
}

void AliCollection::useItems(std::string destination, std::string item, int number) {
  SCRIPTED_STATIC(AliCollection, useItems, destination, item, number);
  ReportWithPlayerInfo("useItems", {{"destination", destination}, {"item", item}, {"number", Text(number)}});
}

void AliCollection::startActivity(std::string mission) {
  SCRIPTED_STATIC(AliCollection, startActivity, mission);
  ReportWithPlayerInfo("startActivity", {{"mission", mission}});
}

void AliCollection::finishActivity(std::string mission, bool passed, int duration) {
  SCRIPTED_STATIC(AliCollection, finishActivity, mission, passed, duration);
  ReportWithPlayerInfo("finishActivity",
                       {{"mission", mission}, {"passed", Text(passed)}, {"duration", Text(duration)}});
}

void AliCollection::deleteRole() {
  SCRIPTED_STATIC(AliCollection, deleteRole);
  ReportWithPlayerInfo("deleteRole");
}

void AliCollection::appActivation() {
  SCRIPTED_STATIC(AliCollection, appActivation);
  // The setting's name differs from the motion's. Renaming it would make devices that have already
  // reported their activation report it again.
  if (IsFirstTime("appFirstExcu")) Report("appActivation");
}

void AliCollection::firstOpenLogin() {
  SCRIPTED_STATIC(AliCollection, firstOpenLogin);
  if (IsFirstTime("firstOpenLogin")) Report("firstOpenLogin");
}

void AliCollection::createUser(std::string username) {
  SCRIPTED_STATIC(AliCollection, createUser, username);
  Report("createUser", {{"userType", sdkhelper::Instance().sdk()}, {"userId", username}});
}

void AliCollection::onlineUser(std::string username) {
  SCRIPTED_STATIC(AliCollection, onlineUser, username);
  // Marks the user as online, so that the next offlineUser goes out under the real tag.
  onlineusertag = true;
  Report("onlineUser", {{"userType", sdkhelper::Instance().sdk()}, {"userId", username}});
}

void AliCollection::offlineUser() {
  SCRIPTED_STATIC(AliCollection, offlineUser);
  // The report is sent either way; the tag decides whether the host counts it. The flag is cleared
  // at once, so a second call without an onlineUser in between is ignored by the host.
  Report("offlineUser", {{"userType", sdkhelper::Instance().sdk()},
                         {"tag", std::exchange(onlineusertag, false) ? kTag : kIgnored}});
}

void AliCollection::createRole() {
  SCRIPTED_STATIC(AliCollection, createRole);
  // Reports a creation only if createRoleTag was set beforehand, and then once. The role goes
  // online in either case.
  if (std::exchange(createRoleTag, false)) ReportWithPlayerInfo("createRole");
  onlineRole();
}

void AliCollection::onlineRole() {
  SCRIPTED_STATIC(AliCollection, onlineRole);
  // Repeated calls send nothing until offlineRole clears the flag.
  if (!std::exchange(onlinerole, true)) ReportWithPlayerInfo("onlineRole");
}

void AliCollection::offlineRole() {
  SCRIPTED_STATIC(AliCollection, offlineRole);
  ReportWithPlayerInfo("offlineRole", {{"tag", std::exchange(onlinerole, false) ? kTag : kIgnored}});
}

void AliCollection::levelUpTo() {
  SCRIPTED_STATIC(AliCollection, levelUpTo);
  auto self = RoleManager::Instance().SelfData();
  // exchange() stores the present level and returns the one before. With prelv 11 and level 12 it
  // returns 11 and the report goes out; the next call gets 12 back and stops. Any difference
  // counts, a lower level included.
  if (!self || std::exchange(prelv, self->Level) == self->Level) return;
  ReportWithPlayerInfo("levelUpTo");
  // Guarded separately, so a failure here does not touch the level report already made above.
  RunGuarded("the report of the role", [] { ExcuNativeInterface::ExcuNative(ReportData::RoleDataCmd()); });
}

void AliCollection::appGeneral(std::string eventId, std::vector<std::string> keyandvalue) {
  SCRIPTED_STATIC(AliCollection, appGeneral, eventId, keyandvalue);
  Members members;
  // Reads the texts as key, value, key, value. "a", "1", "b" gives a = 1 and drops the "b" that
  // has no value. Writing the test as i + 1 also keeps an empty list from wrapping around. A
  // repeated key keeps its last value, and a key such as "id" replaces the base member of that
  // name.
  for (std::size_t i = 0; i + 1 < keyandvalue.size(); i += 2) members[keyandvalue[i]] = keyandvalue[i + 1];
  ReportWithPlayerInfo("appGeneral", members);
}

void AliCollection::CompleteGuides() {
  SCRIPTED_STATIC(AliCollection, CompleteGuides);
  ReportWithPlayerInfo("completeGuides");
}

// `payway` may be empty; PaymentMethod then fills in the sdk.
void AliCollection::chargeOk(int mcash, std::string payway) {
  SCRIPTED_STATIC(AliCollection, chargeOk, mcash, payway);
  ReportWithPlayerInfo("chargeOk", {{"payment", PaymentMethod(payway)},
                                    {"currency", moneytype(Qm::MONEYTYPE::MCASH)},
                                    {"amount", Text(mcash)}});
}

void AliCollection::chargeFailed(int mcash, std::string reason, std::string payway) {
  SCRIPTED_STATIC(AliCollection, chargeFailed, mcash, reason, payway);
  // The reason can be text from the store's reply, which AddReChargeInfo passes on as it came, so
  // it goes through WithoutSecrets before it is sent.
  ReportWithPlayerInfo("chargeFailed", {{"payment", PaymentMethod(payway)},
                                        {"currency", "RMB"},
                                        {"amount", Text(mcash)},
                                        {"reason", WithoutSecrets(reason)}});
}
