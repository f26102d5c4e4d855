#pragma once
#include <string>

// Some keyboards write "é" as a plain letter and an accent behind it. Both become the one sign that fonts
// draw, names may hold and searches find.
std::string Composed(const std::string& text);
