#pragma once
// Files that players have uploaded: voice messages, photos, recordings. They arrive over HTTP
// (server/http/media_service.hpp); features that list them listen to these events.
#include "client/protocol/enums.hpp"
#include "server/core/game_server.hpp"
#include "server/media/uploads_kept.hpp"

namespace Server {

struct Uploaded {  // raised for the owner
  int id;          // a Kept::Upload
};
struct UploadDeleted {  // raised for the owner; the record still exists
  int id;
};

// The temporary file of an upload. Written on the HTTP thread, so that the game does not wait.
class TemporaryFile {
 public:
  TemporaryFile(const std::string& folder, std::string_view bytes);
  ~TemporaryFile();  // deletes it, unless kept
  TemporaryFile(const TemporaryFile&) = delete;
  static void DeleteAll(const std::string& folder);  // deletes files left by a killed server
  void MoveTo(const std::string& place);
  void Drop();
  void Keep() { path.clear(); }

 private:
  std::string path;
};

struct Tickets {  // server state; valid even offline, to report a bad connection
  std::map<int, std::string> ofPlayer;
  std::map<std::string, int> holders;
};

struct UploadSettings {  // server state: where uploads go; port 0: no service
  int port = 0;
  std::string folder;
  // Limits per address, since guest accounts are free, and in total, since nobody could sign in or buy with a
  // full disk.
  std::uintmax_t ofAnAddress = std::uintmax_t{2} << 30;  // bytes a day
  std::uintmax_t leftFree = 512 << 20;
};

namespace Uploads {

constexpr const char *kUploadPath = "media/upload/", *kDeletePath = "media/delete/",
                     *kFilesPath = "media/files/", *kShippedPath = "media/shipped/";
constexpr const char* kShippedFolder = "recordings";  // in the server's content

struct Refused : std::runtime_error {  // `what` is the key of the text shown
  using runtime_error::runtime_error;
};

// The forms do not prove who sends them, so each player gets URLs that end in a secret ticket.
int TicketHolder(GameServer& server, const std::string& ticket);    // even if offline; 0: unknown
bool IsKnownTicket(GameServer& server, const std::string& ticket);  // call it from other threads only
bool ReserveSpace(GameServer& server, const std::string& address, std::size_t bytes);  // false beyond a limit

// True for files shared outside the game: `type` is no MEDIA_TYPE, and no event is raised.
inline bool IsExternalShare(const Kept::Upload& upload) { return upload.name == "share"; }

bool IsVoice(const Kept::Upload& upload);  // a voice message, in a chat or a wish
inline bool IsPhoto(const Kept::Upload& upload) {
  return upload.type == static_cast<int>(Qm::MEDIA_TYPE::MEDIA_PHOTO) && !IsExternalShare(upload);
}
inline bool IsRecording(const Kept::Upload& upload) {
  return upload.type == static_cast<int>(Qm::MEDIA_TYPE::MEDIA_KTV) ||
         upload.type == static_cast<int>(Qm::MEDIA_TYPE::MEDIA_DANCE);
}

// These three throw Refused. Call CheckUpload before writing the file, and Add after that.
void CheckUpload(Session& owner, const std::string& address, const Kept::Upload& upload);
int Add(Session& owner, Kept::Upload upload, TemporaryFile& file);
void Delete(Session& owner, int id);
int AddBundled(Session& owner, const Kept::Upload& upload);  // for a file in the server's content
std::string UrlFor(Session& reader, int id);
std::string PublicUrl(GameServer& server, int id);  // uses options.address

}  // namespace Uploads
}  // namespace Server
