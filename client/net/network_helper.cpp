/*
 * Turns a host name into an address and its family, in a form that scripts can replace step by
 * step. `GetIPType` resolves the name, then lets `GetIPv6` label the result and parses that label.
 */
#include "client/net/network_helper.hpp"

#include "engine/base/nested_names.hpp"
#include "engine/device/phone.hpp"
#include "engine/net/sockets.hpp"

RECORD(NetworkHelper);
NAMES_OF(NetworkHelper::NetworkType, NT_NONE, NT_WIFI, NT_WWAN);

void NetworkHelper::GetIPType(const std::string& serverIp, std::string& newServerIp, int& mIPType) {
  SCRIPTED_STATIC(NetworkHelper, GetIPType, serverIp, newServerIp, mIPType);
  newServerIp = ResolveHost(serverIp);
  if (newServerIp.empty()) {
    LogError("GetIPv6 error: nobody knows the host " + serverIp);
    // The unresolved name is passed on, so the caller still has something to connect to.
    newServerIp = serverIp;
  }
  // Set before the guarded part, so that a failure or an unexpected answer leaves IPv4.
  mIPType = 2;
  RunGuarded("GetIPv6 error", [&] {
    std::string answer = GetIPv6(newServerIp);
    // "::1&&ipv6" is cut at 3, which gives the address "::1" and family 23.
    auto cut = answer.find("&&");
    if (cut == std::string::npos || !answer.substr(cut + 2).starts_with("ipv6")) return;
    newServerIp = answer.substr(0, cut);
    mIPType = 23;
  });
}

std::string NetworkHelper::GetIPv6(const std::string& mHost) {
  SCRIPTED_STATIC(NetworkHelper, GetIPv6, mHost);
  return mHost + (IsAddress6(mHost) ? "&&ipv6" : "&&ipv4");
}

int NetworkHelper::GetNetWorkType() {
  SCRIPTED_STATIC(NetworkHelper, GetNetWorkType);
  return Phone::Instance().GetNetworkType();
}
