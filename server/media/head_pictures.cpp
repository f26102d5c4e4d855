// Players' uploaded head icons.
#include "client/protocol/messages/account.hpp"
#include "server/media/uploads.hpp"
#include "server/player/players.hpp"

namespace Server {

using namespace Qm;

namespace {

// Keeps the previous icon for downloads under way.
void SetHeadIcon(Session& player, const Uploaded& news) {
  // The new icon and the one before it.
  constexpr std::size_t kKept = 2;
  auto isHead = [&](int id) {
    return player.server.store.Get<Kept::Upload>(id).type == static_cast<int>(MEDIA_TYPE::MEDIA_HEADICON);
  };
  // The event comes for other uploads too, such as photos.
  if (!isHead(news.id) || !Players::Exists(player.server, player.usersn)) return;
  auto& base = Players::Base(player.server, player.usersn);
  base.headurl = Uploads::PublicUrl(player.server, news.id);
  base.headmd5 = player.server.store.Get<Kept::Upload>(news.id).md5;
  Raise(player, LooksChanged{});
  // Ids run from the oldest to the newest, so with three icons the front one goes. Removing one
  // for each new icon is enough to hold the number at two.
  std::vector<int> heads;
  std::ranges::copy_if(player.My<Kept::Uploads>().ids, std::back_inserter(heads), isHead);
  if (heads.size() > kKept) Uploads::Delete(player, heads.front());
}

// Clears the icon with its upload.
void ClearHeadIcon(Session& player, const UploadDeleted& news) {
  if (!Players::Exists(player.server, player.usersn)) return;
  auto& base = Players::Base(player.server, player.usersn);
  // Returns what follows the last slash: "a/b.png" gives "b.png". Without a slash, rfind's npos
  // plus one wraps to 0 and the whole text is returned.
  auto fileOf = [](const std::string& url) { return url.substr(url.rfind('/') + 1); };
  // Compares file names only, as the two addresses are made by different functions. When an older
  // icon is deleted the names differ and the current one stays.
  if (fileOf(base.headurl) != fileOf(Uploads::UrlFor(player, news.id))) return;
  base.headurl = base.headmd5 = "";
  Raise(player, LooksChanged{});
}

// Nothing to do: SetHeadIcon handles the upload.
void IgnoreNotice(Session&, const CS_PacketUpdateHeader&) {}

const Handlers kHeadPictures{When(SetHeadIcon), When(ClearHeadIcon), On<CS_PacketUpdateHeader>(IgnoreNotice)};

}  // namespace

}  // namespace Server
