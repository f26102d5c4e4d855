/*
 * Tells which characters a text may contain and where its graphemes end. The three checks decode
 * the text and look up each character in tables, from the strictest for names to the widest for
 * longer lines. GraphemeEnd finds the end of one visible sign; the two functions after it step
 * along the text with it, and measure in UTF-16 units.
 */
#include "engine/base/signs.hpp"

#include "engine/base/text.hpp"

namespace {

constexpr char32_t kJoiner = 0x200D;

bool IsFlagLetter(char32_t c) { return c >= 0x1F1E6 && c <= 0x1F1FF; }

bool ExtendsGrapheme(char32_t c) {  // accents, keycaps, variations, skins, tags
  return (c >= 0x300 && c < 0x370) || (c >= 0x20D0 && c < 0x2100) || (c >= 0xFE00 && c < 0xFE10) ||
         (c >= 0x1F3FB && c <= 0x1F3FF) || IsFlagTag(c);
}

using Range = std::pair<char32_t, char32_t>;

// Characters allowed in names. The game's fonts draw them all; markup brackets, special spaces and combining
// marks are not among them.
constexpr Range kInNames[] = {{' ', 'Z'},       {'\\', '\\'},     {'^', 'z'},       {'|', '|'},
                              {'~', '~'},       {0xa1, 0x2ff},    {0x370, 0x3e1},   {0x3f0, 0x482},
                              {0x48a, 0x52f},   {0x1e00, 0x1fff}, {0x2010, 0x2027}, {0x2030, 0x205e},
                              {0x20a0, 0x20bf}, {0x2100, 0x216b}, {0x2190, 0x2193}, {0x2460, 0x25a1},
                              {0x3001, 0x3029}, {0x3030, 0x3096}, {0x309b, 0x312f}, {0x3131, 0x318e},
                              {0x31f0, 0x31ff}, {0x3400, 0x4db5}, {0x4e00, 0x9fef}, {0xac00, 0xd7a3},
                              {0xf900, 0xfa6d}, {0xff01, 0xffee}};
// Triangles, diamonds, circles, stars, hearts and notes: the fonts have these, too.
constexpr Range kOrnaments[] = {{0x25b2, 0x25b3}, {0x25bc, 0x25bd}, {0x25c6, 0x25c7}, {0x25cb, 0x25cb},
                                {0x25ce, 0x25cf}, {0x2605, 0x2606}, {0x2660, 0x266f}};

// Only in longer texts: brackets, special spaces, combining marks, joiners, variation selectors, rarer
// letters, small and enclosed numbers.
constexpr Range kInLines[] = {{'[', ']'},         {'{', '}'},         {0xa0, 0xa0},      {0x300, 0x36f},
                              {0x483, 0x489},     {0x1d00, 0x1df9},   {0x2000, 0x200a},  {0x200c, 0x200d},
                              {0x202f, 0x202f},   {0x2070, 0x2071},   {0x2074, 0x208e},  {0x2090, 0x209c},
                              {0x2170, 0x217b},   {0x2776, 0x2793},   {0x2c60, 0x2c7f},  {0x3000, 0x3000},
                              {0x3099, 0x309a},   {0x3200, 0x321e},   {0x3220, 0x332b},  {0x332d, 0x33ff},
                              {0xa640, 0xa69f},   {0xa720, 0xa7bf},   {0xfb00, 0xfb06},  {0xfe00, 0xfe0f},
                              {0xfe30, 0xfe52},   {0xfe54, 0xfe66},   {0xfe68, 0xfe6b},  {0x1f170, 0x1f1ac},
                              {0x1f200, 0x1f202}, {0x1f210, 0x1f23b}, {0x1f250, 0x1f251}};
// Further arrows, mathematical signs and symbols that the fonts have. Emoticons use them: (≧▽≦)
constexpr std::u32string_view kSigns =
    U"↔↕↖↗↘↙⇄⇅⇆⇋⇌⇐⇒⇔⇦⇧⇨⇩⇵∀∂∃∅∆∇∈∉∊∋∏∑−∓∕√∝∞∟∠∣∥∦∧∨∩∪∫∬∭∮∴∵∶∷∽≃≅≈≌≠≡≢≤≥≦≧≪≫≮≯≲≳≶≷⊂⊃⊄⊅⊆⊇⊊⊋⊕⊖⊗⊘⊙⊠⊥⊿⋚⋛⋯⌒⌘⏎"
    U"▢▣▤▥▦▧▨▩▪▫▱▶▷◀◁◉◊◌◐◑◒◓◢◣◤◥◦◯☀☁☂☃☉☎☏☖☗☜☝☞☟☯♀♁♂♲♳♴♵♶♷♸♹♺♻♼♽⚠⚽⚾✂✓✚✽✿❀❖➡⤴⤵⬅⬆⬇⮕";

// Both ends belong to a range, so a single character is written twice, as in {'|', '|'}.
bool IsIn(std::span<const Range> ranges, char32_t character) {
  return std::ranges::any_of(
      ranges, [=](auto& range) { return character >= range.first && character <= range.second; });
}

// Characters above U+FFFF take a surrogate pair: 'a' and U+1F600 give 1 + 2 = 3.
std::size_t Utf16Length(std::u32string_view characters) {
  std::size_t units = 0;
  for (char32_t c : characters) units += c > 0xFFFF ? 2 : 1;
  return units;
}

}  // namespace

