#pragma once
#include <string>

// A text of content/scripts/texts/start_*.lua, also while there are neither scripts nor a package.
std::string StartText(const std::string& name);
