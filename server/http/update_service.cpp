#include "server/http/update_service.hpp"

#include "engine/base/text.hpp"
#include "engine/device/files.hpp"

namespace {

// Games that were built before pictures were packed read on after the line in brackets, and are told that
// there is a new version: with these files they would not start.
std::string ForEarlierGames(const std::string& url) {
  return "[earlier games]\nresourceUrl = " + url + "earlier/\nresourceUrl2 =\nupdateInGame = false\n";
}
constexpr const char* kNewVersion = "19 0 18.1";  // theirs is 18

}  // namespace

void ServeUpdates(HttpServer& server, const std::string& folder, int gamePort) {
  for (auto* part : {"Android", "adverts", "patch", "songs"})  // all else is the game server's own
    server.Serve(Format("/{0}/", part), Format("{0}/{1}", folder, part));
  const std::string url = server.Url();  // "http://HOST:PORT/"
  const auto host = url.find("//") + 2;
  const std::string address = url.substr(host, url.rfind(':') - host);
  // What some editions turn on from afar: their music, and a second network to share with.
  server.Answers("/switches.json", [](const HttpServer::Request&) { return HttpServer::Answer{"[1, 1]"}; });
  server.Answers("/gateway.txt", [=](const HttpServer::Request&) {
    std::string text = "server_ips = " + address + "\nserver_ports = " + std::to_string(gamePort) + "\n";
    for (auto& [name, value] : std::initializer_list<std::pair<std::string, std::string>>{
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
    return HttpServer::Answer{text + ForEarlierGames(url)};
  });
  server.Answers("/earlier/Android/newversion.txt",
                 [](const HttpServer::Request&) { return HttpServer::Answer{kNewVersion}; });
}
