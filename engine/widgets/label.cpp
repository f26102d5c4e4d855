/*
 * Wraps a label's text, measures it and builds its quads. Setters that can move line breaks run
 * ProcessText, which fills `processed` and `printed` and may resize the widget; colour and effect
 * setters only mark it for redrawing. Readers go through Ready, which does a pending wrap first.
 * Measuring and drawing share the WidgetText settings and one scratch layout, so a method must
 * call UpdateWidgetText, and lay `processed` again where it reads lines, before relying on either.
 */
#include "engine/widgets/label.hpp"

#include "engine/widgets/interface.hpp"
#include "engine/widgets/legible.hpp"
#include "engine/widgets/recent_changes.hpp"
#include "engine/widgets/text_layout.hpp"

CLASS(Label, Widget);
PRIVATE_FIELDS(Label, text, font, fontSize, spacingX, spacingY, maxLines, alignment, overflow, effect,
               effectColor, effectDistance, applyGradient, gradientTop, gradientBottom, markup, useSymbols);
METHODS(Label, Text, GetFont, SetFont, FontSize, SetFontSize, SpacingX, SetSpacingX, SpacingY, SetSpacingY,
        GetAlignment, SetAlignment, GetOverflow, SetOverflow, SetEffect, SetEffectColor, SetApplyGradient,
        SetGradientTop, SetGradientBottom, ProcessedText, PrintedSize, GetUrlAtPosition, UpdateWidgetText);

namespace {

// Not owned. OnInit adds a label once, even if it runs again, and OnDisable takes it out.
std::vector<Label*> live;
constexpr std::string_view kDots = "...";

}  // namespace

const std::vector<Label*>& Label::Live() { return live; }

void Label::SetText(const std::string& value) { SetTextDirectly(value); }

// An equal text returns early and leaves `lineStarts` untouched. NoteTextChange gets the old text
// while the label already holds the new one.
void Label::SetTextDirectly(const std::string& value, std::vector<int>* lineStarts) {
  if (value == text) return;
  RecentChanges::NoteTextChange(this, std::exchange(text, value));
  ProcessText(lineStarts);
}

template <class T>
void Label::Set(T& field, const T& value) {
  if (field == value) return;
  field = value;
  Refresh();
}
void Label::SetFont(std::shared_ptr<Font> value) { Set(font, value); }
void Label::SetFontSize(int value) { Set(fontSize, value); }
void Label::SetSpacingX(int value) { Set(spacingX, value); }
void Label::SetSpacingY(int value) { Set(spacingY, value); }
void Label::SetAlignment(Alignment value) { Set(alignment, value); }
void Label::SetOverflow(Overflow value) { Set(overflow, value); }
void Label::SetMaxLines(int value) { Set(maxLines, value); }
void Label::SetMarkup(bool value) { Set(markup, value); }

// For fields that change neither line breaks nor size, so the wrapped text stays valid.
template <class T>
void Label::SetAndRedraw(T& field, const T& value) {
  if (field == value) return;
  field = value;
  MarkChanged();
}
void Label::SetEffect(TextEffect value) { SetAndRedraw(effect, value); }
void Label::SetEffectColor(Color value) { SetAndRedraw(effectColor, value); }
void Label::SetApplyGradient(bool value) { SetAndRedraw(applyGradient, value); }
void Label::SetGradientTop(Color value) { SetAndRedraw(gradientTop, value); }
void Label::SetGradientBottom(Color value) { SetAndRedraw(gradientBottom, value); }

void Label::Refresh() { ProcessText(); }

void Label::SetSize(int newWidth, int newHeight) {
  // Compared before the base call, while Width() and Height() still give the old size. With
  // ResizeHeight the height follows from the text, so a new height alone needs no wrap.
  bool matters = newWidth != Width() || (newHeight != Height() && overflow != Overflow::ResizeHeight);
  Widget::SetSize(newWidth, newHeight);
  if (matters && !processing && overflow != Overflow::ResizeFreely) ProcessText();
}

void Label::MakePixelPerfect() {
  Vector2 size = PrintedSize();
  SetSize(static_cast<int>(std::ceil(size.x)), static_cast<int>(std::ceil(size.y)));
}

