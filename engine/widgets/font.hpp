#pragma once
#include "engine/assets/assets.hpp"
#include "engine/common.hpp"
#include "engine/graphics/texture.hpp"
#include "engine/widgets/atlas.hpp"

// A sprite that replaces characters of a text. Validate fills in entry, size and advance from the atlas.
struct FontSymbol {
  std::string sequence, spriteName;
  const Atlas::Entry* entry = nullptr;
  int width = 0, height = 0, offsetX = 0, offsetY = 0, advance = 0;
  bool Validate(const Atlas* atlas);  // false when the atlas has no such sprite
  void MarkAsChanged() { entry = nullptr; }
};

// A `.font` file names a font file (`file`) and fallbacks (`more`), or an atlas of letter sprites, and may
// list symbols. Characters that no font file has are drawn as a small square.
class Font : public Asset {
 public:
  struct Glyph {
    Rect place;  // from the pen on the baseline, at the requested size
    Rect uv;
    std::shared_ptr<Texture> texture;  // null: nothing to draw
  };

  std::string name;                                  // "gameFont"
  std::vector<std::shared_ptr<FontSymbol>> symbols;  // for labels with `useSymbols`
  std::shared_ptr<Atlas> atlas;                      // with the symbols, or a bitmap font's letters
  bool IsBitmap() const { return bitmapSize > 0; }

  float Advance(char32_t character, int size) const;  // 0 for zero-width characters
  float Kerning(char32_t before, char32_t character, int size) const;
  float Ascent(int size) const;  // from a line's top to its baseline
  // Rasterised on first use. `outline` grows the shape by that width, to be drawn behind the letter.
  const Glyph& Draw(char32_t character, int size, float outline = 0) const;
  std::shared_ptr<FontSymbol> MatchSymbol(std::u32string_view text, std::size_t at) const;

  static std::shared_ptr<Font> Default();
  static std::shared_ptr<Font> FromFile(const std::string& file, int face = 0);

  Font();
  ~Font() override;

 private:
  friend struct FontReader;
  struct Face;
  std::unique_ptr<Face> face;
  int bitmapSize = 0;
};
