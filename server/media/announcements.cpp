// Friends read in their news who has shared a picture or a recording.
#include "server/media/uploads.hpp"
#include "server/player/news.hpp"
#include "server/player/relations.hpp"

namespace Server {

using namespace Qm;

namespace {

void TellFriends(Session& owner, const Uploaded& shared) {
  const auto& upload = owner.server.store.Get<Kept::Upload>(shared.id);
  const bool isPhoto = Uploads::IsPhoto(upload);
  if (!isPhoto && !Uploads::IsRecording(upload)) return;
  for (int usersn : Relations::Followed(owner.server, owner.usersn))
    if (Relations::Follows(owner.server, usersn, owner.usersn))
      News::Write(owner.server, usersn,
                  isPhoto ? MessageType::MessageType_Friend_photo : MessageType::MessageType_Friend_video,
                  owner.usersn);
}

const Handlers kAnnouncements{When(TellFriends)};

}  // namespace

}  // namespace Server
