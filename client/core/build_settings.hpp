#pragma once
#include <map>
#include <string>
#include <vector>

// Settings fixed at build time, from the package's "setting.txt", which is encrypted with the package key.
struct ClientBuildSettings {
  bool MiniBuild = false;
  bool SelectIp = false;  // testers may choose the server's address
  bool Debug = false;
  std::string UploadLogUrl, DownloadName;
  std::vector<std::string> PlainHosts;       // may serve updates without https
  std::map<std::string, std::string> Store;  // keys and addresses for editions with a store

  static ClientBuildSettings Read(std::string enciphered);  // throws if the data are damaged
};
