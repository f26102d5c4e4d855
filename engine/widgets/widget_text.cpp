/*
 * Measures, wraps and cuts text, and places symbols, carets and selections in it, by laying it out
 * with the static settings of WidgetText. Those must be loaded for the right label before a call.
 * The layout methods share one scratch TextLayout, so each Lay replaces the result of the one
 * before. Lines run down from y = 0 into negative y, finalLineHeight apart. EscapeMarkup uses
 * neither the settings nor the layout.
 */
#include "engine/widgets/widget_text.hpp"

#include "engine/widgets/label.hpp"
#include "engine/widgets/text_layout.hpp"

RECORD(WidgetText);
FIELDS(WidgetText, fontSize, fontScale, regionWidth, regionHeight, spacingX, spacingY, finalLineHeight);
METHODS(WidgetText, GetMySymbol, PrintSymbolsPositions);
RECORD(FontSymbol);
FIELDS(FontSymbol, sequence, spriteName, width, height, advance);

std::shared_ptr<FontSymbol> WidgetText::GetMySymbol(const std::string& text, int index, int length) {
  const Label* label = isMyUILabel.get();
  // `length` is the end of the range, not a count from `index`: index 3 and length 10 cut out 7
  // units.
  if (!label || index < 0 || length <= index) return nullptr;
  return label->MatchSymbol(
      Decode(Cut(text, static_cast<std::size_t>(index), static_cast<std::size_t>(length - index))), 0);
}

void WidgetText::PrintSymbolsPositions(const std::string& text, std::vector<Vector3>& verts,
                                       std::vector<int>& indices,
                                       std::vector<std::shared_ptr<FontSymbol>>& found) {
  auto& layout = TextLayout::Scratch();
  layout.Lay(text.empty() ? " " : text);
  float height = static_cast<float>(fontSize) * fontScale, y = 0;
  // Each cell adds two vertices, so the numbering continues after what `verts` already holds:
  // after 6 vertices comes cell 3.
  int cell = static_cast<int>(verts.size() / 2);
  for (auto& line : layout.lines) {
    std::size_t from = verts.size();
    for (auto i = line.first; i < line.end; ++i, ++cell) {
      auto& item = layout.items[i];
      verts.emplace_back(item.x, -y - height, 0);
      verts.emplace_back(item.x + item.width, -y, 0);
      if (item.symbol < 0) continue;
      indices.push_back(cell);
      found.push_back(layout.symbols[static_cast<std::size_t>(item.symbol)]);
    }
    AlignLine(verts, from, line.width);
    y += finalLineHeight;
  }
}

void WidgetText::AlignLine(std::vector<Vector3>& verts, std::size_t from, float lineWidth) {
  TextLayout::Line line{};
  line.width = lineWidth;
  float shift = TextLayout::Scratch().LineX(line);
  for (std::size_t i = from; i < verts.size(); ++i) verts[i].x += shift;
}

float WidgetText::GlyphWidth(char32_t character, char32_t before) {
  if (!font) font = Font::Default();
  return (font->Advance(character, fontSize) + font->Kerning(before, character, fontSize)) * fontScale;
}

Vector2 WidgetText::PrintedSize(const std::string& text, std::vector<int>* lineStarts) {
  auto& layout = TextLayout::Scratch();
  layout.Lay(text);
  if (lineStarts) {
    lineStarts->assign(1, 0);
    for (auto& line : layout.lines)
      if (line.wrapped) lineStarts->push_back(layout.Utf16UnitsBefore(line.stop));
  }
  return layout.Size();
}

bool WidgetText::Wrap(const std::string& text, std::string& wrapped, bool keepsAll) {
  auto& layout = TextLayout::Scratch();
  layout.Lay(text);
  // The last line needs no spacing below it, so one spacing is added to the height: region height
  // 68, spacing 4 and line height 24 give 72 / 24 = 3 lines. The 0.001 keeps rounding from losing
  // a line that just fits; the bound of 0 keeps a negative number out of the cast.
  auto fitting = static_cast<std::size_t>(
      std::max((regionHeight + spacingY) / std::max(finalLineHeight, 1.0f) + 0.001f, 0.0f));
  if (maxLines > 0) fitting = std::min(fitting, static_cast<std::size_t>(maxLines));
  bool fits = layout.lines.size() <= fitting;
  wrapped = layout.Text(true, keepsAll || fits ? std::string::npos : std::max<std::size_t>(fitting, 1));
  return fits && !layout.brokeWord;
}

