#pragma once
// Checks before a release that all items, pictures, texts and templates named by authors exist. Most errors
// begin with file and line. The scripts must be running.
#include <set>

#include "tools/build/build.hpp"

namespace Links {

void CheckTables(const Build& build, const std::set<int>& things);
void CheckItems(const Build& build, const std::set<int>& things);
void CheckGlobals(const Build& build);
void CheckWindows(const Build& build);  // also checks names in scripts

}  // namespace Links
