#pragma once
#include "engine/base/value.hpp"

// Limits the total size of a folder's files (no subfolders), deleting the least recently used first.
class DirectorySizeMgr : public Object {
 public:
  DirectorySizeMgr() = default;
  DirectorySizeMgr(std::string folder, std::int64_t maxsize) : folder(std::move(folder)), maxsize(maxsize) {}

  void SaveAFile(std::string path);                   // `path` itself is not deleted
  void FileStateUpdate(std::string path, bool read);  // if `read`, deletes nothing
  static void LimitPhotosDir(std::string filename);   // in scripts; takes a file name or full path

  std::string folder;
  std::int64_t maxsize = 0;
};
