#pragma once
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "client/core/singleton.hpp"

// A game server that the player may choose.
class ServerItem : public Object {
 public:
  int serverId = 0;
  std::string serverName, tips;
  int serverStatus = 0, configStatus = 0;
  bool isnew = false;
};

// Server addresses and the distribution channel. The package names the gateways; scripts read most of the
// rest from the gateway file.
class ClientConfigs : public Singleton<ClientConfigs> {
 public:
  ClientConfigs() { Init(); }
  void Init();                                      // reads the package's table
  void OverrideVersionTag(const std::string& sdk);  // overrides `versionTag`
  static inline std::string chosenGateway;          // set by --gateway, overrides the package's

  std::string versionTag;           // "cn": the domestic edition
  std::string gateways, gateways2;  // addresses of the gateway file
  std::vector<std::string> server_ips;
  std::vector<int> server_ports;
  std::string sdk, platform, source, channelName;  // the distribution channel
  bool isShenHe = false;                           // under review by the store: only mini builds update
  bool updateInGame = false;                       // new versions are installed by the client itself
  std::string versionUrl;                          // the store page
  std::string resourceUrl, resourceUrl2, patchUrl, patchUrl2, bugUploadUrl;
  std::map<int, std::shared_ptr<ServerItem>> serverList;
  std::string chargeAdUrl, singSongUrl, shareUrl, globalSwitchUrl;
  std::vector<int> globalSwitch;  // 0 is off
};
