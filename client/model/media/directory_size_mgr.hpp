#pragma once
#include "engine/base/value.hpp"

// Keeps the files directly in a folder below a total size: those go first that were used longest ago.
class DirectorySizeMgr : public Object {
 public:
  DirectorySizeMgr() = default;
  DirectorySizeMgr(std::string folder, std::int64_t maxsize) : folder(std::move(folder)), maxsize(maxsize) {}

  void SaveAFile(std::string path);                   // that one is spared
  void FileStateUpdate(std::string path, bool read);  // `read`: deletes nothing
  static void LimitPhotosDir(std::string filename);   // by the scripts; a name or a whole path

  std::string folder;
  std::int64_t maxsize = 0;
};
