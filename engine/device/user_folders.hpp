#pragma once
#include <string>

// The user's folders on a desktop, which have localised names.
class UserFolders {
 public:
  // Empty if there is none, or if it is the whole home folder, as scripts may read it and add to it.
  static std::string Pictures();
};
