#pragma once
#include <string>
#include <string_view>
#include <vector>

// Returns a C++ source's tokens, except comments, strings and directives. They point into `source`.
std::vector<std::string_view> Tokens(std::string_view source);
bool IsWord(std::string_view token);

// Returns the qualified names of all classes, except nested ones and those in unnamed namespaces.
std::vector<std::string> TopLevelClasses(std::string_view source);
