// Sends friends news of a shared picture or recording, and withdraws it with the upload or the friendship.
#include "server/media/uploads.hpp"
#include "server/player/news.hpp"
#include "server/player/relations.hpp"

namespace Server {

using namespace Qm;

namespace {

using enum MessageType;

// Friends are players who follow each other: it walks those whom the owner follows and keeps those
// who follow back.
void ForEachFriend(Session& owner, const std::function<void(int usersn)>& run) {
  for (int usersn : Relations::Followed(owner.server, owner.usersn))
    if (Relations::Follows(owner.server, usersn, owner.usersn)) run(usersn);
}

void TellFriends(Session& owner, const Uploaded& shared) {
  const auto& upload = owner.server.store.Get<Kept::Upload>(shared.id);
  const bool isPhoto = Uploads::IsPhoto(upload);
  // Uploads of other kinds make no news.
  if (!isPhoto && !Uploads::IsRecording(upload)) return;
  ForEachFriend(owner, [&](int usersn) {
    News::WriteAbout(owner.server, usersn, isPhoto ? MessageType_Friend_photo : MessageType_Friend_video,
                     owner.usersn, shared.id);
  });
}

// Both withdrawals below test this, so a friend's other news about the same player or number
// stays.
bool IsMediaNews(const Kept::Occasion& news) {
  return news.type == MessageType_Friend_photo || news.type == MessageType_Friend_video;
}

// Reaches those who are friends now. Former friends need nothing, as WithdrawMutualNews cleared
// their news at the parting.
void WithdrawNews(Session& owner, const UploadDeleted& deleted) {
  ForEachFriend(owner, [&](int usersn) {
    News::Withdraw(owner.server, usersn,
                   [&](auto& news) { return IsMediaNews(news) && news.about == deleted.id; });
  });
}

// Cleans both sides: for players 7 and 9, first the news that 7 has from 9, then the news that 9
// has from 7.
void WithdrawMutualNews(GameServer& server, int one, int other) {
  for (auto [usersn, from] : {std::pair(one, other), {other, one}})
    News::Withdraw(server, usersn, [&](auto& news) { return IsMediaNews(news) && news.from == from; });
}

const Handlers kAnnouncements{When(TellFriends), When(WithdrawNews)};
const RelationListener kPartings{{.parted = WithdrawMutualNews}};

}  // namespace

}  // namespace Server
