#pragma once
#include <string>

#include "engine/base/object.hpp"

// Patches and installs packages.
class AndroidInstallApk : public Object {
 public:
  static int patch(std::string oldPath, std::string newPath, std::string patchPath);  // 0: success
  static int GreateNewApk(std::string newPath, std::string patchPath);  // patches the installed package
  static void InstallApk(std::string apkFile);                          // the system asks for consent
};