void Label::UpdateWidgetText() const {
  WidgetText::font = font ? font : Font::Default();
  // `finalSize` is nonzero only once ShrinkContent has picked a size; 0 means the label's own font
  // size.
  WidgetText::fontSize = std::max(finalSize ? finalSize : fontSize, 1);
  WidgetText::fontScale = 1;
  WidgetText::spacingX = static_cast<float>(spacingX);
  WidgetText::spacingY = static_cast<float>(spacingY);
  WidgetText::finalLineHeight = static_cast<float>(WidgetText::fontSize + spacingY);
  WidgetText::regionWidth = overflow == Overflow::ResizeFreely ? 1e6f : static_cast<float>(Width());
  WidgetText::regionHeight = overflow == Overflow::ResizeFreely || overflow == Overflow::ResizeHeight
                                 ? 1e6f
                                 : static_cast<float>(Height());
  WidgetText::maxLines = maxLines;
  WidgetText::markup = markup;
  WidgetText::useSymbols = useSymbols;
  WidgetText::isMyUILabel = nullptr;
  WidgetText::alignment = alignment;
  // Relies on pivots being numbered in rows of three, in the same column order as the alignments
  // from Left on: pivot 5 gives 5 % 3 = 2, the second alignment after Left.
  if (alignment == Alignment::Automatic)
    WidgetText::alignment =
        static_cast<Alignment>(static_cast<int>(GetPivot()) % 3 + static_cast<int>(Alignment::Left));
}

void Label::ProcessText(std::vector<int>* lineStarts) {
  // Cleared first, so that a Ready call during the work does not start it again. `finalSize` is
  // reset so that the first wrap tries the full font size.
  stale = false;
  finalSize = 0;
  MarkChanged();
  if (text.empty()) {
    processed.clear();
    printed = Vector2(0);
    if (overflow == Overflow::ResizeFreely) Resize(0, fontSize);
    return;
  }
  UpdateWidgetText();
  bool fits = WidgetText::Wrap(text, processed, overflow != Overflow::ClampContent);
  if (overflow == Overflow::ShrinkContent && !fits) {
    constexpr int kReadable = 18;  // minimum size; longer text ends in dots
    // Binary search. Font size 30 starts with 18 to 29 and tries 24; if that fits, 24 to 29 remain
    // and 27 is next. Rounding up matters: with 23 and 24 left, rounding down would try 23
    // forever. At font size 18 or below the range is empty and the size stays as it is.
    int smallest = std::min(fontSize, kReadable), largest = fontSize - 1;
    while (smallest < largest) {  // the largest size that fits
      finalSize = (smallest + largest + 1) / 2;
      UpdateWidgetText();
      if (WidgetText::Wrap(text, processed, true))
        smallest = finalSize;
      else
        largest = finalSize - 1;
    }
    // The last size tried may have been one that failed, and the lower bound may never have been
    // tried, so the text is wrapped once more at the chosen size.
    finalSize = smallest;
    UpdateWidgetText();
    fits = WidgetText::Wrap(text, processed, true);
    if (!fits) fits = WidgetText::Wrap(text, processed, false);
  }
  const bool isCut = !fits && (overflow == Overflow::ClampContent || overflow == Overflow::ShrinkContent);
  if (isCut) EndInDots();
  auto& layout = TextLayout::Scratch();
  // After a cut the layout no longer matches `processed`, so the size is measured from the string.
  // Otherwise the layout left by the last Wrap still holds it.
  if (lineStarts || isCut || overflow == Overflow::ClampContent)
    printed = WidgetText::PrintedSize(processed, lineStarts);
  else
    printed = layout.Size();
  // The 0.01 absorbs rounding errors: 48.004 gives 48, not 49.
  int high = static_cast<int>(std::ceil(printed.y - 0.01f));
  if (overflow == Overflow::ResizeFreely)
    Resize(static_cast<int>(std::ceil(printed.x - 0.01f)), high);
  else if (overflow == Overflow::ResizeHeight)
    Resize(Width(), high);
}

void Label::Resize(int newWidth, int newHeight) {
  // Keeps a SetSize call that comes back to this label meanwhile from wrapping again.
  processing = true;
  Widget::SetSize(newWidth, newHeight);
  processing = false;
}

// Cuts the last visible line so that the dots fit.
void Label::EndInDots() {
  auto& layout = TextLayout::Scratch();
  // Must run right after Wrap, whose layout still has all lines, while `processed` has only the
  // visible ones: "one\ntwo" shows 2. If the layout has no more than that, nothing was cut.
  std::size_t shown = static_cast<std::size_t>(std::count(processed.begin(), processed.end(), '\n')) + 1;
  if (shown >= layout.lines.size()) return;
  const std::u32string whole = layout.text;
  // Reads on to the next line break in the source text, past the wrap point, so the last line can
  // fill up with the start of a word that had moved to the next line.
  const std::size_t from = layout.lines[shown - 1].start, end = whole.find(U'\n', from);
  std::string rest = Encode(whole.substr(from, end == whole.npos ? end : end - from));
  std::string before = shown > 1 ? processed.substr(0, processed.rfind('\n') + 1) : std::string();
  float region = WidgetText::regionWidth;
  // Leaves room for three dots with their spacing: a dot 5 wide with spacing 1 takes 18 units. The
  // shared width is put back right after measuring.
  WidgetText::regionWidth -= 3 * (WidgetText::GlyphWidth('.', 0) + WidgetText::spacingX);
  std::string start = WidgetText::FittingStart(rest);
  WidgetText::regionWidth = region;
  // Counted in characters, not bytes, to match `from`. It begins at the start of the text because
  // a link may open on an earlier line.
  std::u32string kept = whole.substr(0, from + Decode(start).size());
  while (start.ends_with(' ')) start.pop_back();
  processed = before + start + std::string(kDots);
  // Closes a link that was cut: without its end it would be plain text.
  std::size_t link = kept.rfind(U"[url=");
  // "[url=a]long name[/url]" cut after "long" becomes "[url=a]long...[/url]", so the dots belong
  // to the link. A link that has no end in the full text either is left alone.
  if (markup && link != kept.npos && kept.find(U"[/url]", link) == kept.npos &&
      whole.find(U"[/url]", link) != whole.npos)
    processed += "[/url]";
}