std::string WidgetText::FittingStart(const std::string& text) {
  auto& layout = TextLayout::Scratch();
  layout.Lay(text, false);
  std::size_t end = layout.text.size();
  // The spacing after the last character does not count. With items 10 wide, 2 of it spacing, and
  // a region of 28, the third item ends at 28 and fits; the fourth ends at 38, so the text is cut
  // before it.
  for (auto& item : layout.items)
    if (item.x + item.width - spacingX > regionWidth + 0.01f) {
      end = item.at;
      break;
    }
  return Encode(std::u32string_view(layout.text).substr(0, end));
}

std::string WidgetText::FittingEnd(const std::string& text) {
  auto& layout = TextLayout::Scratch();
  layout.Lay(text, false);
  if (layout.items.empty()) return text;
  float end = layout.items.back().x + layout.items.back().width - spacingX;
  // Searches from the front, so the first item that fits gives the longest ending. If not even the
  // last one fits, the result is empty.
  for (auto& item : layout.items)
    if (end - item.x <= regionWidth + 0.01f) return Encode(std::u32string_view(layout.text).substr(item.at));
  return {};
}

void WidgetText::CharacterCells(const std::string& text, std::vector<Rect>& cells, std::vector<int>& places) {
  auto& layout = TextLayout::Scratch();
  layout.Lay(text);
  float y = 0;
  for (auto& line : layout.lines) {
    for (auto i = line.first; i < line.end; ++i) {
      auto& item = layout.items[i];
      cells.push_back({layout.LineX(line) + item.x, -y - finalLineHeight, item.width, finalLineHeight});
      places.push_back(layout.Utf16UnitsBefore(item.at));
    }
    y += finalLineHeight;
  }
}

int WidgetText::IndexAtPoint(const std::string& text, Vector2 point) {
  auto& layout = TextLayout::Scratch();
  layout.Lay(text);
  // At line height 20, y = -45 is row 2. Points above or below the text take the first or last
  // row.
  float row = std::clamp(std::floor(-point.y / std::max(finalLineHeight, 1.0f)), 0.0f,
                         static_cast<float>(layout.lines.size() - 1));
  auto& line = layout.lines[static_cast<std::size_t>(row)];
  for (auto i = line.first; i < line.end; ++i)
    if (point.x < layout.LineX(line) + layout.items[i].x + layout.items[i].width / 2)
      return layout.Utf16UnitsBefore(layout.items[i].at);
  return layout.Utf16UnitsBefore(line.stop);
}

Vector2 WidgetText::CaretAt(const std::string& text, int place) {
  auto& layout = TextLayout::Scratch();
  layout.Lay(text);
  std::size_t at = layout.IndexAtUtf16(place), row = 0;
  // A place where a line begins belongs to that line, not to the end of the line before it.
  while (row + 1 < layout.lines.size() && (layout.lines[row].stop < at || layout.lines[row + 1].start <= at))
    ++row;
  auto& line = layout.lines[row];
  float x = 0;
  for (auto i = line.first; i < line.end && layout.items[i].at < at; ++i)
    x = layout.items[i].x + layout.items[i].width;
  return {layout.LineX(line) + x, -static_cast<float>(row) * finalLineHeight};
}

std::vector<Rect> WidgetText::Selection(const std::string& text, int from, int to) {
  std::vector<Rect> cells, marked;
  std::vector<int> places;
  CharacterCells(text, cells, places);
  for (std::size_t i = 0; i < cells.size(); ++i) {
    // The bounds may come in either order, and the higher one is excluded: 5 and 2 mark places 2,
    // 3 and 4.
    if (places[i] < std::min(from, to) || places[i] >= std::max(from, to)) continue;
    if (!marked.empty() && marked.back().y == cells[i].y)
      marked.back().width = cells[i].x + cells[i].width - marked.back().x;
    else
      marked.push_back(cells[i]);
  }
  return marked;
}

std::string EscapeMarkup(std::string_view text) {
  constexpr std::size_t kLongestTag = 8;    // characters between the brackets, except in links
  const std::u32string all = Decode(text);  // tags are measured in characters
  std::u32string result;
  for (std::size_t i = 0; i < all.size(); ++i) {
    result += all[i];
    if (all[i] != '[') continue;
    std::u32string_view rest = std::u32string_view(all).substr(i + 1);
    // `end` equals the number of characters between the brackets. One more than the longest tag is
    // searched, so that a bracket after 8 is still found. One added space turns lengths 2, 6 and 8
    // into 3, 7 and 9, but would turn 1 into 2, again a tag's length, so "[b]" gets two.
    std::size_t end = rest.substr(0, kLongestTag + 1).find(U']');
    // Zero-width spaces keep the bracket from opening a tag. Emoticons stay.
    if (rest.starts_with(U"url=") || rest.starts_with(U"/url") || end == 1 || end == 2 || end == 6 ||
        end == 8)
      result += end == 1 ? U"\u200B\u200B" : U"\u200B";
  }
  return Encode(result);
}
