/*
 * Converts two kinds of JSON text into records and answers lookups in them: the patch list of a
 * new version, which can also be written back, and the table of update pages by channel. Both
 * Parse methods give none, with a logged error, if the text is no valid JSON. Damage further down
 * costs less: ReadRecord catches errors per entry, so a bad patch or channel is cut short while
 * its siblings are still read. The lookups expect the records that Parse filled and scan or search
 * them in memory.
 */
#include "client/resources/patch_configs.hpp"

#include "engine/data/json.hpp"

RECORD(Patch);
FIELDS(Patch, oldVersion, patch_all, patch_mini, size_all, size_mini, oldmd5_all, oldmd5_mini);
RECORD(PatchChannel);
FIELDS(PatchChannel, sdk, platform, source, name, md5_all, md5_mini, size_all, size_mini, patchs);
RECORD(PatchConfigs);
FIELDS(PatchConfigs, newVersion, channels);
MAY_BE_NONE(PatchConfigs, Parse, 0);
RECORD(VersionUrlConfigs);
FIELDS(VersionUrlConfigs, channels);
MAY_BE_NONE(VersionUrlConfigs, Parse, 0);
RECORD(VersionUrlConfigs::IOSChannel);
FIELDS(VersionUrlConfigs::IOSChannel, name, url);

namespace {

// Declared ahead because the two call each other: reading a channel reads its list of patches,
// which reads records again.
template <class T>
std::shared_ptr<T> ReadRecord(const Json& json);

// Text is optional: an absent member leaves `to` at its default, while one of another kind throws
// and ends the record.
void Read(const Json& json, const char* key, std::string& to) {
  auto& member = json[key];
  if (!member) return;
  if (!member.Is(Json::Kind::Text)) throw std::runtime_error(std::string(key) + " is no text");
  to = member.Text();
}
// Numbers are required, unlike text: an absent one throws too. A patch without "size_all" thus
// keeps its version and both patch names, but its sizes stay 0 and its checksums empty.
void Read(const Json& json, const char* key, int& to) {
  auto& member = json[key];
  if (!member.Is(Json::Kind::Number)) throw std::runtime_error(std::string(key) + " is no number");
  to = member.Int();
}
// Adds one record per item, damaged or not. ReadRecord does not return null, and ToJson and
// GetChannel rely on that when they dereference the entries.
template <class T>
void Read(const Json& json, const char* key, std::vector<std::shared_ptr<T>>& to) {
  for (auto& item : json[key].Items()) to.push_back(ReadRecord<T>(item));
}

// Reads the members in order, up to the first of a wrong type.
template <class T>
std::shared_ptr<T> ReadRecord(const Json& json) {
  auto record = std::make_shared<T>();
  try {
    if (!json.Is(Json::Kind::Object)) throw std::runtime_error("an entry of the patch list is no object");
    if constexpr (std::is_same_v<T, Patch>) {
      Read(json, "oldVersion", record->oldVersion);
      Read(json, "patch_all", record->patch_all);
      Read(json, "patch_mini", record->patch_mini);
      Read(json, "size_all", record->size_all);
      Read(json, "size_mini", record->size_mini);
      Read(json, "oldmd5_all", record->oldmd5_all);
      Read(json, "oldmd5_mini", record->oldmd5_mini);
    } else {
      // The order matters for damaged input: "patchs" comes last, so a channel without a valid
      // "size_mini" ends up with no patches.
      Read(json, "name", record->name);
      Read(json, "md5_all", record->md5_all);
      Read(json, "md5_mini", record->md5_mini);
      Read(json, "size_all", record->size_all);
      Read(json, "size_mini", record->size_mini);
      Read(json, "patchs", record->patchs);
    }
  } catch (const std::exception& error) {
    LogError(error.what());
  }
  return record;
}

}  // namespace

std::shared_ptr<PatchConfigs> PatchConfigs::Parse(std::string json) {
  SCRIPTED_STATIC(PatchConfigs, Parse, json);
  try {
    Json tree = Json::Parse(json);
    auto configs = std::make_shared<PatchConfigs>();
    // No ReadRecord stands around this read, so a "newVersion" that is no text makes the whole
    // list none.
    Read(tree, "newVersion", configs->newVersion);
    Read(tree, "channels", configs->channels);
    return configs;
  } catch (const std::exception& error) {
    LogError(error.what());
    return nullptr;
  }
}

// Writes the same keys that Parse reads, so the result can be parsed again. Members without a key
// there, such as `sdk`, are lost on the way.
std::string PatchConfigs::ToJson() {
  SCRIPTED(PatchConfigs, ToJson);
  Json::Array all;
  for (auto& channel : channels) {
    Json::Array patchs;
    for (auto& patch : channel->patchs)
      patchs.push_back(Json::Object({{"oldVersion", patch->oldVersion},
                                     {"patch_all", patch->patch_all},
                                     {"patch_mini", patch->patch_mini},
                                     {"size_all", patch->size_all},
                                     {"size_mini", patch->size_mini},
                                     {"oldmd5_all", patch->oldmd5_all},
                                     {"oldmd5_mini", patch->oldmd5_mini}}));
    all.push_back(Json::Object({{"name", channel->name},
                                {"md5_all", channel->md5_all},
                                {"md5_mini", channel->md5_mini},
                                {"size_all", channel->size_all},
                                {"size_mini", channel->size_mini},
                                {"patchs", patchs}}));
  }
  return Json::Object({{"newVersion", newVersion}, {"channels", all}}).Write();
}

// The first match wins if several channels share a name; none if there is no match.
Held<PatchChannel> PatchConfigs::GetChannel(std::string channelName) {
  SCRIPTED(PatchConfigs, GetChannel, channelName);
  for (auto& channel : channels)
    if (channel->name == channelName) return channel;
  return nullptr;
}

std::shared_ptr<VersionUrlConfigs> VersionUrlConfigs::Parse(std::string json) {
  SCRIPTED_STATIC(VersionUrlConfigs, Parse, json);
  auto configs = std::make_shared<VersionUrlConfigs>();
  try {
    Json tree = Json::Parse(json);
    // The inner block keeps a bad channel from discarding the good ones before it; the outer one
    // handles text that is no JSON.
    try {
      for (auto& item : tree["channels"].Items()) {
        if (!item.Is(Json::Kind::Object)) throw std::runtime_error("a channel is no object");
        auto channel = std::make_shared<IOSChannel>();
        // A name or url of another kind stays empty instead of failing. Two channels without a
        // name therefore count as duplicates.
        if (item["name"].Is(Json::Kind::Text)) channel->name = item["name"].Text();
        if (item["url"].Is(Json::Kind::Text)) channel->url = item["url"].Text();
        // A repeated name ends the reading. With channels a, b, a, c the map holds the first a and
        // b, and c is not reached.
        if (!configs->channels.emplace(channel->name, channel).second)
          throw std::runtime_error("two channels are named " + channel->name);
      }
    } catch (const std::exception& error) {
      LogError(error.what());  // keeps the values read before
    }
    return configs;
  } catch (const std::exception& error) {
    LogError(error.what());
    return nullptr;
  }
}

// An empty result has two causes: an unknown channel, which is logged, or a known one without a
// url, which is not.
std::string VersionUrlConfigs::GetChannelUpdateUrl(std::string channelName) {
  SCRIPTED(VersionUrlConfigs, GetChannelUpdateUrl, channelName);
  if (auto found = channels.find(channelName); found != channels.end()) return found->second->url;
  LogError("has no channle versionurl : " + channelName);
  return {};
}
