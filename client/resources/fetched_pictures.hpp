#pragma once
#include <set>
#include <string>

#include "client/core/singleton.hpp"
#include "engine/base/routine.hpp"

// Pictures not needed in the first minutes are in "Optional/"; under their own path the package has an empty
// placeholder of the same size. Loading returns the placeholder, filled once the real one arrives.
class FetchedPictures : public Singleton<FetchedPictures> {
 public:
  static std::string OptionalPath(std::string_view path) { return "Optional/" + std::string(path); }
  // Returns the path to load for an asset: the real picture's if present, else `path`.
  static std::string Choose(std::string_view path);
  static bool IsDownloading();

 private:
  Routine Fetch();
  std::set<std::string> wanted;
  bool isDownloading = false;
};
