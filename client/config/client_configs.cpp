#include "client/config/client_configs.hpp"

CLASS(ServerItem, Object);
FIELDS(ServerItem, serverId, serverName, tips, serverStatus, configStatus, isnew);
CLASS(ClientConfigs, LuaObjectBase);
FIELDS(ClientConfigs, versionTag, gateways, gateways2, server_ips, server_ports, sdk, platform, source,
       channelName, isShenHe, updateInGame, versionUrl, resourceUrl, resourceUrl2, patchUrl, patchUrl2,
       bugUploadUrl, serverList, chargeAdUrl, singSongUrl, shareUrl, globalSwitchUrl, globalSwitch);
