#pragma once
// The letters of one font file, each as it is drawn.
#include "engine/widgets/font.hpp"

class FontFile : public Asset {
 public:
  explicit FontFile(std::string bytes, int face = 0);  // throws when these are no font
  ~FontFile() override;

  bool Has(char32_t character) const;
  // In ems:
  float ascent = 0.88f;  // from the top of a line to the base line
  bool hasKerning = false;
  float Advance(char32_t character) const;
  float Kerning(char32_t before, char32_t character) const;
  // `outline` is the width of a line around the letter, which is then all that is drawn; `bolder` is in ems.
  Font::Glyph Draw(char32_t character, int size, float outline, float bolder) const;

 private:
  struct Face;
  std::unique_ptr<Face> face;
};
