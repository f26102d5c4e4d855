#pragma once
#include <string>
#include <string_view>

// Finds the end of a grapheme, which may be several characters: a family, a flag, a letter with accents.
std::size_t GraphemeEnd(std::u32string_view text, std::size_t begin);
bool IsPicture(char32_t character);      // emoji and symbols
bool IsFlagTag(char32_t character);      // tags after a black flag spell a region, such as England
bool CanBeName(std::string_view text);   // true if it can be drawn wherever names are shown
bool CanBeTitle(std::string_view text);  // room titles: characters of names, and ornaments
bool CanBeShown(std::string_view text);  // players' texts: also brackets and combining marks
// For texts that others have written: a terminal obeys control characters. Keeps line breaks and tabs.
std::string WithoutControlCharacters(std::string_view text);

// Lengths and places are in UTF-16 units.
std::string CutAtGrapheme(std::string_view text, std::size_t most);
int EndOfGraphemeAround(std::string_view text,
                        int place);  // end of the grapheme around `place`, else `place`
