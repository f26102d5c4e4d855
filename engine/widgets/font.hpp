#pragma once
#include "engine/assets/assets.hpp"
#include "engine/common.hpp"
#include "engine/graphics/texture.hpp"
#include "engine/widgets/atlas.hpp"

// A picture that stands for characters of a text. Sprite, size and advance come from the atlas when it is
// checked.
struct FontSymbol {
  std::string sequence, spriteName;
  const Atlas::Entry* entry = nullptr;
  int width = 0, height = 0, offsetX = 0, offsetY = 0, advance = 0;
  bool Validate(const Atlas* atlas);  // false when the atlas has no such sprite
  void MarkAsChanged() { entry = nullptr; }
};

// Letters. A `.font` file names a font file (`file`, `face`) and `more` of them for what that one lacks, or
// an atlas whose sprites are letters, and may list symbols. What none of them has stands as one small sign.
class Font : public Asset {
 public:
  struct Glyph {
    Rect place;  // from the pen on the base line, at the size that was asked for
    Rect uv;
    std::shared_ptr<Texture> texture;  // none: nothing to draw
  };

  std::string name;                                  // "gameFont"
  std::vector<std::shared_ptr<FontSymbol>> symbols;  // used by labels that use symbols
  std::shared_ptr<Atlas> atlas;                      // of the symbols, or of the letters of a bitmap font
  bool IsBitmap() const { return bitmapSize > 0; }

  float Advance(char32_t character, int size) const;  // 0 for characters that take no room
  float Kerning(char32_t before, char32_t character, int size) const;
  float Ascent(int size) const;  // from the top of a line to the base line
  // Drawn when it is first asked for. `outline` is the width of a line around it, which is then all that is
  // drawn.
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
