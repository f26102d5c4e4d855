/*
 * Deciphers the package's settings text, parses it as JSON and copies the known members into a
 * plain record.
 */
#include "client/core/build_settings.hpp"

#include "client/core/rc4.hpp"
#include "engine/base/reflect.hpp"
#include "engine/data/json.hpp"
#include "engine/data/rc4.hpp"

RECORD(ClientBuildSettings);
FIELDS(ClientBuildSettings, MiniBuild, SelectIp, Debug, UploadLogUrl, DownloadName, PlainHosts);

ClientBuildSettings ClientBuildSettings::Read(std::string enciphered) {
  Json json = Json::Parse(Rc4Text(std::move(enciphered), Rc4::BuiltInKey()));
  // Checked before any member is read, so that damaged data end in an error and not in a record of
  // defaults.
  if (!json.Is(Json::Kind::Object)) throw std::runtime_error("the build settings are no JSON object");
  ClientBuildSettings settings;
  settings.MiniBuild = json["MiniBuild"].Bool();
  settings.SelectIp = json["SelectIp"].Bool();
  settings.Debug = json["Debug"].Bool();
  settings.UploadLogUrl = json["UploadLogUrl"].Text();
  settings.DownloadName = json["DownloadName"].Text();
  // PlainHosts and Store are optional: if either is absent or of another kind, it stays empty.
  if (auto& hosts = json["PlainHosts"]; hosts.Is(Json::Kind::Array))
    for (auto& host : hosts.Items()) settings.PlainHosts.push_back(host.Text());
  if (auto& store = json["Store"]; store.Is(Json::Kind::Object))
    for (auto& [name, value] : store.AllMembers()) settings.Store[name] = value.Text();
  return settings;
}
