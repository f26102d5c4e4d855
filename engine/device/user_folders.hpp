#pragma once
#include <string>

// The folders that a desktop gives its user. Their names follow the desktop's language.
class UserFolders {
 public:
  static std::string Pictures();  // empty for a user without a home folder
};
