/*
 * Takes in the files that players upload, keeps a record of each and builds the addresses under
 * which they are fetched. A player first gets an address with a ticket, and TicketHolder leads
 * from that ticket back to the player. CheckUpload then tests form, size, rate, quota and disk
 * space, and Add tests the quota again and stores the record with its file. Storing and deleting
 * raise events for other code to act on, except for external shares. A refusal is thrown as
 * Uploads::Refused with the key of a text. Bundled files come in through AddBundled, which makes
 * no checks.
 */
#include "server/media/uploads.hpp"

#include <filesystem>

#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/media.hpp"
#include "engine/device/files.hpp"
#include "server/core/checks.hpp"
#include "server/core/days.hpp"
#include "server/core/random_bytes.hpp"
#include "server/core/rate_limits.hpp"

namespace Server {

using namespace Qm;

namespace {

constexpr std::size_t kLongestName = 64;
// In bytes: the shifts give 512 KiB, 4 MiB and 16 MiB.
constexpr std::size_t kLargestVoice = 512 << 10, kLargestPicture = 4 << 20, kLargestRecording = 16 << 20;
constexpr std::int64_t kRoomOfAPlayer = 128 << 20;
constexpr std::size_t kFilesOfAPlayer = 500, kVoicesOfAPlayer = 100;  // the oldest voice is deleted
constexpr int kUploadsAMinute = 20;
// Marks files that are still being received, and DeleteAll finds them by it. Names made by
// FileName do not add it.
constexpr const char* kArriving = ".arriving";

struct UploadedToday {  // bytes uploaded per address
  int day = 0;
  std::map<std::string, std::uintmax_t> from;
};

std::string MakeSecret() {
  constexpr int kDigits = 32;
  std::string secret;
  // Each byte gives one digit, for instance 167 % 16 = 7. As 256 is a multiple of 16, all digits
  // are equally likely.
  for (unsigned char byte : RandomBytes(kDigits)) secret += "0123456789abcdef"[byte % 16];
  return secret;
}

// Voices and external shares are tested first, because the last line goes by type alone. That line
// relies on the order of the enum: every type up to MEDIA_PHOTO gets the limit for pictures.
std::size_t SizeLimitOf(const Kept::Upload& upload) {
  if (Uploads::IsVoice(upload)) return kLargestVoice;
  if (Uploads::IsExternalShare(upload)) return kLargestRecording;
  return upload.type <= static_cast<int>(MEDIA_TYPE::MEDIA_PHOTO) ? kLargestPicture : kLargestRecording;
}

// Returns a name that contains nothing from the player, and cannot be guessed.
std::string FileName(GameServer& server, int id) {
  // Reads the checksum from the stored record, so the record must be filled in before a path is
  // made, and not yet cleared.
  return Format("{0}-{1}", id, server.store.Get<Kept::Upload>(id).md5);
}

std::string FilePath(GameServer& server, int id) {
  return Files::Join(server.notes.Of<UploadSettings>().folder, FileName(server, id));
}

std::string HostFor(Session& player) {
  return player.ServerAddress().empty() ? player.server.options.address : player.ServerAddress();
}

std::string UrlAt(const std::string& host, GameServer& server, int id) {
  const auto& shipped = server.store.Get<Kept::Upload>(id).shipped;
  // Bundled files keep their own name and are served under a different path from uploads.
  return Format("http://{0}:{1}/{2}{3}", host, server.notes.Of<UploadSettings>().port,
                shipped.empty() ? Uploads::kFilesPath : Uploads::kShippedPath,
                shipped.empty() ? FileName(server, id) : shipped);
}

void Check(bool condition, const char* otherwise) {
  if (!condition) throw Uploads::Refused(otherwise);
}

// Refuses duplicate recordings, and too many of a kind.
void CheckSharedRecordings(Session& owner, const Kept::Upload& upload) {
  int others = 0;
  for (int id : owner.My<Kept::Uploads>().ids) {
    const auto& other = owner.server.store.Get<Kept::Upload>(id);
    // Only the same type counts, so songs and dances have separate allowances.
    if (other.type != upload.type || Uploads::IsExternalShare(other)) continue;
    Check(other.md5 != upload.md5, "server_media_again");
    ++others;
  }
  const bool isSong = upload.type == static_cast<int>(MEDIA_TYPE::MEDIA_KTV);
  // The new upload is not among `others`, so with a maximum of 10 it passes beside nine and is
  // refused beside ten.
  Check(others < owner.server.catalogue.Value(isSong ? "SHARED_SONGS_MAX" : "SHARED_DANCES_MAX"),
        "server_media_shelf");
}

// Checks the player's quota. Returns the voice message to delete for this upload, or 0.
int CheckQuota(Session& owner, const Kept::Upload& upload) {
  const auto& ids = owner.My<Kept::Uploads>().ids;
  // Starts with the new upload, so the limit applies to the total after it is stored.
  std::int64_t taken = upload.bytes;
  std::vector<int> voices;
  int photos = 0;
  for (int id : ids) {
    const auto& other = owner.server.store.Get<Kept::Upload>(id);
    taken += other.bytes;
    photos += Uploads::IsPhoto(other);
    if (Uploads::IsVoice(other)) voices.push_back(id);
  }
  // A voice message that pushes out an older one skips the limits on space and number, so a full
  // store does not stop it. New ids are appended, so the first voice found is the oldest.
  const bool replaces = Uploads::IsVoice(upload) && voices.size() >= kVoicesOfAPlayer;
  Check(replaces || (taken <= kRoomOfAPlayer && ids.size() < kFilesOfAPlayer), "server_media_full");
  Check(!Uploads::IsPhoto(upload) || photos < owner.server.catalogue.Value("ALBUM_PHOTOS_MAX"),
        "server_media_full");
  if (Uploads::IsRecording(upload)) CheckSharedRecordings(owner, upload);
  return replaces ? voices.front() : 0;
}

// Finds a photo that is sent again because the reply was lost. Returns 0 for a new one.
int FindSamePhoto(Session& owner, const Kept::Upload& upload) {
  // Only photos are matched like this; a recording sent twice is refused by CheckSharedRecordings
  // instead.
  if (!Uploads::IsPhoto(upload)) return 0;
  for (int id : owner.My<Kept::Uploads>().ids) {
    const auto& other = owner.server.store.Get<Kept::Upload>(id);
    if (Uploads::IsPhoto(other) && other.md5 == upload.md5) return id;
  }
  return 0;
}

// Moves the file first: without it there is no upload.
int StoreUpload(Session& owner, const Kept::Upload& upload, TemporaryFile* file = nullptr) {
  auto& store = owner.server.store;
  // Raised before use: if the count starts at zero the first id is 1, which leaves 0 free to mean
  // none in FindSamePhoto and CheckQuota.
  const int id = ++store.Get<Kept::UploadCount>().last;
  auto& kept = store.Get<Kept::Upload>(id);
  // Must precede FilePath, which takes the checksum from this record, and the line that sets the
  // owner, which it would overwrite.
  kept = upload;
  if (file) file->MoveTo(FilePath(owner.server, id));
  kept.owner = owner.usersn;
  owner.My<Kept::Uploads>().ids.push_back(id);
  // Comes last, as the handlers look the upload up by its id. External shares raise nothing and so
  // do not reach the library.
  if (!Uploads::IsExternalShare(upload)) Raise(owner, Uploaded{id});
  return id;
}

void SendServiceUrl(Session& player, const CS_PacketGetPhpSvrInfoReq& request,
                    CS_PacketGetPhpSvrInfoRes& answer) {
  answer.mode = request.mode;
  answer.port = player.server.notes.Of<UploadSettings>().port;
  // Without a port the answer carries no address, and no ticket is made.
  if (!answer.port) return;
  auto& tickets = player.server.notes.Of<Tickets>();
  auto& ticket = tickets.ofPlayer[player.usersn];
  // A player keeps one ticket while the notes last, so asking again gives the same address.
  // Uploading and deleting share it and differ only in the path.
  if (ticket.empty()) ticket = MakeSecret();
  tickets.holders[ticket] = player.usersn;
  answer.ip = HostFor(player);
  answer.phpname =
      (request.mode == MEDIA_MODE::MEDIA_DEL ? Uploads::kDeletePath : Uploads::kUploadPath) + ticket;
}

// Nothing to do: the upload service runs in this process.
void IgnoreNotice(Session&, const CS_PacketPhotosMediasUpdateReq&) {}

const Handlers kUploads{Answer(SendServiceUrl), On<CS_PacketPhotosMediasUpdateReq>(IgnoreNotice)};

}  // namespace

// The random name keeps uploads that arrive together apart. If writing fails the destructor does
// not run, because the object was never completed, and any partial file waits for DeleteAll.
TemporaryFile::TemporaryFile(const std::string& folder, std::string_view bytes)
    : path(Files::Join(folder, MakeSecret() + kArriving)) {
  try {
    Files::Write(path, bytes);
  } catch (const std::exception& error) {
    LogError(error.what());
    throw Uploads::Refused("server_media_crowded");
  }
}
TemporaryFile::~TemporaryFile() { Drop(); }
void TemporaryFile::Drop() {
  // Empties `path` while deleting, so a second call, such as the destructor's after Add has
  // dropped the file, does nothing.
  if (!path.empty()) Files::Delete(std::exchange(path, {}));
}
// Does not spare files that are being received at the moment, so it must not run while uploads
// arrive.
void TemporaryFile::DeleteAll(const std::string& folder) {
  for (auto& name : Files::List(folder))  // includes unfinished files
    if (name.find(kArriving) != name.npos) Files::Delete(Files::Join(folder, name));
}
void TemporaryFile::MoveTo(const std::string& place) {
  std::filesystem::rename(path, place);
  path = place;
}

// Voice messages have no type of their own: both the type and this exact name are needed.
bool Uploads::IsVoice(const Kept::Upload& upload) {
  return upload.type == static_cast<int>(MEDIA_TYPE::MEDIA_VIDEO) && upload.name == "record";
}

int Uploads::TicketHolder(GameServer& server, const std::string& ticket) {
  const auto& holders = server.notes.Of<Tickets>().holders;
  const auto holder = holders.find(ticket);
  return holder == holders.end() ? 0 : holder->second;
}

bool Uploads::IsKnownTicket(GameServer& server, const std::string& ticket) {
  bool isTicket = false;
  // `isTicket` is captured by reference, so this relies on Do finishing the job before it returns.
  server.Do([&] { isTicket = TicketHolder(server, ticket); });
  return isTicket;
}

bool Uploads::ReserveSpace(GameServer& server, const std::string& address, std::size_t bytes) {
  const auto& place = server.notes.Of<UploadSettings>();
  auto& today = server.notes.Of<UploadedToday>();
  if (SetToToday(today.day)) today.from.clear();
  std::error_code noFolder;  // the folder does not exist yet: no limit
  // On an error `available` is the largest possible number, so the tests below find plenty of
  // room.
  const auto free = std::filesystem::space(place.folder, noFolder).available;
  // The first comparison guards the subtraction, which is unsigned and would wrap round if `bytes`
  // exceeded `free`.
  const bool isFull = free < bytes || free - bytes < place.leftFree;
  if (isFull && server.notes.Of<RateLimits>().Take("news of a full disk", 1, kDay))
    LogWarning(Format("No uploads are taken: {0} has {1} MB left.", place.folder, free >> 20));
  auto& sent = today.from[address];
  if (isFull || sent + bytes > place.ofAnAddress) return false;
  sent += bytes;
  return true;
}

void Uploads::CheckUpload(Session& owner, const std::string& address, const Kept::Upload& upload) {
  Check(upload.type >= 0 && upload.type <= static_cast<int>(MEDIA_TYPE::MEDIA_GUILDMATCH) &&
            upload.bytes > 0 && IsPlainText(upload.name, kLongestName),
        "server_media_form");
  Check(std::cmp_less_equal(upload.bytes, SizeLimitOf(upload)), "server_media_large");
  Check(owner.IsWithinRateLimit("upload", kUploadsAMinute, 60), "server_media_fast");
  CheckQuota(owner, upload);
  // Comes last because it books the bytes against the address's daily amount; an upload refused by
  // an earlier check costs nothing there.
  Check(ReserveSpace(owner.server, address, static_cast<std::size_t>(upload.bytes)), "server_media_crowded");
}

int Uploads::Add(Session& owner, Kept::Upload upload, TemporaryFile& file) {
  // Returns the id of the first copy, so a player who sends a photo again gets the answer that was
  // lost.
  if (const int same = FindSamePhoto(owner, upload)) return file.Drop(), same;
  const int oldest = CheckQuota(owner, upload);  // checked again: more may have arrived meanwhile
  upload.date = Now();
  const int id = StoreUpload(owner, upload, &file);
  // The old voice goes only after the new one is stored, so a failure in StoreUpload does not cost
  // the player both.
  if (oldest) Delete(owner, oldest);
  return id;
}

// Moves no file and keeps the date it is given, unlike Add, which sets the present time.
int Uploads::AddBundled(Session& owner, const Kept::Upload& upload) { return StoreUpload(owner, upload); }

void Uploads::Delete(Session& owner, int id) {
  Check(std::erase(owner.My<Kept::Uploads>().ids, id) > 0, "server_media_unknown");
  // Raised while the record is still complete, so handlers can read it.
  if (!IsExternalShare(owner.server.store.Get<Kept::Upload>(id))) Raise(owner, UploadDeleted{id});
  // The path is worked out now, since the record that supplies the checksum is cleared below.
  owner.server.After(0, [file = FilePath(owner.server, id)] { Files::Delete(file); });  // unless rolled back
  auto& upload = owner.server.store.Get<Kept::Upload>(id);
  upload.type = std::exchange(upload, {}).type;  // the type tells later viewers what is gone
}

std::string Uploads::UrlFor(Session& reader, int id) { return UrlAt(HostFor(reader), reader.server, id); }

std::string Uploads::PublicUrl(GameServer& server, int id) {
  return UrlAt(server.options.address, server, id);
}

}  // namespace Server
