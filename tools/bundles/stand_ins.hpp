#pragma once
#include <map>

#include "tools/build/build.hpp"

// Picks the pictures to leave out of the package, and clear placeholders (FetchedPictures fills them).
class PicturePlaceholders {
 public:
  // `installed`: the lines of content/art/installed.txt; `assets`: the folder of built assets.
  PicturePlaceholders(const std::string& installed, Build::Path assets);
  const std::string* PlaceholderFor(const std::string& path,
                                    const std::string& bytes);  // null if the picture stays

 private:
  bool StaysInPackage(const std::string& name) const;

  std::vector<std::string> beginnings;
  Build::Path assets;
  std::map<std::pair<int, int>, std::string> bySize;
};
