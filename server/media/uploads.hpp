#pragma once
// The files that players have uploaded: voice messages, photos, recordings. They arrive over HTTP
// (server/http/media_service.hpp); features that list them hear of each with When.
#include "client/protocol/enums.hpp"
#include "server/core/game_server.hpp"
#include "server/media/uploads_kept.hpp"

namespace Server {

struct Uploaded {  // raised for its owner
  int id;          // of its Kept::Upload
};
struct UploadDeleted {  // its record is still there
  int id;
};

// The file of an upload. Whoever brings it writes it, since the game does not wait for a disk.
class Arrival {
 public:
  Arrival(const std::string& folder, std::string_view bytes);
  ~Arrival();  // it goes again, unless it is kept
  Arrival(const Arrival&) = delete;
  static void ForgetAll(const std::string& folder);  // that a killed server has left
  void MoveTo(const std::string& place);
  void Drop();
  void Keep() { path.clear(); }

 private:
  std::string path;
};

struct Tickets {  // in the server's notes: they outlast a line, since many write about a broken one
  std::map<int, std::string> ofPlayer;
  std::map<std::string, int> holders;
};

struct MediaPlace {  // in the server's notes; without a port there is no service
  int port = 0;
  std::string folder;
  // Guests cost nothing. So there is a limit for an address, and another for all, since nobody could sign in
  // or buy with a full disk.
  std::uintmax_t ofAnAddress = std::uintmax_t{2} << 30;  // bytes a day
  std::uintmax_t leftFree = 512 << 20;
};

namespace Uploads {

constexpr const char *kUploadPath = "media/upload/", *kDeletePath = "media/delete/",
                     *kFilesPath = "media/files/", *kShippedPath = "media/shipped/";
constexpr const char* kShippedFolder = "recordings";  // below the server's content

struct Refused : std::runtime_error {  // `what` names the text that says why
  using runtime_error::runtime_error;
};

// The forms name their sender but prove nothing. So each player is given addresses that end in a ticket.
int HolderOf(GameServer& server, const std::string& ticket);   // also while he is away; 0: nobody
bool IsTicket(GameServer& server, const std::string& ticket);  // on any other thread than the server's
bool HasRoom(GameServer& server, const std::string& address, std::size_t bytes);  // and counts them

// For outside the game: its `type` is no MEDIA_TYPE, and it raises no event.
inline bool IsShare(const Kept::Upload& upload) { return upload.name == "share"; }

bool IsVoice(const Kept::Upload& upload);  // of the chat
inline bool IsPhoto(const Kept::Upload& upload) {
  return upload.type == static_cast<int>(Qm::MEDIA_TYPE::MEDIA_PHOTO) && !IsShare(upload);
}
inline bool IsRecording(const Kept::Upload& upload) {
  return upload.type == static_cast<int>(Qm::MEDIA_TYPE::MEDIA_KTV) ||
         upload.type == static_cast<int>(Qm::MEDIA_TYPE::MEDIA_DANCE);
}

// All three throw Refused. An upload is admitted before its file is written, and added with it.
void Admit(Session& owner, const std::string& address, const Kept::Upload& upload);
int Add(Session& owner, Kept::Upload upload, Arrival& file);  // its id
void Delete(Session& owner, int id);
int AddShipped(Session& owner, const Kept::Upload& upload);  // whose file came with the server
std::string Address(Session& reader, int id);
std::string AddressForOthers(GameServer& server, int id);  // at the operator's address

}  // namespace Uploads
}  // namespace Server
