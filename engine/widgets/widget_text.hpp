#pragma once
#include "engine/widgets/font.hpp"

class Label;

ENUM(Alignment, Automatic, Left, Center, Right, Justified);

// Layout settings, loaded from one label at a time by Label::UpdateWidgetText. Symbols come from the font if
// `useSymbols` is on and it has any, else from the label.
class WidgetText {
 public:
  static inline std::shared_ptr<Font> font;
  static inline int fontSize = 20;
  static inline float fontScale = 1;
  static inline float regionWidth = 1e6f, regionHeight = 1e6f;
  static inline float spacingX = 0, spacingY = 0;
  static inline float finalLineHeight = 20;  // includes the spacing
  static inline int maxLines = 0;
  static inline bool markup = true, useSymbols = true;
  static inline Alignment alignment = Alignment::Left;
  static inline Ref<Label> isMyUILabel;  // source of symbols, if set

  // The label's symbol at `index`, in UTF-16 units.
  static std::shared_ptr<FontSymbol> GetMySymbol(const std::string& text, int index, int length);
  // Lower left and upper right corner of each character's cell; for symbols also cell index and symbol.
  static void PrintSymbolsPositions(const std::string& text, std::vector<Vector3>& verts,
                                    std::vector<int>& indices,
                                    std::vector<std::shared_ptr<FontSymbol>>& symbols);

  static float GlyphWidth(char32_t character, char32_t before);
  // Size of the text, wrapped at the region's width. `lineStarts` gets 0 and the wrap positions.
  static Vector2 PrintedSize(const std::string& text, std::vector<int>* lineStarts = nullptr);
  // Adds line breaks at the region's width; false if something did not fit.
  static bool Wrap(const std::string& text, std::string& wrapped, bool keepsAll = false);
  static std::string FittingStart(const std::string& text);  // the start that fits into one line
  static std::string FittingEnd(const std::string& text);
  static void AlignLine(std::vector<Vector3>& verts, std::size_t from, float lineWidth);
  // Character positions, for input fields. Places are in UTF-16 units.
  static void CharacterCells(const std::string& text, std::vector<Rect>& cells, std::vector<int>& places);
  static int IndexAtPoint(const std::string& text,
                          Vector2 point);  // nearest to `point`, relative to the text's upper left
  static Vector2 CaretAt(const std::string& text, int place);
  static std::vector<Rect> Selection(const std::string& text, int from, int to);
};

// Escapes a text of other players, so that none of it is read as mark-up.
std::string EscapeMarkup(std::string_view text);
