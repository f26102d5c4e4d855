// Players' photo albums.
#include "server/media/albums.hpp"

#include <ranges>

#include "server/core/damaged_record.hpp"
#include "server/media/opinions.hpp"
#include "server/media/recordings.hpp"
#include "server/player/players.hpp"

namespace Server {

using namespace Qm;

namespace {

// Answers with one page of a player's media. Types above MEDIA_PHOTO are handed on to Recordings;
// lower types and unknown players get an empty page with the request's fields echoed.
void List(Session& player, const CS_PacketGetMediaInfoReq& request, CS_PacketGetMediaInfoRes& answer) {
  answer.type = request.type;
  answer.mode = request.mode;
  answer.pageNo = request.pageNo;
  if (request.type > MEDIA_TYPE::MEDIA_PHOTO) return Recordings::FillPage(player, request, answer);
  if (request.type != MEDIA_TYPE::MEDIA_PHOTO || !Players::Exists(player.server, request.usersn)) return;
  const auto photos = Albums::PhotosOf(player.server, request.usersn);
  // How many photos exceed the limit. With 130 photos and a limit of 100 the first 30 are dropped,
  // which leaves the newest 100, still in order. Below the limit the number is negative, and a
  // view can't drop that, hence the max.
  const auto older = std::ssize(photos) - player.server.catalogue.Value("ALBUM_PHOTOS_MAX");
  for (int id : photos | std::views::drop(std::max<std::ptrdiff_t>(older, 0)))
    SkipIfDamaged(player.server, [&] { answer.info.push_back(Opinions::Entry(player, id)); });
}

// Counts afresh instead of adding or subtracting one, so the same code serves uploads and
// deletions and a wrong count mends itself.
void UpdatePhotoCount(Session& player) {
  if (Players::Exists(player.server, player.usersn))
    Players::Base(player.server, player.usersn).photos =
        static_cast<int>(Albums::PhotosOf(player.server, player.usersn).size());
}
void CountNewPhoto(Session& player, const Uploaded&) { UpdatePhotoCount(player); }
void CountDeletedPhoto(Session& player, const UploadDeleted&) { UpdatePhotoCount(player); }

const Handlers kAlbums{Answer(List), When(CountNewPhoto), When(CountDeletedPhoto)};

}  // namespace

std::vector<int> Albums::PhotosOf(GameServer& server, int usersn) {
  std::vector<int> photos;
  // Each id has its own guard, so a damaged upload is left out and the others still appear.
  for (int id : server.store.Get<Kept::Uploads>(usersn).ids)
    SkipIfDamaged(server, [&] {
      if (Uploads::IsPhoto(server.store.Get<Kept::Upload>(id)) && Opinions::IsShared(server, id))
        photos.push_back(id);
    });
  return photos;
}

}  // namespace Server
