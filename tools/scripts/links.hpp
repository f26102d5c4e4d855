#pragma once
// What authors name must be there before anything is released: things, pictures, texts and templates. Each
// throws an error that begins with the place of the name. The scripts run meanwhile.
#include <set>

#include "tools/build/build.hpp"

namespace Links {

void OfTables(const Build& build, const std::set<int>& things);
void OfThings(const Build& build, const std::set<int>& things);
void OfGlobals(const Build& build);
void OfWindows(const Build& build);  // and of all that shows texts

}  // namespace Links
