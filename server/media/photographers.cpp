// The photos in the inhabitants' albums (content/photos), with comments by others.
#include "engine/data/checksum.hpp"
#include "engine/device/files.hpp"
#include "server/media/opinions.hpp"
#include "server/player/players.hpp"
#include "server/town/inhabitants.hpp"

namespace Server {

using namespace Qm;

namespace {

// A restart recognises a photo by `file`, so renaming one there adds it to the album a second
// time.
struct Photo {
  const char *who, *file;
  std::vector<std::pair<const char*, const char*>> remarks;  // author, text
};
const Photo kPhotos[] = {
    {"Kofimbo", "square.jpg", {{"Zolimba", "server_photo_wings"}, {"Darimo", "server_photo_there"}}},
    {"Mikuli", "friends.jpg", {{"Solmi", "server_photo_friends"}}},
    {"Ravolo", "karaoke.jpg", {{"Noorli", "server_photo_singer"}, {"Mikuli", "server_photo_there"}}},
    {"Linlu", "fountain.jpg", {{"Inolli", "server_photo_fountain"}}},
    // The karaoke anchor's photos, which the stage displays.
    {"Cembalo", "harbour.jpg", {{"Mikuli", "server_photo_there"}}},
    {"Cembalo", "terrace.jpg", {}},
    {"Cembalo", "studio.jpg", {{"Ravolo", "server_photo_singer"}}},
};

// Asks in the name of `me` instead of writing records here, so `photo` must already be stored as
// an upload.
void SendOpinion(Session& me, int photo, EVALUATE_TYPE type, const std::string& words = "") {
  me.Ask<CS_PacketEvaluateMediaReq>(0, [&](auto& request) {
    request.type = type;
    request.media_type = MEDIA_TYPE::MEDIA_PHOTO;
    request.mediaid = static_cast<std::uint64_t>(photo);
    request.content = words;
  });
}

// Runs at each server start and skips a photo whose file name is already among its owner's
// uploads. Praise and comments are therefore sent just once, when the photo is added; a remark
// that joins the table later does not reach a photo that is already there.
void AddAlbumPhotos(GameServer& server) {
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
    // If the read yields no contents, value() throws here, before AddBundled has made a record.
    upload.md5 = Md5(Files::Read(path).value());
    upload.date = Now();
    // The upload comes first, since the opinions below refer to it by this id.
    const int id = Uploads::AddBundled(owner, upload);
    for (auto& [who, text] : photo.remarks) {
      Session& friendly = Inhabitants::Named(server, who);
      SendOpinion(friendly, id, EVALUATE_TYPE::EVALUATE_PRAISE);
      SendOpinion(friendly, id, EVALUATE_TYPE::EVALUATE_COMMENT, server.catalogue.Text(text));
    }
  }
}

const Handlers kPhotographers{OnServerStart(AddAlbumPhotos)};

}  // namespace

}  // namespace Server
