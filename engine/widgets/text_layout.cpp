/*
 * Turns UTF-8 text with mark-up into placed characters and lines. Lay decodes the source and walks
 * through it once: tags change the current style, drawn characters and symbols become items with
 * an x, and EndLine and Wrap close the lines. Size and LineX combine the result with the settings
 * in WidgetText, so these must still be the ones that Lay used.
 */
#include "engine/widgets/text_layout.hpp"

#include "engine/base/signs.hpp"
#include "engine/widgets/label.hpp"

namespace {

// Setting bit 32 makes letters lower case: 'C' (0x43) becomes 'c' (0x63) and gives 12. Anything
// but a hex digit gives -1.
int HexDigit(char32_t c) {
  if (c >= '0' && c <= '9') return static_cast<int>(c - '0');
  c |= 32;
  return c >= 'a' && c <= 'f' ? static_cast<int>(c - 'a') + 10 : -1;
}

// CJK and emoji: lines may break between any two.
bool IsWide(char32_t c) { return c >= 0x2E80 && c != 0xFFFD; }
bool StaysWithNext(char32_t c) {
  return std::u32string_view(U"“‘（《〈「『【〔([{").find(c) != std::u32string_view::npos;
}
bool StaysWithPrevious(char32_t c) {
  return std::u32string_view(U"，。、；：？！”’）》〉」』】〕…—·%‰,.;:?!)]}～").find(c) !=
         std::u32string_view::npos;
}
// True if `c` is not drawn, as part of `before`: a third accent, the rest of an emoji or a flag.
bool IsSwallowed(char32_t c, std::u32string_view before) {
  constexpr char32_t kFirst = 0x300;
  if (c < kFirst) return false;
  auto isMark = [](char32_t x) { return x >= 0x300 && x < 0x370; };
  auto isFlag = [](char32_t x) { return x >= 0x1F1E6 && x <= 0x1F1FF; };
  if ((!isMark(c) && !IsPicture(c)) || before.empty()) return false;
  // Two accents in a row are kept; with two marks right before it, a further one is dropped.
  if (isMark(c)) return before.size() > 1 && isMark(before.back()) && isMark(before[before.size() - 2]);
  // Looks past joiners (U+200D) and variation selectors (U+FE0F) for the picture that a joiner
  // ties `c` to.
  const std::size_t last = before.find_last_not_of(U"\u200D\uFE0F");
  const bool joinsLast = before.back() == 0x200D && last != before.npos && IsPicture(before[last]);
  std::size_t flags = 0;  // flag letters right before `c`; two make a flag
  while (isFlag(c) && flags < before.size() && isFlag(before[before.size() - 1 - flags])) ++flags;
  // An odd count makes `c` the second half of a flag: of four flag letters in a row, the second
  // and fourth are swallowed.
  return joinsLast || IsFlagTag(c) || flags % 2;
}
bool MayBreak(char32_t before, char32_t next) {
  // A break comes after the last of several spaces, so they stay at the end of the old line.
  if (before == ' ' || before == 0x200B) return next != ' ';
  // A letter after the sign allows a break, a digit does not: "well-known" may be split, "1/2" may
  // not.
  if (before == '-' || before == '/') return next > 0x80 || (next | 32) >= 'a';
  return (IsWide(before) || IsWide(next)) && !StaysWithNext(before) && !StaysWithPrevious(next) &&
         next != ' ';
}

}  // namespace

// One instance serves all callers, so a result lasts only until the next Lay on it.
TextLayout& TextLayout::Scratch() {
  static TextLayout scratch;
  return scratch;
}

