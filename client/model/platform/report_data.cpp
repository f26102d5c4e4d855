/*
 * Builds the texts of two reports, one describing the current character and one telling that a
 * server was entered. Character data comes from RoleManager, the chosen server from the SERVERID
 * setting and the server list. The second report works in two steps: EnterServerTag stores the
 * server and arms a flag, and EnterServer uses the flag up when it builds the text.
 */
#include "client/model/platform/report_data.hpp"

#include "client/config/client_configs.hpp"
#include "client/core/os_operate_cmd.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/player/role_manager.hpp"
#include "engine/base/calendar.hpp"
#include "engine/base/time.hpp"
#include "engine/device/settings.hpp"

CLASS(ReportData, Object);
FIELDS(ReportData, _enterServerTag, _enterServerid);

// Fourteen digits from year to second, without separators, in local time rather than UTC.
static std::string LocalTime() { return Date::Local(Time::Utc()).Text("yyyyMMddHHmmss"); }

// Empty when the SERVERID setting matches no entry of the server list.
std::optional<std::string> ReportData::ServerName() {
  auto& servers = ClientConfigs::Instance().serverList;
  auto chosen = servers.find(Settings::GetInt("SERVERID"));
  return chosen == servers.end() ? std::nullopt : std::optional(chosen->second->serverName);
}

std::string ReportData::GuildName() {
  auto self = RoleManager::Instance().SelfData();
  // A guildid of 0 counts as having no guild, even if a guild record is present.
  return self && self->GuildInfo && self->GuildInfo->guildid ? self->GuildInfo->guildname : "";
}

std::string ReportData::RoleDataCmd() {
  SCRIPTED_STATIC(ReportData, RoleDataCmd);
  auto self = RoleManager::Instance().SelfData();
  auto server = ServerName();
  // Must come before the members are built, because they dereference both values.
  if (!self || !server) throw std::runtime_error("no character on a listed server");
  return HostCommand("reportdata", {{"tag", "role"},
                                    {"id", std::to_string(self->ID)},
                                    {"name", self->Name},
                                    {"lv", std::to_string(self->Level)},
                                    {"viplv", std::to_string(self->VIPLevel)},
                                    {"userserverid", std::to_string(Settings::GetInt("SERVERID"))},
                                    {"userservername", *server},
                                    {"reporttime", LocalTime()},
                                    {"rolecreatetime", std::to_string(self->mbuildrolesec)},
                                    {"guildname", GuildName()}});
}

void ReportData::EnterServerTag(int serverid) {
  SCRIPTED_STATIC(ReportData, EnterServerTag, serverid);
  // Calling this again before EnterServer still leads to one report, for the latest server.
  _enterServerTag = true;
  _enterServerid = serverid;
}

std::string ReportData::EnterServer() {
  SCRIPTED_STATIC(ReportData, EnterServer);
  auto members = AliCollection::addBaseInfo({});
  // Set after the base members, so these values win if the base already has the same names.
  members["tag"] = "enterserver";
  members["serverid"] = std::to_string(_enterServerid);
  // Reads and clears the flag in one step. After EnterServerTag(7) the first call yields
  // "reportdata" and the next "noreport", both still with serverid 7.
  return HostCommand(std::exchange(_enterServerTag, false) ? "reportdata" : "noreport", members);
}
