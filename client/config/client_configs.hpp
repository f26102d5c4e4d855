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

// Where the game finds its servers, and who distributes it. The package names the gateways; the file that
// they give says the rest, and the scripts read it.
class ClientConfigs : public Singleton<ClientConfigs> {
 public:
  ClientConfigs() { Init(); }
  void Init();                               // takes what the package says
  void TakeEdition(const std::string& sdk);  // some are made for abroad
  static inline std::string chosenGateway;   // by whoever started the program, in place of the package's

  std::string versionTag;           // "cn": the domestic edition
  std::string gateways, gateways2;  // addresses of the gateway file
  std::vector<std::string> server_ips;
  std::vector<int> server_ports;
  std::string sdk, platform, source, channelName;  // the distribution channel
  bool isShenHe = false;                           // under review: no update
  bool updateInGame = false;                       // new versions are installed by the client itself
  std::string versionUrl;                          // the store page
  std::string resourceUrl, resourceUrl2, patchUrl, patchUrl2, bugUploadUrl;
  std::map<int, std::shared_ptr<ServerItem>> serverList;
  std::string chargeAdUrl, singSongUrl, shareUrl, globalSwitchUrl;
  std::vector<int> globalSwitch;  // 0 is off
};
