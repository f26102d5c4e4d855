#pragma once
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/held.hpp"
#include "engine/base/object.hpp"

// One binary patch of the installed package. "mini" is for small builds, "all" for the others; sizes are in
// KiB.
class Patch : public Object {
 public:
  std::string oldVersion, patch_all, patch_mini;
  int size_all = 0, size_mini = 0;
  std::string oldmd5_all, oldmd5_mini;
};

// The offer for one distribution channel: a full package, and patches to it.
class PatchChannel : public Object {
 public:
  std::string sdk, platform, source;
  std::string name, md5_all, md5_mini;
  int size_all = 0, size_mini = 0;
  std::vector<std::shared_ptr<Patch>> patchs;
};

// The patch server's list for one new version.
class PatchConfigs : public Object {
 public:
  std::string newVersion;
  std::vector<std::shared_ptr<PatchChannel>> channels;

  // None for invalid JSON. An entry with a bad member keeps the members before it.
  static std::shared_ptr<PatchConfigs> Parse(std::string json);
  std::string ToJson();
  Held<PatchChannel> GetChannel(std::string channelName);
};

// The store page of each channel.
class VersionUrlConfigs : public Object {
 public:
  class IOSChannel : public Object {
   public:
    std::string name, url;
  };
  std::map<std::string, std::shared_ptr<IOSChannel>> channels;

  static std::shared_ptr<VersionUrlConfigs> Parse(std::string json);
  std::string GetChannelUpdateUrl(std::string channelName);
};
