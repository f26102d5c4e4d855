#pragma once
#include "client/core/singleton.hpp"

// The folders of the game's own files, created on first use. Forward slashes, none at the end.
class DirContainer : public Singleton<DirContainer> {
 public:
  void init();  // creates all folders
  std::string cache();
  std::string photo();
  std::string museum();
  std::string chat();
  std::string cfg();
  void clear();  // deletes files of the last run from the cache, but no folders

 private:
  static std::string CreateFolder(const char* name);
};
