#include "server/core/checks.hpp"

#include <cmath>

#include "engine/base/text.hpp"

namespace Server {

namespace {

struct Range {
  char32_t first, last;
};

// Controls, fillers, marks of direction and other signs without a shape; U+FFFD stands for damaged bytes.
constexpr Range kUnseen[] = {{0, 0x1f},        {0x7f, 0x9f},     {0xad, 0xad},     {0x34f, 0x34f},
                             {0x61c, 0x61c},   {0x115f, 0x1160}, {0x17b4, 0x17b5}, {0x180b, 0x180f},
                             {0x200b, 0x200f}, {0x2028, 0x202e}, {0x2060, 0x206f}, {0x3164, 0x3164},
                             {0xfeff, 0xfeff}, {0xffa0, 0xffa0}, {0xfff0, 0xffff}, {0xe0000, 0xe0fff}};
// Brackets of markup, other blanks than the plain one, and pictures.
constexpr Range kNotInNames[] = {{'[', '['},       {']', ']'},         {'{', '{'},       {'}', '}'},
                                 {0xa0, 0xa0},     {0x1680, 0x1680},   {0x2000, 0x200a}, {0x202f, 0x202f},
                                 {0x205f, 0x205f}, {0x2600, 0x28ff},   {0x3000, 0x3000}, {0xe000, 0xf8ff},
                                 {0xfe00, 0xfe0f}, {0x10000, 0x10ffff}};

bool HasAny(std::string_view text, std::span<const Range> ranges) {
  return std::ranges::any_of(Decode(text), [&](char32_t character) {
    return std::ranges::any_of(
        ranges, [&](Range range) { return character >= range.first && character <= range.last; });
  });
}

// Cyrillic and Greek letters, and below each the Latin one that it looks like.
constexpr std::u32string_view kAlike = U"АВЕЅІЈКМНОРСТУХаеѕіјорсухԁһԛԝӏΑΒΕΖΗΙΚΜΝΟΡΤΥΧοινϳ",
                              kLatin = U"ABESIJKMHOPCTYXaesijopcyxdhqwlABEZHIKMNOPTYXoivj";
static_assert(kAlike.size() == kLatin.size());

// Names that the game signs with. Those of offices may not even be a word of a longer one.
constexpr std::string_view kOffices[] = {"admin", "administrator", "gamemaster", "gm", "moderator"},
                           kSignatures[] = {"festival", "helpdesk", "news",    "official",
                                            "server",   "staff",    "support", "system"};

bool IsReserved(std::string_view name) {
  const auto isOneOf = [](std::span<const std::string_view> reserved, std::string_view look) {
    return std::ranges::any_of(reserved, [&](auto word) { return LookOf(word) == look; });
  };
  std::string words = LookOf(name);
  for (char& letter : words)
    if (static_cast<unsigned char>(letter) < 0x80 && !std::isalpha(letter)) letter = ' ';
  const std::string letters = Replace(words, " ", "");
  return isOneOf(kOffices, letters) || isOneOf(kSignatures, letters) ||
         std::ranges::any_of(Split(words, ' '), [&](auto word) { return isOneOf(kOffices, word); });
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
  // A capital i looks like a small L, so both stand as one sign, which no name in small letters has.
  return Replace(Replace(Lower(Encode(look)), "i", "I"), "l", "I");
}

bool IsPlainText(std::string_view text, std::size_t longest) {
  return Units(text) <= longest && !HasAny(text, kUnseen);
}

bool IsCallable(std::string_view name, std::size_t longest) {
  return !name.empty() && name == Trim(name) && IsPlainText(name, longest) && !HasAny(name, kNotInNames) &&
         !IsReserved(name);
}

bool IsWithin(float farthest, std::initializer_list<float> place) {
  return std::ranges::all_of(place, [=](float number) { return std::abs(number) < farthest; });
}

}  // namespace Server
