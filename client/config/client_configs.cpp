/*
 * Fills the client's settings from the packaged table held by DataManager, one row for each
 * setting. Constructing the singleton runs Init; OverrideVersionTag can then replace the tag for
 * one channel.
 */
#include "client/config/client_configs.hpp"

#include "client/config/data_manager.hpp"

RECORD(ServerItem);
FIELDS(ServerItem, serverId, serverName, tips, serverStatus, configStatus, isnew);
CLASS(ClientConfigs, LuaObjectBase);
FIELDS(ClientConfigs, versionTag, gateways, gateways2, server_ips, server_ports, sdk, platform, source,
       channelName, isShenHe, updateInGame, versionUrl, resourceUrl, resourceUrl2, patchUrl, patchUrl2,
       bugUploadUrl, serverList, chargeAdUrl, singSongUrl, shareUrl, globalSwitchUrl, globalSwitch);

void ClientConfigs::Init() {
  SCRIPTED(ClientConfigs, Init);
  auto& settings = *DataManager::Instance()._clientConfigs;
  // GetUnit throws when a row is missing, hence a RunGuarded call for each setting.
  for (auto& [name, value] : {std::pair("versionTag", &versionTag), std::pair("gateways", &gateways),
                              std::pair("gateways2", &gateways2)})
    RunGuarded("a setting of the client", [&] { *value = settings.GetUnit(name)->value; });
  // Has to come last, or the reads above would overwrite it.
  if (!chosenGateway.empty()) gateways = gateways2 = chosenGateway;
}

void ClientConfigs::OverrideVersionTag(const std::string& sdk) {
  auto& settings = *DataManager::Instance()._clientConfigs;
  // The sdk "abc" looks up "versionTag.abc"; without that row the tag from Init stays.
  const std::string own = "versionTag." + sdk;
  if (settings.ContainsKey(own)) versionTag = settings.GetUnit(own)->value;
}
