/*
 * Turns the server's JSON text into the shared map of game servers, keyed by id. The old entries
 * go first, so a text that can't be parsed leaves the map empty and a log line behind. Once every
 * entry is read, a second pass compares the map with the ids that are up.
 */
#include "client/model/session/server_list.hpp"

#include "client/config/client_configs.hpp"
#include "engine/data/json.hpp"

namespace {

// Returns a reference, not a copy, so the entry must outlive its use.
const Json& Wanted(const Json& entry, const char* key, Json::Kind kind) {
  const Json& value = entry[key];
  if (!value.Is(kind)) throw std::runtime_error(std::string("the server list has no proper ") + key);
  return value;
}

std::shared_ptr<ServerItem> ReadEntry(const Json& entry) {
  auto server = std::make_shared<ServerItem>();
  server->serverId = Wanted(entry, "serverid", Json::Kind::Number).Int();
  server->serverStatus = server->configStatus = Wanted(entry, "serverstatus", Json::Kind::Number).Int();
  server->isnew = Wanted(entry, "isnew", Json::Kind::Bool).Bool();
  server->serverName = entry["servername"].Text();
  server->tips = entry["tips"].Text();
  return server;
}

}  // namespace

void ReadServerList(std::string text, const std::vector<int>& up) {
  // This also removes spaces inside quoted texts, so "East 1" is stored as "East1".
  std::erase_if(text, [](char c) { return c == '\r' || c == '\n' || c == ' '; });
  auto& servers = ClientConfigs::Instance().serverList;
  servers.clear();
  Json list;
  try {
    list = Json::Parse(text);
  } catch (const std::exception&) {
    // an invalid list is reported below
  }
  if (!list.Is(Json::Kind::Object)) return LogError("SetServerList fail!");
  Wanted(list, "servercnt", Json::Kind::Number);
  for (auto& entry : Wanted(list, "list", Json::Kind::Array).Items()) {
    auto server = ReadEntry(entry);
    // The first entry with an id stays in the map; a second one ends the reading, before the pass
    // below has adjusted any status.
    if (!servers.emplace(server->serverId, server).second)
      throw std::runtime_error(Format("the server list has {0} twice", server->serverId));
  }
  for (auto& [id, server] : servers) {
    // Only serverStatus changes here; configStatus keeps what the list said. A server listed as
    // closed stays closed, even if it is not up.
    bool isUp = std::find(up.begin(), up.end(), id) != up.end();
    if (!isUp && server->configStatus != static_cast<int>(ServerStatus::ServerStatus_Closed))
      server->serverStatus = static_cast<int>(ServerStatus::ServerStatus_Maintenance);
  }
}
