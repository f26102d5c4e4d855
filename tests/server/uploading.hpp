#pragma once
#include "server/media/uploads.hpp"

// Adds an upload as if it came over HTTP, within a server job.
inline int AddUpload(Session& owner, Kept::Upload upload, std::string_view bytes) {
  upload.bytes = static_cast<int>(bytes.size());
  Server::Uploads::CheckUpload(owner, owner.Address(), upload);
  Server::TemporaryFile file(owner.server.notes.Of<Server::UploadSettings>().folder, bytes);
  const int id = Server::Uploads::Add(owner, upload, file);
  file.Keep();
  return id;
}
