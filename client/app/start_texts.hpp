#pragma once
#include <string>

// Returns a text of content/scripts/texts/start_*.lua, even without scripts or a package.
std::string StartText(const std::string& name);
