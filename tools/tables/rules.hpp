#pragma once
// The rules for a table's columns are declared with them in client/config/rows, by the options of
// client/config/columns.proto. Errors name the file and, for a single value, its line and column.
#include "tools/build/build.hpp"

namespace Rules {

std::vector<Build::Path> Sources(const Build& build);  // the files with the rules
void Check(const Build& build);                        // all tables; the scripts must be running

}  // namespace Rules
