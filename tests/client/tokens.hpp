#pragma once
#include <string>
#include <string_view>
#include <vector>

// The words and signs of a C++ source, without comments, texts and preprocessor lines. They point into it.
std::vector<std::string_view> Tokens(std::string_view source);
bool IsWord(std::string_view token);

// The classes that a source shares with all others, with their namespaces. Those of a nameless one are its
// own.
std::vector<std::string> GlobalClasses(std::string_view source);
