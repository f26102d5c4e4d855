/*
 * Lets players upload and delete media through web forms, and serves the stored and shipped files
 * from two folders. A request arrives on a thread of the web server, is wrapped in a Form, and
 * enters the game thread through RunAsPlayer whenever it needs the player or the store. Hashing
 * and writing the file stay outside, so they do not hold up the game. Refusals travel as
 * Uploads::Refused up to ServeForm, which turns them into a scrambled JSON reply.
 */
#include "server/http/media_service.hpp"

#include "engine/data/checksum.hpp"
#include "engine/data/json.hpp"
#include "server/media/contents.hpp"
#include "server/media/uploads.hpp"

using namespace Server;

namespace {

struct Service {
  GameServer& game;
  const std::string folder, key;
  std::shared_ptr<const Catalogue>
      words;  // a copy from the start: the game thread changes its own with releases
};

// "/a/b/T1" gives "T1". A path without a slash is returned whole, since npos + 1 is 0.
std::string TicketOf(const HttpServer::Request& request) {  // the URL's last part
  return request.path.substr(request.path.rfind('/') + 1);
}

// Holds references to the service and the request, so it must not outlive the call that answers
// the request.
class Form {
 public:
  Form(const Service& service, const HttpServer::Request& request)
      : service(service), request(request), ticket(TicketOf(request)) {}
  std::string Field(const std::string& name) const {
    constexpr std::size_t kLongest = 256;  // short, since fields are read on the game thread
    auto found = request.fields.find(name);
    if (found == request.fields.end() || found->second.size() > kLongest)
      throw Uploads::Refused("server_media_form");
    return found->second;
  }
  std::string Text(const std::string& name) const { return MediaForm::Scrambled(Field(name), service.key); }
  int Number(const std::string& name) const {
    if (auto number = ToNumber<int>(Text(name))) return *number;
    throw Uploads::Refused("server_media_form");
  }
  const std::string& File() const {
    if (request.files.size() != 1 || request.files[0].field != "upfile")
      throw Uploads::Refused("server_media_form");
    return request.files[0].content;
  }
  const std::string& Address() const { return request.address; }
  // Runs `job` on the game server for the ticket's player, who may have disconnected since.
  void RunAsPlayer(const std::function<void(Session&)>& job) const {
    std::string refusal;
    // The job writes to this function's locals, so Do must not return while it can still run. A
    // refusal crosses between the threads as text and is thrown again below; false from Do is
    // reported as crowding.
    const bool isKept = service.game.Do([&] {
      try {
        const int holder = Uploads::TicketHolder(service.game, ticket);
        // Holder 0 means that nobody has this ticket. The form must also name the same player.
        if (request.method != "POST" || !holder || holder != Number("usersn"))
          throw Uploads::Refused("server_media_stranger");
        if (Session* player = service.game.FindPlayer(holder)) return job(*player);
        // The jobs need a Session, so an absent player gets a temporary one with just the number
        // filled in.
        const auto away = std::make_shared<Session>(service.game, nullptr);
        away->usersn = holder;
        job(*away);
      } catch (const Uploads::Refused& why) {
        refusal = why.what();
      }
    });
    if (!isKept) refusal = "server_media_crowded";
    if (!refusal.empty()) throw Uploads::Refused(refusal);
  }

  const Service& service;

 private:
  const HttpServer::Request& request;
  const std::string ticket;
};

// Asks the game thread twice: first whether the upload is allowed, before the costly work on its
// content, then to add it. RunAsPlayer checks the ticket again the second time, as it may have
// changed in between.
void Upload(const Form& form, Json& reply) {
  Kept::Upload upload;
  upload.type = form.Number("type");
  upload.name = form.Field("name");
  upload.goals = form.Number("goals");
  upload.gamemode = form.Number("gamemode");
  upload.bytes = static_cast<int>(form.File().size());
  form.RunAsPlayer([&](Session& player) { Uploads::CheckUpload(player, form.Address(), upload); });
  Uploads::CheckContent(upload, form.File());
  upload.md5 = Md5(form.File());
  TemporaryFile file(form.service.folder, form.File());
  form.RunAsPlayer([&](Session& player) {
    const int id = Uploads::Add(player, upload, file);
    reply.Set("url", Uploads::PublicUrl(player.server, id));
    if (Uploads::IsExternalShare(upload)) reply.Set("media_url", Uploads::PublicUrl(player.server, id));
    reply.Set("mediaid", std::to_string(id));
  });
  // Comes last, so that a refusal while adding leaves the file a temporary one.
  file.Keep();
}

void Delete(const Form& form, Json&) {
  form.RunAsPlayer([&](Session& player) {
    const int id = form.Number("mediaid");
    const auto& upload = player.server.store.Get<Kept::Upload>(id);
    // The id alone is not enough: checksum and type must match the stored upload, too.
    if (!SameText(upload.md5, form.Text("md5")) || upload.type != form.Number("type"))
      throw Uploads::Refused("server_media_unknown");
    Uploads::Delete(player, id);
  });
}

// Both lambdas capture by value and so copy the Service, which is a local variable of ServeMedia.
void ServeForm(HttpServer& web, const Service& service, const char* path, void (*run)(const Form&, Json&)) {
  const auto admits = [=](const HttpServer::Request& request) {
    return Uploads::IsKnownTicket(service.game, TicketOf(request));
  };
  const auto answer = [=](const HttpServer::Request& request) {
    Json reply = Json::Object({{"errorno", true}, {"info", ""}});
    try {
      run(Form(service, request), reply);
    } catch (const Uploads::Refused& why) {
      const std::string text = service.words->Text(why.what());
      // Replaces the whole reply, so nothing that `run` had already set is sent along with a
      // refusal. In this protocol, `errorno` is true on success.
      reply = Json::Object({{"errorno", false}, {"info", text}});
    }
    return HttpServer::Answer{MediaForm::Scrambled(reply.Write(), service.key), "application/octet-stream"};
  };
  web.Answers(Format("/{0}", path), answer, admits);
}

}  // namespace

void ServeMedia(HttpServer& web, GameServer& game, const std::string& folder, const std::string& key) {
  // Must precede the registration of the upload form, or it could delete the file of an upload in
  // progress.
  TemporaryFile::DeleteAll(folder);
  Service service{game, folder, key, nullptr};
  // Must run before ServeForm copies the Service, or the handlers would keep a null `words`.
  game.Do([&] {
    game.notes.Of<UploadSettings>() = {web.Port(), folder};
    service.words = std::make_shared<const Catalogue>(game.catalogue);
  });
  web.ServeFolder(Format("/{0}", Uploads::kFilesPath), folder);
  web.ServeFolder(Format("/{0}", Uploads::kShippedPath),
                  Format("{0}/{1}", game.options.content, Uploads::kShippedFolder));
  ServeForm(web, service, Uploads::kUploadPath, Upload);
  ServeForm(web, service, Uploads::kDeletePath, Delete);
}
