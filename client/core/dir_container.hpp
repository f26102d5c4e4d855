#pragma once
#include "client/core/singleton.hpp"

// Paths of the game's own folders, which are created on first use. No slash at the end.
class DirContainer : public Singleton<DirContainer> {
 public:
  void init();  // creates all folders
  std::string cache();
  std::string photo();
  std::string museum();
  std::string chat();
  std::string cfg();
  void clear();  // deletes the previous run's files from the cache, but no folders

 private:
  static std::string CreateFolder(const char* name);
};
