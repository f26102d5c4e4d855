#pragma once
#include <map>

#include "tools/build/build.hpp"

// Which pictures leave the package, and the clear ones that keep their places (FetchedPictures fills them).
class StandIns {
 public:
  // `installed`: the lines of content/art/installed.txt; `assets`: the folder of all that was built.
  StandIns(const std::string& installed, Build::Path assets);
  const std::string* For(const std::string& path, const std::string& bytes);  // none: it stays

 private:
  bool Stays(const std::string& name) const;

  std::vector<std::string> beginnings;
  Build::Path assets;
  std::map<std::pair<int, int>, std::string> bySize;
};
