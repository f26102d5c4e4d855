#pragma once
#include <string>

#include "engine/base/names.hpp"

// Information on the device's network.
class NetworkHelper {
 public:
  // Resolves a host name. Returns the address to connect to, and its family: 2 for IPv4, 23 for IPv6.
  static void GetIPType(const std::string& serverIp, std::string& newServerIp, int& mIPType);
  static std::string GetIPv6(const std::string& mHost);  // "address&&ipv4" or "address&&ipv6"

  enum NetworkType { NT_NONE, NT_WIFI, NT_WWAN };
  static int GetNetWorkType();
};
