#include "server/http/media_service.hpp"

#include "engine/data/checksum.hpp"
#include "engine/data/json.hpp"
#include "server/media/uploads.hpp"

using namespace Server;

namespace {

class Form {
 public:
  Form(const HttpServer::Request& request, const std::string& key, const std::string& md5)
      : md5(md5), request(request), key(key) {}
  std::string Plain(const std::string& name) const {
    auto found = request.fields.find(name);
    if (found == request.fields.end()) throw Uploads::Refused("server_media_form");
    return found->second;
  }
  std::string Text(const std::string& name) const { return MediaForm::Scrambled(Plain(name), key); }
  int Number(const std::string& name) const {
    if (auto number = ToNumber<int>(Text(name))) return *number;
    throw Uploads::Refused("server_media_form");
  }
  const std::string& File() const {
    if (request.files.size() != 1 || request.files[0].field != "upfile")
      throw Uploads::Refused("server_media_form");
    return request.files[0].content;
  }
  const std::string& md5;  // of the file

 private:
  const HttpServer::Request& request;
  const std::string& key;
};

void Upload(Session& player, const Form& form, Json& reply) {
  Kept::Upload upload;
  upload.type = form.Number("type");
  upload.name = form.Plain("name");
  upload.goals = form.Number("goals");
  upload.gamemode = form.Number("gamemode");
  upload.md5 = form.md5;
  const int id = Uploads::Add(player, upload, form.File());
  reply.Set("url", Uploads::Address(player, id));
  if (Uploads::IsShare(upload)) reply.Set("media_url", Uploads::Address(player, id));
  reply.Set("mediaid", std::to_string(id));
}

void Delete(Session& player, const Form& form, Json&) {
  const int id = form.Number("mediaid");
  const auto& upload = player.server.store.Get<Kept::Upload>(id);
  if (!SameText(upload.md5, form.Text("md5")) || upload.type != form.Number("type"))
    throw Uploads::Refused("server_media_unknown");
  Uploads::Delete(player, id);
}

// One job of the game server for each form, in the name of the player whose ticket ends the address.
void Take(HttpServer& web, GameServer& game, const std::string& key, const char* path,
          void (*run)(Session&, const Form&, Json&)) {
  const std::string address = Format("/{0}", path);
  web.Answers(address, [=, &game](const HttpServer::Request& request) {
    Json reply = Json::Object({{"errorno", false}, {"info", ""}});
    const std::string md5 = request.files.empty() ? "" : Md5(request.files[0].content);  // it takes a while
    game.Do([&] {
      try {
        const Form form(request, key, md5);
        Session* player = game.FindPlayer(Uploads::HolderOf(game, request.path.substr(address.size())));
        if (request.method != "POST" || !player || player->usersn != form.Number("usersn"))
          throw Uploads::Refused("server_media_stranger");
        run(*player, form, reply);
        reply.Set("errorno", true);
      } catch (const Uploads::Refused& why) {
        reply.Set("info", game.catalogue.Text(why.what()));
      }
    });
    return HttpServer::Answer{MediaForm::Scrambled(reply.Write(), key), "application/octet-stream"};
  });
}

}  // namespace

void ServeMedia(HttpServer& web, GameServer& game, const std::string& folder, const std::string& key) {
  game.Do([&] { game.notes.Of<MediaPlace>() = {web.Port(), folder}; });
  web.Serve(Format("/{0}", Uploads::kFilesPath), folder);
  web.Serve(Format("/{0}", Uploads::kShippedPath),
            Format("{0}/{1}", game.options.content, Uploads::kShippedFolder));
  Take(web, game, key, Uploads::kUploadPath, Upload);
  Take(web, game, key, Uploads::kDeletePath, Delete);
}