// Reads a tag: [RRGGBB], [RRGGBBAA], [-], [xx], [url=v] or [/url].
std::size_t TextLayout::ParseTag(std::size_t at, std::vector<Style>& pushed, Style& now) {
  std::u32string_view rest = std::u32string_view(text).substr(at);
  if (rest.size() < 3) return 0;
  // Gives back the colour from before the last colour tag, but leaves alpha and link alone. With
  // nothing pushed, the tag is still consumed and changes nothing.
  if (rest[2] == ']' && rest[1] == '-') {
    if (!pushed.empty()) {
      now.color = pushed.back().color;
      now.colored = pushed.back().colored;
      pushed.pop_back();
    }
    return 3;
  }
  // Sets only the alpha: [80] gives 128 / 255, about 0.5. A character that is no hex digit counts
  // as 15, so [xx] gives 1.
  if (rest.size() > 3 && rest[3] == ']' && rest[1] != ']' && rest[2] != ']') {
    auto digit = [&](std::size_t i) { return HexDigit(rest[i]) < 0 ? 15 : HexDigit(rest[i]); };
    now.alpha = static_cast<float>(digit(1) * 16 + digit(2)) / 255;
    return 4;
  }
  for (std::size_t digits : {6u, 8u}) {
    if (rest.size() < digits + 2 || rest[digits + 1] != ']') continue;
    auto code = rest.substr(1, digits);
    // Six or eight characters that are not all hex digits are no colour, so "[status]" stays plain
    // text.
    if (std::any_of(code.begin(), code.end(), [](char32_t c) { return HexDigit(c) < 0; })) continue;
    float parts[4] = {0, 0, 0, 1};
    for (std::size_t i = 0; i < digits; i += 2)
      parts[i / 2] = static_cast<float>(HexDigit(code[i]) * 16 + HexDigit(code[i + 1])) / 255;
    // Saved before the change, so that [-] can return to it; colour tags can thus be nested.
    pushed.push_back(now);
    now.color = {parts[0], parts[1], parts[2], parts[3]};
    now.colored = true;
    return digits + 2;
  }
  if (rest.starts_with(U"[/url]")) {
    now.link = -1;
    return 6;
  }
  if (rest.starts_with(U"[url=")) {
    if (at >= linksUntil) return 0;  // an unclosed link is plain text
    // Always found: `linksUntil` lies right after a bracket, and `at` is before it.
    const std::size_t end = rest.find(U']');
    now.link = static_cast<int>(links.size());
    links.push_back(Encode(rest.substr(5, end - 5)));
    return end + 1;
  }
  return 0;
}

void TextLayout::Begin(std::string_view source) {
  text = Decode(source);
  items.clear(), lines.clear(), styles.clear(), links.clear(), symbols.clear();
  brokeWord = false;
  const std::size_t lastEnd = text.rfind(U"[/url]");
  // An opening tag must have its bracket before the last [/url]. In "[url=a]x[/url]" the closing
  // tag is at 8 and the bracket before it at 6, which gives 7. Without such a bracket, npos + 1
  // wraps round to 0, and no link opens.
  linksUntil = lastEnd == text.npos ? 0 : text.rfind(U']', lastEnd) + 1;
}

// Trailing spaces stay in the line's items but not in its width, and the spacing after the last
// counted character is taken off too. An empty line has width 0.
void TextLayout::EndLine(Open& line, std::uint32_t end, std::uint32_t stop, bool wrapped) {
  std::uint32_t last = end;
  while (last > line.first && items[last - 1].character == ' ') --last;
  const float width =
      last > line.first ? items[last - 1].x + items[last - 1].width - WidgetText::spacingX : 0;
  lines.push_back({line.first, end, line.start, stop, std::max(width, 0.0f), wrapped});
  line.first = line.mayEnd = end;
  line.start = stop;
}

void TextLayout::Wrap(Open& line, std::uint32_t at) {
  const auto count = static_cast<std::uint32_t>(items.size());
  // No break opportunity since the line began: the word is cut right before the item that does not
  // fit.
  if (line.mayEnd <= line.first) line.mayEnd = count, brokeWord = true;
  const std::uint32_t next = line.mayEnd;
  EndLine(line, next, next < count ? items[next].at : at, true);
  // Items after the break move to the new line and keep their distances: with the first at 40 and
  // `line.x` at 55, they become 0 and 15.
  const float shift = next < count ? items[next].x : line.x;
  for (std::uint32_t k = next; k < count; ++k) items[k].x -= shift;
  line.x -= shift;
}

