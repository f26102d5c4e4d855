#include "client/ui/found.hpp"

#include "engine/base/missing.hpp"

std::string& LatestMiss() {
  static std::string text;
  return text;
}

void Miss(const std::string& kind, const std::string& path, const std::string& owner) {
  LatestMiss() = owner + " has no " + kind + " " + path;
  Missing::Report(kind, path + " in " + owner);
}
