#pragma once
#include <string>

// The folders that a desktop gives its user. Their names follow the desktop's language.
class UserFolders {
 public:
  // Empty for a user without one, and where it is the whole home folder: scripts may read and write it.
  static std::string Pictures();
};