void Label::Ready() const {
  if (stale) const_cast<Label*>(this)->ProcessText();
}
const std::string& Label::ProcessedText() const { return Ready(), processed; }
Vector2 Label::PrintedSize() const { return Ready(), printed; }

void Label::ApplyOffset(std::vector<Vector3>& verts) const {
  Vector2 offset = TextOffset();
  for (auto& vertex : verts) vertex += Vector3(offset, 0);
}

// Upper left corner of the text in the node's space. The pivot aligns it vertically in a taller label.
Vector2 Label::TextOffset() const {
  // With height 100 and text 40 high, 60 are free: a pivot offset of 1 starts the text at the top
  // edge, 0.5 starts it 30 lower and 0 puts it at the bottom. Horizontal alignment is left to
  // LineX.
  Rect rect = LocalRect();
  float free = rect.height - PrintedSize().y;
  return {rect.x, rect.y + rect.height - free * (1 - PivotOffset().y)};
}

std::string Label::UrlAt(const Vector3& world) const {
  Ready();
  UpdateWidgetText();
  auto& layout = TextLayout::Scratch();
  layout.Lay(processed);
  SetRegionToWidth();
  Vector2 point = Vector2(node->ToLocal(world)) - TextOffset();
  // y points up, so rows lie at negative y: with line height 24, y = -30 is row 1. floor turns a
  // point just above the text into row -1, where a plain cast would give row 0.
  auto row = static_cast<std::ptrdiff_t>(std::floor(-point.y / WidgetText::finalLineHeight));
  if (row < 0 || row >= std::ssize(layout.lines)) return {};
  auto& line = layout.lines[static_cast<std::size_t>(row)];
  for (auto i = line.first; i < line.end; ++i) {
    auto& item = layout.items[i];
    float x = point.x - layout.LineX(line) - item.x;
    int link = layout.styles[static_cast<std::size_t>(item.style)].link;
    if (x >= 0 && x < item.width)
      return link < 0 ? std::string() : layout.links[static_cast<std::size_t>(link)];
  }
  return {};
}

int Label::IndexAtPoint(const Vector3& world) const {
  Ready();
  UpdateWidgetText();
  SetRegionToWidth();
  return WidgetText::IndexAtPoint(processed, Vector2(node->ToLocal(world)) - TextOffset());
}

// A label sized by its text aligns lines within its width.
void Label::SetRegionToWidth() const {
  if (overflow == Overflow::ResizeFreely) WidgetText::regionWidth = static_cast<float>(Width());
}

void Label::Wake() {
  if (!font) font = Font::Default();
  // Wraps before the base class wakes, so a label sized by its text already has its size there.
  if (stale) ProcessText();
  Widget::Wake();
}

void Label::OnInit() {
  if (!font) font = Font::Default();
  if (std::find(live.begin(), live.end(), this) == live.end()) live.push_back(this);
}

void Label::OnDisable() {
  std::erase(live, this);
  Widget::OnDisable();
}

