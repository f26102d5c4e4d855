#include "server/media/uploads.hpp"

#include <filesystem>
#include <random>

#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/media.hpp"
#include "engine/device/files.hpp"
#include "server/core/checks.hpp"
#include "server/core/days.hpp"

namespace Server {

using namespace Qm;

namespace {

constexpr std::size_t kLongestName = 64;
constexpr std::size_t kLargestVoice = 512 << 10, kLargestPicture = 4 << 20, kLargestRecording = 16 << 20;
constexpr std::int64_t kRoomOfAPlayer = 128 << 20;
constexpr std::size_t kFilesOfAPlayer = 500, kVoicesOfAPlayer = 100;  // older voice messages make way
constexpr int kUploadsAMinute = 20;

struct Tickets {  // they outlast a line: a client that is back in its room does not ask again
  std::map<int, std::string> ofPlayer;
  std::map<std::string, int> holders;
};

struct Today {  // how many bytes have come from each address
  int day = 0;
  std::map<std::string, std::uintmax_t> from;
};

std::size_t LargestOf(const Kept::Upload& upload) {
  if (Uploads::IsVoice(upload)) return kLargestVoice;
  if (Uploads::IsShare(upload)) return kLargestRecording;
  return upload.type <= static_cast<int>(MEDIA_TYPE::MEDIA_PHOTO) ? kLargestPicture : kLargestRecording;
}

// Nothing in it comes from the player, and nobody can guess it who has not been told.
std::string FileName(GameServer& server, int id) {
  return Format("{0}-{1}", id, server.store.Get<Kept::Upload>(id).md5);
}

std::string FileOf(GameServer& server, int id) {
  return Files::Join(server.notes.Of<MediaPlace>().folder, FileName(server, id));
}

std::string HostFor(Session& player) {
  return player.ServerAddress().empty() ? player.server.options.address : player.ServerAddress();
}

void Check(bool condition, const char* otherwise) {
  if (!condition) throw Uploads::Refused(otherwise);
}

// The same recording once, and only so many of each kind.
void CheckShelf(Session& owner, const Kept::Upload& upload) {
  int others = 0;
  for (int id : owner.My<Kept::Uploads>().ids) {
    const auto& other = owner.server.store.Get<Kept::Upload>(id);
    if (other.type != upload.type || Uploads::IsShare(other)) continue;
    Check(other.md5 != upload.md5, "server_media_again");
    ++others;
  }
  const bool isSong = upload.type == static_cast<int>(MEDIA_TYPE::MEDIA_KTV);
  Check(others < owner.server.catalogue.Value(isSong ? "SHARED_SONGS_MAX" : "SHARED_DANCES_MAX"),
        "server_media_shelf");
}

// The file lies there before anybody hears of it; without it there is no upload.
int Enter(Session& owner, const Kept::Upload& upload, std::optional<std::string_view> bytes = {}) {
  auto& store = owner.server.store;
  const int id = ++store.Get<Kept::UploadCount>().last;
  auto& kept = store.Get<Kept::Upload>(id);
  kept = upload;
  if (bytes) Files::Write(FileOf(owner.server, id), *bytes);
  kept.owner = owner.usersn;
  owner.My<Kept::Uploads>().ids.push_back(id);
  if (!Uploads::IsShare(upload)) Raise(owner, Uploaded{id});
  return id;
}

void TellAddress(Session& player, const CS_PacketGetPhpSvrInfoReq& request,
                 CS_PacketGetPhpSvrInfoRes& answer) {
  constexpr int kTicketDigits = 32;
  answer.mode = request.mode;
  answer.port = player.server.notes.Of<MediaPlace>().port;
  if (!answer.port) return;
  auto& tickets = player.server.notes.Of<Tickets>();
  auto& ticket = tickets.ofPlayer[player.usersn];
  for (std::random_device random; ticket.size() < kTicketDigits;) ticket += "0123456789abcdef"[random() % 16];
  tickets.holders[ticket] = player.usersn;
  answer.ip = HostFor(player);
  answer.phpname =
      (request.mode == MEDIA_MODE::MEDIA_DEL ? Uploads::kDeletePath : Uploads::kUploadPath) + ticket;
}

// Service and game are one program here, and have heard of the upload already.
void NoteChange(Session&, const CS_PacketPhotosMediasUpdateReq&) {}

const Handlers kUploads{Answer(TellAddress), On<CS_PacketPhotosMediasUpdateReq>(NoteChange)};

}  // namespace

bool Uploads::IsVoice(const Kept::Upload& upload) {
  return upload.type == static_cast<int>(MEDIA_TYPE::MEDIA_VIDEO) && upload.name == "record";
}

int Uploads::HolderOf(GameServer& server, const std::string& ticket) {
  const auto& holders = server.notes.Of<Tickets>().holders;
  const auto holder = holders.find(ticket);
  return holder == holders.end() ? 0 : holder->second;
}

bool Uploads::HasRoom(GameServer& server, const std::string& address, std::size_t bytes) {
  const auto& place = server.notes.Of<MediaPlace>();
  auto& today = server.notes.Of<Today>();
  if (TurnToToday(today.day)) today.from.clear();
  std::error_code isNew;  // a folder without a file: then all is free
  const auto free = std::filesystem::space(place.folder, isNew).available;
  auto& sent = today.from[address];
  if (sent + bytes > place.ofAnAddress || free < bytes || free - bytes < place.leftFree) return false;
  sent += bytes;
  return true;
}

int Uploads::Add(Session& owner, Kept::Upload upload, std::string_view bytes) {
  auto& store = owner.server.store;
  Check(upload.type >= 0 && upload.type <= static_cast<int>(MEDIA_TYPE::MEDIA_GUILDMATCH) && !bytes.empty() &&
            IsPlainText(upload.name, kLongestName),
        "server_media_form");
  Check(bytes.size() <= LargestOf(upload), "server_media_large");
  Check(owner.Allows("upload", kUploadsAMinute, 60), "server_media_fast");
  auto& ids = owner.My<Kept::Uploads>().ids;
  std::int64_t taken = std::ssize(bytes);
  std::vector<int> voices;
  std::size_t photos = 0;
  for (int id : ids) {
    const auto& other = store.Get<Kept::Upload>(id);
    taken += other.bytes;
    photos += IsPhoto(other);
    if (IsVoice(other)) voices.push_back(id);
  }
  const bool replaces = Uploads::IsVoice(upload) && voices.size() >= kVoicesOfAPlayer;
  Check(replaces || (taken <= kRoomOfAPlayer && ids.size() < kFilesOfAPlayer), "server_media_full");
  Check(!IsPhoto(upload) || photos < kMostPhotos, "server_media_full");
  if (IsRecording(upload)) CheckShelf(owner, upload);
  Check(HasRoom(owner.server, owner.Address(), bytes.size()), "server_media_crowded");

  upload.date = Now();
  upload.bytes = static_cast<int>(bytes.size());
  const int id = Enter(owner, upload, bytes);
  if (replaces) Delete(owner, voices.front());
  return id;
}

int Uploads::AddShipped(Session& owner, const Kept::Upload& upload) { return Enter(owner, upload); }

void Uploads::Delete(Session& owner, int id) {
  Check(std::erase(owner.My<Kept::Uploads>().ids, id) > 0, "server_media_unknown");
  if (!IsShare(owner.server.store.Get<Kept::Upload>(id))) Raise(owner, UploadDeleted{id});
  Files::Delete(FileOf(owner.server, id));
  owner.server.store.Get<Kept::Upload>(id) = {};
}

std::string Uploads::Address(Session& reader, int id) {
  const auto& shipped = reader.server.store.Get<Kept::Upload>(id).shipped;
  return Format("http://{0}:{1}/{2}{3}", HostFor(reader), reader.server.notes.Of<MediaPlace>().port,
                shipped.empty() ? kFilesPath : kShippedPath,
                shipped.empty() ? FileName(reader.server, id) : shipped);
}

}  // namespace Server