bool IsPicture(char32_t c) {
  // Without this exception, the rarer Chinese characters would pass as pictures, being above
  // 0x1F000. Flag tags lie higher still and do count as pictures.
  const bool isIdeograph = c >= 0x20000 && c < 0xE0000;
  return (c >= 0x1F000 && !isIdeograph) || (c >= 0x2190 && c < 0x2C00);
}

bool IsFlagTag(char32_t c) { return c >= 0xE0020 && c < 0xE0080; }

// Empty text passes, here and in the two checks below.
bool CanBeName(std::string_view text) {
  return std::ranges::all_of(Decode(text), [](char32_t character) { return IsIn(kInNames, character); });
}

bool CanBeTitle(std::string_view text) {
  return std::ranges::all_of(Decode(text), [](char32_t character) {
    return IsIn(kInNames, character) || IsIn(kOrnaments, character);
  });
}

// Line breaks and tabs fail, as no table reaches below the space.
bool CanBeShown(std::string_view text) {
  return std::ranges::all_of(Decode(text), [](char32_t character) {
    return IsIn(kInNames, character) || IsIn(kOrnaments, character) || IsIn(kInLines, character) ||
           kSigns.find(character) != kSigns.npos;
  });
}

std::string WithoutControlCharacters(std::string_view text) {
  std::u32string kept = Decode(text);
  std::erase_if(kept,
                [](char32_t c) { return (c < ' ' && c != '\n' && c != '\t') || (c >= 0x7f && c < 0xa0); });
  return Encode(kept);
}

// `begin` must lie within the text. The result is an index of code points beyond `begin`, so loops
// that step with it come to an end.
std::size_t GraphemeEnd(std::u32string_view text, std::size_t begin) {
  std::size_t end = begin + 1;
  if (text[begin] <= ' ') return end;
  const bool joins = IsPicture(text[begin]) || text[begin] == kJoiner;  // joiners link only pictures
  // Takes at most one more letter, so four in a row make two flags.
  if (end < text.size() && IsFlagLetter(text[begin]) && IsFlagLetter(text[end])) ++end;
  for (; end < text.size(); ++end) {
    // In U+1F469, joiner, U+1F4BB, the joiner is taken and then the picture after it, so all three
    // are one grapheme. After a letter, `joins` is false and the picture starts the next grapheme.
    const bool isJoined = joins && text[end - 1] == kJoiner && IsPicture(text[end]);
    if (!isJoined && text[end] != kJoiner && !ExtendsGrapheme(text[end])) break;
  }
  return end;
}

// `most` counts UTF-16 units. For 'a', 'b', U+1F600 and `most` 3, the sums are 1, 2 and 4, so "ab"
// is returned. If even the first grapheme is too long, the result is empty.
std::string CutAtGrapheme(std::string_view text, std::size_t most) {
  const std::u32string all = Decode(text);
  std::size_t end = 0;
  for (std::size_t units = 0; end < all.size();) {
    const std::size_t next = GraphemeEnd(all, end);
    units += Utf16Length(std::u32string_view(all).substr(end, next - end));
    if (units > most) break;
    end = next;
  }
  return Encode(std::u32string_view(all).substr(0, end));
}

// `place` and the result count UTF-16 units. In 'a', U+1F600, 'b', place 2 gives 3, while place 1
// is already a border and stays 1. A place past the end gives the full length.
int EndOfGraphemeAround(std::string_view text, int place) {
  const std::u32string all = Decode(text);
  int units = 0;
  for (std::size_t at = 0; at < all.size() && units < place;) {
    const std::size_t next = GraphemeEnd(all, at);
    units += static_cast<int>(Utf16Length(std::u32string_view(all).substr(at, next - at)));
    at = next;
  }
  return units;
}
