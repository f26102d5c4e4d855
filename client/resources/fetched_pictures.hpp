#pragma once
#include <set>
#include <string>

#include "client/core/singleton.hpp"
#include "engine/base/routine.hpp"

// Pictures that the first minutes do not need lie below "Optional"; under their own path the package has a
// clear picture of the same size. Who loads one gets that at once, and it fills when the real one has come.
class FetchedPictures : public Singleton<FetchedPictures> {
 public:
  static std::string OptionalPath(std::string_view path) { return "Optional/" + std::string(path); }
  // The path that is to be read for any asset: that of the real picture if it is here, else its own.
  static std::string Choose(std::string_view path);
  static bool AreOnTheirWay();

 private:
  Routine Fetch();
  std::set<std::string> wanted;
  bool isDownloading = false;
};
