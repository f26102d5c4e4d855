#pragma once
#include <map>

#include "tools/build/build.hpp"

// Replaces downloadable pictures in the package by transparent ones, which FetchedPictures fills.
class PicturePlaceholders {
 public:
  // `installed`: the lines of content/art/installed.txt; `assets`: the folder of built assets.
  PicturePlaceholders(const std::string& installed, Build::Path assets);
  const std::string* PlaceholderFor(const std::string& path,
                                    const std::string& bytes);  // null to pack it unchanged

 private:
  bool StaysInPackage(const std::string& name) const;

  std::vector<std::string> beginnings;
  Build::Path assets;
  std::map<std::pair<int, int>, std::string> bySize;
};
