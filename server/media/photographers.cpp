// The photos in the inhabitants' albums (content/photos), and what others say about them.
#include "engine/data/checksum.hpp"
#include "engine/device/files.hpp"
#include "server/media/opinions.hpp"
#include "server/player/players.hpp"
#include "server/town/inhabitants.hpp"

namespace Server {

using namespace Qm;

namespace {

struct Photo {
  const char *who, *file;
  std::vector<std::pair<const char*, const char*>> remarks;  // who says what
};
const Photo kPhotos[] = {
    {"Kofi", "square.jpg", {{"Zola", "server_photo_wings"}, {"Dario", "server_photo_there"}}},
    {"Mika", "friends.jpg", {{"Sol", "server_photo_friends"}}},
    {"Ravi", "karaoke.jpg", {{"Noor", "server_photo_singer"}, {"Mika", "server_photo_there"}}},
    {"Lin", "fountain.jpg", {{"Ines", "server_photo_fountain"}}},
    // The anchor's are shown on his stage.
    {"Cem", "harbour.jpg", {{"Mika", "server_photo_there"}}},
    {"Cem", "terrace.jpg", {}},
    {"Cem", "studio.jpg", {{"Ravi", "server_photo_singer"}}},
};

void Say(Session& me, int photo, EVALUATE_TYPE type, const std::string& words = "") {
  me.Ask<CS_PacketEvaluateMediaReq>(0, [&](auto& request) {
    request.type = type;
    request.media_type = MEDIA_TYPE::MEDIA_PHOTO;
    request.mediaid = static_cast<std::uint64_t>(photo);
    request.content = words;
  });
}

void Hang(GameServer& server) {
  for (auto& photo : kPhotos) {
    Session& owner = Inhabitants::Named(server, photo.who);
    auto isThis = [&](int id) { return server.store.Get<Kept::Upload>(id).shipped == photo.file; };
    if (std::ranges::any_of(owner.My<Kept::Uploads>().ids, isThis)) continue;
    Kept::Upload upload;
    upload.type = static_cast<int>(MEDIA_TYPE::MEDIA_PHOTO);
    upload.name = "photo";
    upload.shipped = photo.file;
    const std::string path =
        Format("{0}/{1}/{2}", server.options.content, Uploads::kShippedFolder, photo.file);
    upload.md5 = Md5(Files::Read(path).value());
    upload.date = Now();
    const int id = Uploads::AddShipped(owner, upload);
    for (auto& [who, text] : photo.remarks) {
      Session& friendly = Inhabitants::Named(server, who);
      Say(friendly, id, EVALUATE_TYPE::EVALUATE_PRAISE);
      Say(friendly, id, EVALUATE_TYPE::EVALUATE_COMMENT, server.catalogue.Text(text));
    }
  }
}

const Handlers kPhotographers{Starts(Hang)};

}  // namespace

}  // namespace Server
