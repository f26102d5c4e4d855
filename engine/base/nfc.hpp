#pragma once
#include <string>

// Joins letters with the accents after them (Unicode NFC): some keyboards write "é" as two characters, but
// fonts, names and searches need one.
std::string ToNfc(const std::string& text);
