#pragma once
// Checks before a release that items, pictures, texts and templates exist which authors name. Each throws an
// error that begins with the place of the name. Needs running scripts.
#include <set>

#include "tools/build/build.hpp"

namespace Links {

void OfTables(const Build& build, const std::set<int>& things);
void OfThings(const Build& build, const std::set<int>& things);
void OfGlobals(const Build& build);
void OfWindows(const Build& build);  // and of names in scripts

}  // namespace Links
