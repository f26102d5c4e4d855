#pragma once
#include "engine/widgets/widget_text.hpp"

// Positions of a text's characters, by the settings in WidgetText. Labels use it to measure, draw and
// hit-test.
class TextLayout {
 public:
  struct Style {
    Color color;  // set by mark-up
    bool colored = false;
    float alpha = 1;
    int link = -1;  // index in `links`; -1: none
  };
  struct Item {  // a placed character
    char32_t character;
    std::uint32_t at;            // index in `text`
    float x, width;              // `width` includes spacing
    std::int16_t style, symbol;  // indices; symbol -1: none
  };
  struct Line {
    std::uint32_t first, end;   // range in `items`
    std::uint32_t start, stop;  // range in the text; `stop` is the line break, or the next line's start
    float width;                // without trailing spaces
    bool wrapped;               // ended by word wrap
  };

  std::u32string text;
  std::vector<Item> items;
  std::vector<Line> lines;
  std::vector<Style> styles;
  std::vector<std::string> links;
  std::vector<std::shared_ptr<FontSymbol>> symbols;
  bool brokeWord = false;  // a word was wider than a line

  void Lay(std::string_view source, bool wraps = true);
  Vector2 Size() const;
  float LineX(const Line& line) const;  // where the line starts, by the alignment
  std::string Text(bool withBreaks, std::size_t lineCount = std::string::npos) const;
  int Utf16UnitsBefore(std::size_t at) const;  // UTF-16 units before index `at`
  std::size_t IndexAtUtf16(int units) const;

  static TextLayout& Scratch();  // shared; call Lay before use

 private:
  std::size_t linksUntil = 0;            // a [url=...] from here on is unclosed
  struct Open {                          // the line that is being filled
    std::uint32_t start = 0, first = 0;  // `start` in `text`, `first` in `items`
    std::uint32_t mayEnd = 0;            // last break opportunity: the next line's first item
    float x = 0;                         // where the next item goes
  };
  void Begin(std::string_view source);
  void EndLine(Open& line, std::uint32_t end, std::uint32_t stop, bool wrapped);
  void Wrap(Open& line, std::uint32_t at);  // starts a new line, as the item at `at` does not fit
  std::size_t ParseTag(std::size_t at, std::vector<Style>& pushed, Style& now);  // the tag's length, or 0
};
