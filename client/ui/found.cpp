/*
 * Records a failed look-up twice: as the text that Found throws when dereferenced, and as a report
 * to Missing.
 */
#include "client/ui/found.hpp"

#include "engine/base/missing.hpp"

std::string& LatestLookupError() {
  static std::string text;
  return text;
}

void Miss(const std::string& kind, const std::string& path, const std::string& owner) {
  LatestLookupError() = owner + " has no " + kind + " " + path;
  Missing::Report(kind, path + " in " + owner);
}
