#include "engine/base/look.hpp"

#include <wctype.h>

#include <algorithm>

#include "engine/base/text.hpp"

namespace {

// Small Cyrillic and Greek letters, and below each the Latin one that it looks like, or that its capital
// looks like. Only the Greek Ν looks like another letter than its small one.
constexpr std::u32string_view kAlike = U"аеѕіјорсухвкмнтԁһԛԝӏοινϳαβεζηκμρτυχΝ",
                              kLatin = U"aesijopcyxbkmhtdhqwloivjabezhkmptyxn";
static_assert(kAlike.size() == kLatin.size());

char32_t Small(char32_t letter) {  // of any alphabet
  static const locale_t anyLetters = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  if (letter == U'ς') return U'σ';  // at the end of a word
  if (letter == U'ı') return U'i';  // both have a capital I
  return anyLetters ? towlower_l(static_cast<wint_t>(letter), anyLetters) : letter;
}

}  // namespace

std::string SmallLetters(std::string_view text) {
  auto letters = Decode(text);
  std::ranges::transform(letters, letters.begin(), Small);
  return Encode(letters);
}

std::string LookOf(std::string_view name) {
  auto look = Decode(name);
  constexpr char32_t kFirstWide = 0xff01, kLastWide = 0xff5e, kFirstPlain = '!';
  for (char32_t& letter : look) {
    if (letter != U'Ν') letter = Small(letter);
    if (const auto at = kAlike.find(letter); at != kAlike.npos)
      letter = kLatin[at];
    else if (letter >= kFirstWide && letter <= kLastWide)
      letter -= kFirstWide - kFirstPlain;
  }
  // A capital i looks like a small L, so both stand as one sign, which no name in small letters has.
  return Replace(Replace(Lower(Encode(look)), "i", "I"), "l", "I");
}
