#pragma once
// What the columns of tables may hold stands where they are declared, in client/config/rows, in the words of
// client/config/columns.proto. Whoever edits a table that breaks it is told the file, the line and the
// column.
#include "tools/build/build.hpp"

namespace Rules {

std::vector<Build::Path> Sources(const Build& build);  // where they stand
void Check(const Build& build);                        // every table. The scripts run meanwhile

}  // namespace Rules
