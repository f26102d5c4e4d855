#pragma once
#include <string>
#include <string_view>

std::string ToBase64(std::string_view data);
// Skips whitespace; throws for anything else that is no Base64.
std::string FromBase64(std::string_view text);
