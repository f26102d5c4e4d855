/*
 * Reads a font file with FreeType and turns its glyphs into alpha bitmaps on textures that all
 * fonts share. Measurements are returned in ems, so callers can scale them to any size, while Draw
 * works at a given pixel size. It loads the glyph, makes it bolder or outlines it on request,
 * renders it and hands the pixels to GlyphPages, which finds a place for them.
 */
#include "engine/widgets/font_file.hpp"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_ADVANCES_H
#include FT_GLYPH_H
#include FT_OUTLINE_H
#include FT_STROKER_H
#include FT_TRUETYPE_TABLES_H

namespace {

FT_Library Library() {
  // If the start fails and throws, the static stays unset and the next call tries again.
  static FT_Library library = [] {
    FT_Library made = nullptr;
    if (FT_Init_FreeType(&made)) throw std::runtime_error("FreeType does not start");
    return made;
  }();
  return library;
}

// Glyph atlas of all fonts. Rows of glyphs of similar height fill a texture from the top.
class GlyphPages {
 public:
  static constexpr int kSide = 2048;

  Rect Add(int width, int height, const std::uint8_t* pixels, std::shared_ptr<Texture>& page) {
    int wide = width + 1, high = height + 1;  // one pixel of padding
    Row* place = nullptr;
    // A row may be a little too high, but not so much that small glyphs waste it: a glyph that
    // needs 20 pixels accepts rows from 20 to 29.
    for (auto& row : rows)
      if (row.height >= high && row.height <= high + 4 + high / 4 && row.used + wide <= kSide) {
        place = &row;
        break;
      }
    if (!place) {
      int top = rows.empty() ? 1 : rows.back().top + rows.back().height;
      // Rows describe the current texture only, so they are dropped with it. Glyphs drawn earlier
      // keep the old texture alive through their own pointers.
      if (!texture || top + high > kSide) {
        texture = std::make_shared<Texture>(kSide, kSide, Texture::Format::Alpha);
        rows.clear();
        top = 1;
      }
      place = &rows.emplace_back(Row{top, high, 1});
    }
    texture->Write(place->used, place->top, width, height, pixels);
    page = texture;
    Rect uv{static_cast<float>(place->used) / kSide, static_cast<float>(place->top) / kSide,
            static_cast<float>(width) / kSide, static_cast<float>(height) / kSide};
    place->used += wide;
    return uv;
  }

 private:
  struct Row {
    int top, height, used;
  };
  std::vector<Row> rows;
  std::shared_ptr<Texture> texture;
};

GlyphPages& Pages() {
  static auto* pages = new GlyphPages;  // never destroyed: static fonts use it
  return *pages;
}

}  // namespace

struct FontFile::Face {
  // FreeType reads from these bytes without copying them, so they must stay in place until
  // FT_Done_Face has run. The destructor's body runs before members are destroyed, which ensures
  // that.
  std::string bytes;
  FT_Face face = nullptr;
  float perEm = 1;
  ~Face() {
    if (face) FT_Done_Face(face);
  }
};

FontFile::FontFile(std::string bytes, int index) : face(std::make_unique<Face>()) {
  face->bytes = std::move(bytes);
  if (FT_New_Memory_Face(Library(), reinterpret_cast<const FT_Byte*>(face->bytes.data()),
                         static_cast<FT_Long>(face->bytes.size()), index, &face->face))
    throw std::runtime_error("this is no font");
  // Fonts that cannot be scaled may report 0 here, and the value is used as a divisor.
  face->perEm = static_cast<float>(std::max<int>(face->face->units_per_EM, 1));
  hasKerning = FT_HAS_KERNING(face->face);
  // With an ascender of 880 and a descender of -120 the ascent is 0.88. Without a usable table the
  // default stays.
  if (auto* table = static_cast<TT_OS2*>(FT_Get_Sfnt_Table(face->face, FT_SFNT_OS2));
      table && table->sTypoAscender > table->sTypoDescender)
    ascent = static_cast<float>(table->sTypoAscender) /
             static_cast<float>(table->sTypoAscender - table->sTypoDescender);
}
FontFile::~FontFile() = default;

static const bool isReader = Assets::AddReader<FontFile>(
    [](const std::string&, std::string bytes) { return std::make_shared<FontFile>(std::move(bytes)); });

bool FontFile::Has(char32_t character) const { return FT_Get_Char_Index(face->face, character) != 0; }

