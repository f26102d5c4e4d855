#pragma once
#include <map>
#include <string>
#include <vector>

// What was fixed when the package was built. The file "setting.txt" in the package is enciphered with the
// package key.
struct ClientBuildSettings {
  bool MiniBuild = false;
  bool SelectIp = false;  // testers may choose the server's address
  bool Debug = false;
  std::string UploadLogUrl, DownloadName;
  std::vector<std::string> PlainHosts;       // that may be asked for updates without https
  std::map<std::string, std::string> Store;  // its keys and addresses, for the editions that have some

  static ClientBuildSettings Read(std::string enciphered);  // throws for anything else than such a file
};