void TextLayout::Lay(std::string_view source, bool wraps) {
  Begin(source);
  if (!WidgetText::font) WidgetText::font = Font::Default();
  const Font& font = *WidgetText::font;
  const int size = WidgetText::fontSize;
  const float scale = WidgetText::fontScale, spacing = WidgetText::spacingX;
  // The small extra keeps a line that just fits from wrapping through rounding.
  const float region = wraps ? WidgetText::regionWidth + 0.01f : 1e9f;
  const bool fontSymbols = WidgetText::useSymbols && !font.symbols.empty();
  const Label* owner = fontSymbols ? nullptr : WidgetText::isMyUILabel.get();

  std::vector<Style> pushed;
  Style now;
  // Items refer to the last style in the list, so there must be one before the first tag.
  styles.push_back(now);
  Open line;
  char32_t before = 0;
  for (std::uint32_t i = 0, count = static_cast<std::uint32_t>(text.size()); i < count;) {
    char32_t c = text[i];
    if (c == '\n') {
      // The break itself becomes no item: the old line stops at it and the new one starts after
      // it.
      EndLine(line, static_cast<std::uint32_t>(items.size()), i, false);
      line.start = ++i;
      line.x = 0;
      before = 0;
      continue;
    }
    if (c < ' ' || IsSwallowed(c, std::u32string_view(text).substr(0, i))) {
      ++i;
      continue;
    }
    if (c == '[' && WidgetText::markup)
      if (std::size_t length = ParseTag(i, pushed, now)) {
        styles.push_back(now);
        i += static_cast<std::uint32_t>(length);
        continue;
      }
    std::shared_ptr<FontSymbol> symbol = fontSymbols ? font.MatchSymbol(text, i)
                                         : owner     ? owner->MatchSymbol(text, i)
                                                     : nullptr;
    std::uint32_t length = 1;
    float width;
    if (symbol) {
      // At least 1, or an empty sequence would keep the loop at the same place.
      length = std::max(1u, static_cast<std::uint32_t>(Decode(symbol->sequence).size()));
      width = static_cast<float>(symbol->advance) * scale;
      c = 0xFFFC;  // breaks like a wide character
    } else {
      width = font.Advance(c, size) * scale + font.Kerning(before, c, size) * scale;
    }
    const auto item = static_cast<std::uint32_t>(items.size());
    // Noted before the width test, so that this very item can begin the next line.
    if (item > line.first && MayBreak(before, c)) line.mayEnd = item;
    // A space may hang over the edge instead of starting a line, and a line's first item stays
    // however wide it is.
    if (line.x + width > region && item > line.first && c != ' ') Wrap(line, i);
    brokeWord |= width > region;
    items.push_back({c, i, line.x, width + spacing, static_cast<std::int16_t>(styles.size() - 1),
                     static_cast<std::int16_t>(symbol ? static_cast<int>(symbols.size()) : -1)});
    if (symbol) symbols.push_back(std::move(symbol));
    line.x += width + spacing;
    before = c;
    i += length;
  }
  // Closes the last line even when it is empty, so "" has one line and "a\n" has two.
  EndLine(line, static_cast<std::uint32_t>(items.size()), static_cast<std::uint32_t>(text.size()), false);
}

Vector2 TextLayout::Size() const {
  float width = 0;
  for (auto& line : lines) width = std::max(width, line.width);
  // An empty text has no height, but one of line breaks alone does.
  if (items.empty() && lines.size() < 2) return Vector2(0);
  return {width, static_cast<float>(lines.size()) * WidgetText::finalLineHeight - WidgetText::spacingY};
}

float TextLayout::LineX(const Line& line) const {
  // With a region of 100 and a line of 60, centred text starts at 20 and right-aligned text at 40.
  // A line wider than the region gives a negative start.
  float free = WidgetText::regionWidth - line.width;
  if (WidgetText::alignment == Alignment::Center) return free / 2;
  return WidgetText::alignment == Alignment::Right ? free : 0;
}

std::string TextLayout::Text(bool withBreaks, std::size_t lineCount) const {
  std::string result;
  std::u32string_view all(text);
  for (std::size_t i = 0; i < std::min(lineCount, lines.size()); ++i) {
    // A wrapped line's range runs up to the next line's start and holds the spaces between, so
    // joining without a break does not glue words together.
    if (i) result += withBreaks || !lines[i - 1].wrapped ? "\n" : "";
    result += Encode(all.substr(lines[i].start, lines[i].stop - lines[i].start));
  }
  return result;
}

// Characters above 0xFFFF take two units in UTF-16: after an emoji and a letter, index 2 gives 3.
int TextLayout::Utf16UnitsBefore(std::size_t at) const {
  at = std::min(at, text.size());
  return static_cast<int>(at) +
         static_cast<int>(std::count_if(text.begin(), text.begin() + static_cast<std::ptrdiff_t>(at),
                                        [](char32_t c) { return c > 0xFFFF; }));
}

std::size_t TextLayout::IndexAtUtf16(int units) const {
  std::size_t at = 0;
  // A position inside a pair goes to the index after that character.
  for (; at < text.size() && units > 0; ++at) units -= text[at] > 0xFFFF ? 2 : 1;
  return at;
}