float FontFile::Advance(char32_t character) const {
  FT_Fixed advance = 0;
  // FreeType returns nonzero on failure. Unscaled advances are in font units: 600 of 1000 per em
  // gives 0.6.
  if (FT_Get_Advance(face->face, FT_Get_Char_Index(face->face, character), FT_LOAD_NO_SCALE, &advance))
    return 0.5f;
  return static_cast<float>(advance) / face->perEm;
}

float FontFile::Kerning(char32_t before, char32_t character) const {
  FT_Vector kerning{0, 0};
  FT_Get_Kerning(face->face, FT_Get_Char_Index(face->face, before), FT_Get_Char_Index(face->face, character),
                 FT_KERNING_UNSCALED, &kerning);
  return static_cast<float>(kerning.x) / face->perEm;
}

Font::Glyph FontFile::Draw(char32_t character, int size, float outline, float bolder) const {
  Font::Glyph result;
  // Sizes beyond 1 to 400 are drawn at the nearer limit. On failure, here and below, the glyph has
  // no texture.
  if (FT_Set_Pixel_Sizes(face->face, 0, static_cast<FT_UInt>(std::clamp(size, 1, 400)))) return result;
  if (FT_Load_Glyph(face->face, FT_Get_Char_Index(face->face, character),
                    outline > 0 ? FT_LOAD_NO_HINTING : FT_LOAD_TARGET_LIGHT))
    return result;
  if (bolder > 0 && face->face->glyph->format == FT_GLYPH_FORMAT_OUTLINE) {
    // FreeType counts in 64ths of a pixel: 0.125 ems at size 16 are 2 pixels, or 128. Emboldening
    // grows the shape to the right and upwards, so it is moved back by half.
    const auto width = static_cast<FT_Pos>(bolder * static_cast<float>(size) * 64);
    FT_Outline_Embolden(&face->face->glyph->outline, width);
    FT_Outline_Translate(&face->face->glyph->outline, -width / 2, -width / 2);
  }
  FT_Glyph glyph = nullptr;
  if (FT_Get_Glyph(face->face->glyph, &glyph)) return result;
  if (outline > 0 && glyph->format == FT_GLYPH_FORMAT_OUTLINE) {
    FT_Stroker stroker = nullptr;
    if (!FT_Stroker_New(Library(), &stroker)) {
      FT_Stroker_Set(stroker, static_cast<FT_Fixed>(outline * 64), FT_STROKER_LINECAP_ROUND,
                     FT_STROKER_LINEJOIN_ROUND, 0);
      // Takes the outer border, so the result is the whole grown letter. The last argument frees
      // the old glyph and puts the new one in its place.
      FT_Glyph_StrokeBorder(&glyph, stroker, false, true);
      FT_Stroker_Done(stroker);
    }
  }
  // Replaces the glyph in the same way; if it fails, the old one remains and is still released
  // below.
  if (!FT_Glyph_To_Bitmap(&glyph, FT_RENDER_MODE_NORMAL, nullptr, true)) {
    auto* drawn = reinterpret_cast<FT_BitmapGlyph>(glyph);
    const FT_Bitmap& bitmap = drawn->bitmap;
    int width = static_cast<int>(bitmap.width), height = static_cast<int>(bitmap.rows);
    // A space has no pixels and takes no room. The upper limit ensures that a glyph fits on a new
    // page.
    if (width > 0 && height > 0 && width < GlyphPages::kSide / 2 && height < GlyphPages::kSide / 2) {
      std::vector<std::uint8_t> pixels(static_cast<std::size_t>(width) * static_cast<std::size_t>(height));
      // Rows of the bitmap may be padded to `pitch` bytes, so they are copied one by one.
      for (int y = 0; y < height; ++y)
        std::copy_n(bitmap.buffer + y * bitmap.pitch, width,
                    pixels.begin() + static_cast<std::ptrdiff_t>(y) * width);
      result.uv = Pages().Add(width, height, pixels.data(), result.texture);
      // `top` is measured upwards from the baseline: a letter with a top of 15 and a height of 20
      // starts at -5.
      result.place = {static_cast<float>(drawn->left), static_cast<float>(drawn->top - height),
                      static_cast<float>(width), static_cast<float>(height)};
    }
  }
  FT_Done_Glyph(glyph);
  return result;
}
