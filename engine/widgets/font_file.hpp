#pragma once
// One font file. Rasterises its glyphs.
#include "engine/widgets/font.hpp"

class FontFile : public Asset {
 public:
  explicit FontFile(std::string bytes, int face = 0);  // throws if `bytes` is no font
  ~FontFile() override;

  bool Has(char32_t character) const;
  // Lengths in ems:
  float ascent = 0.88f;  // from a line's top to its baseline
  bool hasKerning = false;
  float Advance(char32_t character) const;
  float Kerning(char32_t before, char32_t character) const;
  // `outline` grows the letter by that width, in pixels; `bolder` is in ems.
  Font::Glyph Draw(char32_t character, int size, float outline, float bolder) const;

 private:
  struct Face;
  std::unique_ptr<Face> face;
};
