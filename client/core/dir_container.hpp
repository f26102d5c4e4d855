#pragma once
#include "client/core/singleton.hpp"

// The folders of the game's own files, made on first use. Forward slashes, no slash at the end.
class DirContainer : public Singleton<DirContainer> {
 public:
  void init();  // makes them all
  std::string cache();
  std::string photo();
  std::string museum();
  std::string chat();
  std::string cfg();
  void clear();  // the cache holds temporary files, of one run each; folders in it stay

 private:
  static std::string Made(const char* name);
};
