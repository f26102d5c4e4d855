#include "client/model/media/directory_size_mgr.hpp"

#include "engine/device/files.hpp"

RECORD(DirectorySizeMgr);
CONSTRUCTOR(DirectorySizeMgr, std::string, std::int64_t);
FIELDS(DirectorySizeMgr, folder, maxsize);

void DirectorySizeMgr::SaveAFile(std::string path) {
  SCRIPTED(DirectorySizeMgr, SaveAFile, path);
  FileStateUpdate(path, false);
}

void DirectorySizeMgr::FileStateUpdate(std::string path, bool read) {
  SCRIPTED(DirectorySizeMgr, FileStateUpdate, path, read);
  std::int64_t total = 0;
  std::multimap<std::int64_t, std::string> byLastUse;
  for (auto& name : Files::List(folder)) {
    const auto file = Files::NormalizePath(Files::Join(folder, name));
    total += Files::Length(file);
    if (!read && file != Files::NormalizePath(path)) byLastUse.emplace(Files::LastUse(file), file);
  }
  for (auto& [used, file] : byLastUse) {
    if (total <= maxsize) return;
    total -= Files::Length(file);
    if (!Files::Delete(file))
      return LogError(Format("No room is made for {0}: {1} cannot be deleted", path, file));
  }
}

void DirectorySizeMgr::LimitPhotosDir(std::string filename) {
  SCRIPTED_STATIC(DirectorySizeMgr, LimitPhotosDir, filename);
}