void Label::OnFill(Geometry& geometry) {
  // Must come before the layout is filled: TextOffset also calls Ready, and a wrap at that point
  // would overwrite the shared layout.
  Ready();
  if (processed.empty()) return;
  UpdateWidgetText();
  auto& layout = TextLayout::Scratch();
  layout.Lay(processed);
  SetRegionToWidth();
  const Font& letters = *WidgetText::font;
  const int size = WidgetText::fontSize;
  const float pixel = InterfaceRoot::PixelSize();
  // Glyphs are drawn at their size in screen pixels and scaled back: size 20 at 0.5 units per
  // pixel is drawn at 40 with scale 0.5.
  const int drawnSize = std::max(1, static_cast<int>(std::lround(static_cast<float>(size) / pixel)));
  const float scale = static_cast<float>(size) / static_cast<float>(drawnSize);
  const Vector2 offset = TextOffset();
  const Color& base = GetColor();
  std::vector<Color> marked;  // colours by style
  for (auto& style : layout.styles)
    marked.push_back(!style.colored                  ? base
                     : effect == TextEffect::Outline ? style.color
                                                     : MakeLegible(style.color, base));
  // Rounds to whole screen pixels, measured from the node's origin: at 0.5 units per pixel, 10.3
  // becomes 10.5.
  auto snapped = [&](float value) { return std::round(value / pixel) * pixel; };

  // One pass over the text. `flat` is the single colour of a shadow or outline and overrides
  // markup colours; null draws the letters themselves, with symbols and gradient.
  auto draw = [&](float outline, Vector2 shift, const Color* flat) {
    float top = offset.y;
    for (std::size_t row = 0; row < layout.lines.size(); ++row, top -= WidgetText::finalLineHeight) {
      auto& line = layout.lines[row];
      float baseLine = snapped(top - letters.Ascent(size));
      float stretch = 0, stretched = 0;  // justified lines: extra space between words, or characters
      std::uint32_t blanks = 0, last = line.end;
      while (last > line.first && layout.items[last - 1].character == ' ') --last;
      // The last line keeps its natural width, and trailing spaces get no share of the extra room.
      if (WidgetText::alignment == Alignment::Justified && last > line.first + 1 &&
          row + 1 < layout.lines.size()) {
        for (auto i = line.first; i < last; ++i) blanks += layout.items[i].character == ' ';
        // 30 spare units over 3 spaces add 10 to each. Without spaces, 6 characters have 5 gaps of
        // 6.
        stretch = (WidgetText::regionWidth - line.width) /
                  static_cast<float>(blanks ? blanks : last - line.first - 1);
      }
      for (auto i = line.first; i < line.end; ++i) {
        auto& item = layout.items[i];
        auto& style = layout.styles[static_cast<std::size_t>(item.style)];
        Color color = flat ? *flat : marked[static_cast<std::size_t>(item.style)];
        // An unmarked style already has the label's colour, so its alpha counts once; multiplying
        // again would turn 0.5 into 0.25.
        color.a = (flat || style.colored ? color.a * base.a : base.a) * style.alpha;
        float x = offset.x + layout.LineX(line) + item.x + stretched;
        if (!blanks || item.character == ' ') stretched += stretch;
        if (item.symbol >= 0) {
          auto& symbol = *layout.symbols[static_cast<std::size_t>(item.symbol)];
          if (flat) continue;
          if (WidgetText::isMyUILabel || !letters.atlas) {  // the label places a sprite here
            geometry.vertices.resize(geometry.vertices.size() + 4);
            continue;
          }
          // Centres the symbol on the font size: at size 20, a symbol 28 high sticks out 4 above
          // and 4 below.
          float low = top - (static_cast<float>(size) + static_cast<float>(symbol.height)) / 2;
          geometry.AddQuad({x, low, static_cast<float>(symbol.width), static_cast<float>(symbol.height)},
                           symbol.entry->uv, Color().Faded(color.a), geometry.Page(letters.atlas->texture));
          continue;
        }
        // The outline is converted to the drawn size too: 2 units at scale 0.5 are 4.
        const Font::Glyph& glyph = letters.Draw(item.character, drawnSize, outline / scale);
        if (!glyph.texture) continue;
        Rect place{snapped(x) + glyph.place.x * scale + shift.x, baseLine + glyph.place.y * scale + shift.y,
                   glyph.place.width * scale, glyph.place.height * scale};
        geometry.AddQuad(place, glyph.uv, color, geometry.Page(glyph.texture));
        if (!applyGradient || flat) continue;
        // AddQuad has just appended these four corners. The pointer is fetched anew for each
        // glyph, as a growing vector moves its contents.
        auto* corners = &geometry.vertices[geometry.vertices.size() - 4];
        for (int k = 0; k < 4; ++k) {
          // 1 at the top of the line and 0 one font size below: at size 20, a corner 5 under the
          // top gets 0.75.
          float height = (corners[k].position.y - top + static_cast<float>(size)) / static_cast<float>(size);
          corners[k].color = Geometry::PackColor(color * Lerp(gradientBottom, gradientTop, height));
        }
      }
    }
  };
  // Effects are added before the letters so that they lie behind them. As y points up, the
  // negative shift moves the shadow down.
  if (effect == TextEffect::Shadow) draw(0, {effectDistance, -effectDistance}, &effectColor);
  if (effect == TextEffect::Outline) draw(effectDistance, {0, 0}, &effectColor);
  draw(0, {0, 0}, nullptr);
}
