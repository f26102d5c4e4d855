#include "engine/base/look.hpp"

#include <wctype.h>

#include "engine/base/text.hpp"

namespace {

// Cyrillic and Greek letters, and below each the Latin one that it looks like, or that its capital looks
// like.
constexpr std::u32string_view kAlike = U"АВЕЅІЈКМНОРСТУХаеѕіјорсухвкмнтԁһԛԝӏΑΒΕΖΗΙΚΜΝΟΡΤΥΧοινϳαβεζηκμρτυχı",
                              kLatin = U"ABESIJKMHOPCTYXaesijopcyxbkmhtdhqwlABEZHIKMNOPTYXoivjabezhkmptyxi";
static_assert(kAlike.size() == kLatin.size());

char32_t Small(char32_t letter) {  // of any alphabet
  static const locale_t anyLetters = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  return anyLetters ? towlower_l(static_cast<wint_t>(letter), anyLetters) : letter;
}

}  // namespace

std::string LookOf(std::string_view name) {
  auto look = Decode(name);
  constexpr char32_t kFirstWide = 0xff01, kLastWide = 0xff5e, kFirstPlain = '!';
  for (char32_t& letter : look)
    if (const auto at = kAlike.find(letter); at != kAlike.npos)
      letter = kLatin[at];
    else if (letter >= kFirstWide && letter <= kLastWide)
      letter -= kFirstWide - kFirstPlain;
    else
      letter = Small(letter);
  // A capital i looks like a small L, so both stand as one sign, which no name in small letters has.
  return Replace(Replace(Lower(Encode(look)), "i", "I"), "l", "I");
}
