#pragma once
#include <string>

// The user's folders on a desktop, which have localised names.
class UserFolders {
 public:
  // Empty if unknown, or if it contains the whole home folder, since scripts may read and add files there.
  static std::string Pictures();
};
