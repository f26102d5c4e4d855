#pragma once
#include "engine/widgets/widget_text.hpp"

// Where the characters of a text stand, by the settings in WidgetText. All that labels measure, draw and find
// comes from here.
class TextLayout {
 public:
  struct Style {
    Color color;  // pushed by mark-up
    bool colored = false;
    float alpha = 1;
    int link = -1;  // of links
  };
  struct Item {  // one that takes room
    char32_t character;
    std::uint32_t at;            // in the text
    float x, width;              // width with the spacing behind it
    std::int16_t style, symbol;  // symbol: of symbols, or -1
  };
  struct Line {
    std::uint32_t first, end;   // items
    std::uint32_t start, stop;  // in the text; `stop` is the line break, or the next line's start
    float width;                // without blanks at its end
    bool wrapped;               // it ended for want of room
  };

  std::u32string text;
  std::vector<Item> items;
  std::vector<Line> lines;
  std::vector<Style> styles;
  std::vector<std::string> links;
  std::vector<std::shared_ptr<FontSymbol>> symbols;
  bool brokeWord = false;  // something was wider than a whole line

  void Lay(std::string_view source, bool wraps = true);
  Vector2 Size() const;
  float LineX(const Line& line) const;  // by the alignment
  std::string Text(bool withBreaks, std::size_t lineCount = std::string::npos) const;
  int UnitsBefore(std::size_t at) const;  // UTF-16 units of the text before a place
  std::size_t PlaceOf(int units) const;

  static TextLayout& Scratch();  // laid out anew by each user

 private:
  std::size_t linksUntil = 0;            // a link that begins before this place has its "]" and its "[/url]"
  struct Open {                          // the line that is being filled
    std::uint32_t start = 0, first = 0;  // in the text; of the items
    std::uint32_t mayEnd = 0;  // the last place where it may end: the item that would begin the next one
    float x = 0;               // where the next item goes
  };
  void Begin(std::string_view source);
  void EndLine(Open& line, std::uint32_t end, std::uint32_t stop, bool wrapped);
  void Wrap(Open& line, std::uint32_t at);  // what comes next, there in the text, has no room in it
  std::size_t TakeTag(std::size_t at, std::vector<Style>& pushed, Style& now);  // its length, or 0
};
