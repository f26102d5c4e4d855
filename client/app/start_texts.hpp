#pragma once
#include <string>

// A text of content/scripts/texts/start_*.lua, available even without scripts or a package.
std::string StartText(const std::string& name);
