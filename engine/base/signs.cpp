#include "engine/base/signs.hpp"

#include "engine/base/text.hpp"

namespace {

constexpr char32_t kJoiner = 0x200D;

bool IsFlagLetter(char32_t c) { return c >= 0x1F1E6 && c <= 0x1F1FF; }

bool BelongsToLast(char32_t c) {  // marks, the keycap's frame, variations, skins
  return (c >= 0x300 && c < 0x370) || (c >= 0x20D0 && c < 0x2100) || (c >= 0xFE00 && c < 0xFE10) ||
         (c >= 0x1F3FB && c <= 0x1F3FF) || IsTag(c);
}

std::size_t Units(std::u32string_view characters) {
  std::size_t units = 0;
  for (char32_t c : characters) units += c > 0xFFFF ? 2 : 1;
  return units;
}

}  // namespace

bool IsPicture(char32_t c) { return c >= 0x1F000 || (c >= 0x2190 && c < 0x2C00); }

bool IsTag(char32_t c) { return c >= 0xE0020 && c < 0xE0080; }

std::size_t SignEnd(std::u32string_view text, std::size_t begin) {
  std::size_t end = begin + 1;
  if (text[begin] <= ' ') return end;
  const bool joins = IsPicture(text[begin]) || text[begin] == kJoiner;  // a letter takes no rocket along
  if (end < text.size() && IsFlagLetter(text[begin]) && IsFlagLetter(text[end])) ++end;
  for (; end < text.size(); ++end) {
    const bool isJoined = joins && text[end - 1] == kJoiner && IsPicture(text[end]);
    if (!isJoined && text[end] != kJoiner && !BelongsToLast(text[end])) break;
  }
  return end;
}

std::string CutWhole(std::string_view text, std::size_t most) {
  const std::u32string all = Decode(text);
  std::size_t end = 0;
  for (std::size_t units = 0; end < all.size();) {
    const std::size_t next = SignEnd(all, end);
    units += Units(std::u32string_view(all).substr(end, next - end));
    if (units > most) break;
    end = next;
  }
  return Encode(std::u32string_view(all).substr(0, end));
}

int AfterSign(std::string_view text, int place) {
  const std::u32string all = Decode(text);
  int units = 0;
  for (std::size_t at = 0; at < all.size() && units < place;) {
    const std::size_t next = SignEnd(all, at);
    units += static_cast<int>(Units(std::u32string_view(all).substr(at, next - at)));
    at = next;
  }
  return units;
}
