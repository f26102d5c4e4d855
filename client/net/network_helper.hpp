#pragma once
#include <string>

#include "engine/base/names.hpp"

// What the device knows of its network.
class NetworkHelper {
 public:
  // The address to connect to, and its family: 2 for IPv4, 23 for IPv6. A host's name is looked up.
  static void GetIPType(const std::string& serverIp, std::string& newServerIp, int& mIPType);
  static std::string GetIPv6(const std::string& mHost);  // "address&&ipv4" or "address&&ipv6"

  enum NetworkType { NT_NONE, NT_WIFI, NT_WWAN };
  static int GetNetWorkType();
};
