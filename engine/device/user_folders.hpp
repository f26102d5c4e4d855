#pragma once
#include <string>

// The folders that a desktop gives its user. Their names follow the desktop's language.
class UserFolders {
 public:
  // Empty for a user without one, and where it is the whole home folder: scripts may read it and add to it.
  static std::string Pictures();
};
