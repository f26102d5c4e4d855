#pragma once
#include "engine/widgets/font.hpp"

class Label;

ENUM(Alignment, Automatic, Left, Center, Right, Justified);

// The layout state that one label at a time loads with its font and symbol settings
// (Label::UpdateWidgetText). At each place of a text it asks for a symbol: the font's own when symbols are
// on, else the label's.
class WidgetText {
 public:
  static inline std::shared_ptr<Font> font;
  static inline int fontSize = 20;
  static inline float fontScale = 1;
  static inline float regionWidth = 1e6f, regionHeight = 1e6f;
  static inline float spacingX = 0, spacingY = 0;
  static inline float finalLineHeight = 20;  // with the spacing
  static inline int maxLines = 0;
  static inline bool markup = true, useSymbols = true;
  static inline Alignment alignment = Alignment::Left;
  static inline Ref<Label> isMyUILabel;  // whose own symbols are asked

  // A symbol of the label's own at a place, counted in UTF-16 units.
  static std::shared_ptr<FontSymbol> GetMySymbol(const std::string& text, int index, int length);
  // Lower left and upper right corner of each character's cell; for symbols also which cell, and the symbol.
  static void PrintSymbolsPositions(const std::string& text, std::vector<Vector3>& verts,
                                    std::vector<int>& indices,
                                    std::vector<std::shared_ptr<FontSymbol>>& symbols);

  static float GlyphWidth(char32_t character, char32_t before);
  // Of a text whose lines also break at the region's width. `lineStarts` gets the places of those breaks.
  static Vector2 PrintedSize(const std::string& text, std::vector<int>* lineStarts = nullptr);
  // With line breaks where the region ends; false when something did not fit.
  static bool Wrap(const std::string& text, std::string& wrapped, bool keepsAll = false);
  static std::string FitStart(const std::string& text);  // as much of its start as fits into one line
  static std::string FitEnd(const std::string& text);
  static void AlignLine(std::vector<Vector3>& verts, std::size_t from, float lineWidth);
  // Where characters are, for carets and links. Places count UTF-16 units.
  static void CharacterCells(const std::string& text, std::vector<Rect>& cells, std::vector<int>& places);
  static int PlaceAt(const std::string& text,
                     Vector2 point);  // nearest to a point, from the text's upper left
  static Vector2 CaretAt(const std::string& text, int place);
  static std::vector<Rect> Selection(const std::string& text, int from, int to);
};

// Texts of other players, made harmless: no part of it is read as mark-up.
std::string WithoutMarkup(std::string_view text);
