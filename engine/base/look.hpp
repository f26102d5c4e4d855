#pragma once
#include <string>
#include <string_view>

// The same for names that look alike, whatever their case or alphabet. It is for comparing only.
std::string LookOf(std::string_view name);
