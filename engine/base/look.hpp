#pragma once
#include <string>
#include <string_view>

// For finding what somebody typed: the letters of every alphabet are small ones.
std::string SmallLetters(std::string_view text);

// The same for names that look alike, whatever their case or alphabet. It is for comparing only.
std::string LookOf(std::string_view name);
