#pragma once
#include <string>
#include <string_view>

std::string ToBase64(std::string_view data);
// Line breaks and blanks between the digits are skipped; anything else that is no Base64 is an error.
std::string FromBase64(std::string_view text);
