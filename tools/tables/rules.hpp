#pragma once
// The rules for a table's columns are declared with them in client/config/rows, by the options of
// client/config/columns.proto. An error names the file, the line and the column.
#include "tools/build/build.hpp"

namespace Rules {

std::vector<Build::Path> Sources(const Build& build);  // the files with the rules
void Check(const Build& build);                        // all tables; the scripts must be running

}  // namespace Rules
