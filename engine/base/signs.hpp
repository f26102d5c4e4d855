#pragma once
#include <string>
#include <string_view>

// One sign to the eye may be several characters: a family, a hand with its skin, a flag, a letter and its
// marks.
std::size_t GraphemeEnd(std::u32string_view text, std::size_t begin);
bool IsPicture(char32_t character);      // those that may be joined
bool IsTag(char32_t character);          // behind a black flag they name a land: England
bool CanBeName(std::string_view text);   // all of its signs are drawn wherever the game shows a name
bool CanBeTitle(std::string_view text);  // a room's: it may have ornaments
bool CanBeRead(std::string_view text);   // what players write: brackets and marks on letters, too

// By UTF-16 units, as texts are counted.
std::string CutWhole(std::string_view text, std::size_t most);  // its beginning, without a half sign
int AfterGrapheme(std::string_view text, int place);            // the place itself, when it is within none
