#include "server/http/update_service.hpp"

#include "client/core/game_version.hpp"
#include "engine/base/text.hpp"
#include "engine/device/files.hpp"

namespace {

// Each client reads its own section of the gateway file. Old clients, built before sections had a version,
// read only the lines before the first one, or all, where the last value counts. These lines tell both to
// update, since they could not start with these files.
std::string LinesForOldClients(const std::string& url) {
  return "resourceUrl = " + url + "earlier/\nresourceUrl2 =\nversionUrl = " + url +
         "store.html\nupdateInGame = false\n";
}
constexpr const char* kNewVersion = "19 0 18.1";  // old clients have version 18

}  // namespace

void ServeUpdates(HttpServer& server, const std::string& folder, int gamePort, const std::string& town) {
  for (auto* part : {"Android", "adverts", "patch", "songs"})  // the rest is private to the server
    server.ServeFolder(Format("/{0}/", part), Format("{0}/{1}", folder, part));
  // Switches of some editions: music, contact and sharing; a second social network.
  server.Answers("/switches.json", [](const HttpServer::Request&) { return HttpServer::Answer{"[1, 1]"}; });
  // Answers with the host name that this client used: it may not reach the one that others use.
  server.Answers("/gateway.txt", [=, port = server.Port()](const HttpServer::Request& request) {
    const std::string url = Format("http://{0}:{1}/", request.host, port);
    std::string text = Format("[version {0} {1}]\nserver_ips = {2}\nserver_ports = {3}\n",
                              GameVersion::kDigest, GameVersion::kDate, request.host, gamePort);
    for (auto& [name, value] : std::initializer_list<std::pair<std::string, std::string>>{
             {"town", town},
             {"resourceUrl", url},
             {"resourceUrl2", url},
             {"patchUrl", url + "patch/"},
             {"patchUrl2", url + "patch/"},
             {"singSongUrl", url + "songs/"},
             {"globalSwitchUrl", url + "switches.json"},
             {"versionUrl", url + "store.html"},
             {"channelName", "festival"},
             {"updateInGame", "true"}})
      text += name + " = " + value + "\n";
    if (Files::Exists(folder + "/adverts/list.json")) text += "chargeAdUrl = " + url + "adverts/list.json\n";
    const std::string earlier = LinesForOldClients(url);
    return HttpServer::Answer{earlier + "[earlier games]\n" + text + "[earlier games]\n" + earlier};
  });
  server.Answers("/earlier/Android/newversion.txt",
                 [](const HttpServer::Request&) { return HttpServer::Answer{kNewVersion}; });
}
