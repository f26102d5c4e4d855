#pragma once
#include <string>
#include <string_view>

// Converts to lower case in every alphabet.
std::string LowerUnicode(std::string_view text);

// For searches: in lower case, and with plain apostrophes, as phones type others.
std::string SearchKey(std::string_view text);

// Equal for names that look alike, in any case or alphabet. Only for comparisons.
std::string LookalikeKey(std::string_view name);
