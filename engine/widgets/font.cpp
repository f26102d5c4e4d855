#include "engine/widgets/font.hpp"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_ADVANCES_H
#include FT_GLYPH_H
#include FT_STROKER_H
#include FT_TRUETYPE_TABLES_H

#include <fstream>
#include <pugixml.hpp>

namespace {

FT_Library Library() {
  static FT_Library library = [] {
    FT_Library made = nullptr;
    if (FT_Init_FreeType(&made)) throw std::runtime_error("FreeType does not start");
    return made;
  }();
  return library;
}

// Where drawn letters are kept, for all fonts. Rows of letters of about the same height fill a page from the
// top.
class GlyphPages {
 public:
  static constexpr int kSide = 2048;

  Rect Add(int width, int height, const std::uint8_t* pixels, std::shared_ptr<Texture>& page) {
    int wide = width + 1, high = height + 1;  // a free pixel between neighbours
    Row* place = nullptr;
    for (auto& row : rows)
      if (row.height >= high && row.height <= high + 4 + high / 4 && row.used + wide <= kSide) {
        place = &row;
        break;
      }
    if (!place) {
      int top = rows.empty() ? 1 : rows.back().top + rows.back().height;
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
  static auto* pages = new GlyphPages;  // stays until the end: fonts of static life use it
  return *pages;
}

bool TakesRoom(char32_t c) {  // joiners, marks of direction and variation do not
  return !((c >= 0x200B && c <= 0x200F) || (c >= 0x2028 && c <= 0x202E) || (c >= 0x2060 && c <= 0x206F) ||
           (c >= 0xFE00 && c <= 0xFE0F) || c == 0xFEFF);
}

constexpr char32_t kFlat = 0x10000;  // characters below have their advance in a plain list

}  // namespace

bool FontSymbol::Validate(const Atlas* atlas) {
  if (entry) return true;
  entry = atlas ? atlas->Find(spriteName) : nullptr;
  if (!entry) return false;
  width = entry->width;
  height = entry->height;
  advance = width;
  return true;
}

struct Font::Face {
  std::string bytes;
  FT_Face face = nullptr;
  float perEm = 1, ascent = 0.88f;
  std::vector<float> advances = std::vector<float>(kFlat, -1.0f);
  std::unordered_map<char32_t, float> rareAdvances;
  std::unordered_map<std::uint64_t, Glyph> glyphs;
  struct Letter {
    const Atlas::Entry* entry;
    float advance;
  };
  std::map<char32_t, Letter> letters;  // of a bitmap font

  ~Face() {
    if (face) FT_Done_Face(face);
  }

  void Open(int index) {
    if (FT_New_Memory_Face(Library(), reinterpret_cast<const FT_Byte*>(bytes.data()),
                           static_cast<FT_Long>(bytes.size()), index, &face))
      throw std::runtime_error("this is no font");
    perEm = static_cast<float>(std::max<int>(face->units_per_EM, 1));
    if (auto* table = static_cast<TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
        table && table->sTypoAscender > table->sTypoDescender)
      ascent = static_cast<float>(table->sTypoAscender) /
               static_cast<float>(table->sTypoAscender - table->sTypoDescender);
  }

  float Measure(char32_t character) const {
    FT_Fixed advance = 0;
    if (!face || FT_Get_Advance(face, FT_Get_Char_Index(face, character), FT_LOAD_NO_SCALE, &advance))
      return 0.5f;
    return static_cast<float>(advance) / perEm;
  }

  Glyph Render(char32_t character, int size, float outline) const {
    Glyph result;
    if (!face || FT_Set_Pixel_Sizes(face, 0, static_cast<FT_UInt>(std::clamp(size, 1, 400)))) return result;
    if (FT_Load_Glyph(face, FT_Get_Char_Index(face, character),
                      outline > 0 ? FT_LOAD_NO_HINTING : FT_LOAD_TARGET_LIGHT))
      return result;
    FT_Glyph glyph = nullptr;
    if (FT_Get_Glyph(face->glyph, &glyph)) return result;
    if (outline > 0 && glyph->format == FT_GLYPH_FORMAT_OUTLINE) {
      FT_Stroker stroker = nullptr;
      if (!FT_Stroker_New(Library(), &stroker)) {
        FT_Stroker_Set(stroker, static_cast<FT_Fixed>(outline * 64), FT_STROKER_LINECAP_ROUND,
                       FT_STROKER_LINEJOIN_ROUND, 0);
        FT_Glyph_StrokeBorder(&glyph, stroker, false, true);
        FT_Stroker_Done(stroker);
      }
    }
    if (!FT_Glyph_To_Bitmap(&glyph, FT_RENDER_MODE_NORMAL, nullptr, true)) {
      auto* drawn = reinterpret_cast<FT_BitmapGlyph>(glyph);
      const FT_Bitmap& bitmap = drawn->bitmap;
      int width = static_cast<int>(bitmap.width), height = static_cast<int>(bitmap.rows);
      if (width > 0 && height > 0 && width < GlyphPages::kSide / 2 && height < GlyphPages::kSide / 2) {
        std::vector<std::uint8_t> pixels(static_cast<std::size_t>(width) * static_cast<std::size_t>(height));
        for (int y = 0; y < height; ++y)
          std::copy_n(bitmap.buffer + y * bitmap.pitch, width,
                      pixels.begin() + static_cast<std::ptrdiff_t>(y) * width);
        result.uv = Pages().Add(width, height, pixels.data(), result.texture);
        result.place = {static_cast<float>(drawn->left), static_cast<float>(drawn->top - height),
                        static_cast<float>(width), static_cast<float>(height)};
      }
    }
    FT_Done_Glyph(glyph);
    return result;
  }
};

Font::Font() : face(std::make_unique<Face>()) {}
Font::~Font() = default;

float Font::Advance(char32_t character, int size) const {
  if (IsBitmap()) {
    auto letter = face->letters.find(character);
    return letter == face->letters.end()
               ? 0
               : letter->second.advance * static_cast<float>(size) / static_cast<float>(bitmapSize);
  }
  float& known = character < kFlat ? face->advances[character]
                                   : face->rareAdvances.try_emplace(character, -1.0f).first->second;
  if (known < 0) known = TakesRoom(character) ? face->Measure(character) : 0;
  return known * static_cast<float>(size);
}

float Font::Kerning(char32_t before, char32_t character, int size) const {
  if (!before || !face->face || !FT_HAS_KERNING(face->face)) return 0;
  FT_Vector kerning{0, 0};
  FT_Get_Kerning(face->face, FT_Get_Char_Index(face->face, before), FT_Get_Char_Index(face->face, character),
                 FT_KERNING_UNSCALED, &kerning);
  return static_cast<float>(kerning.x) / face->perEm * static_cast<float>(size);
}

float Font::Ascent(int size) const { return (IsBitmap() ? 1 : face->ascent) * static_cast<float>(size); }

const Font::Glyph& Font::Draw(char32_t character, int size, float outline) const {
  auto width = static_cast<std::uint64_t>(outline * 4 + 0.5f);
  auto [place, isNew] =
      face->glyphs.try_emplace(character | static_cast<std::uint64_t>(size) << 24 | width << 40);
  if (!isNew || !TakesRoom(character)) return place->second;
  if (IsBitmap()) {
    auto letter = face->letters.find(character);
    if (letter == face->letters.end() || outline > 0) return place->second;
    auto& entry = *letter->second.entry;
    float scale = static_cast<float>(size) / static_cast<float>(bitmapSize);
    // Letters overlap when they are wider than their step.
    float slack = letter->second.advance - static_cast<float>(entry.width);
    place->second = {{slack / 2 * scale, -static_cast<float>(entry.height - bitmapSize) / 2 * scale,
                      static_cast<float>(entry.width) * scale, static_cast<float>(entry.height) * scale},
                     entry.uv,
                     atlas->texture};
  } else {
    place->second = face->Render(character, size, static_cast<float>(width) / 4);
  }
  return place->second;
}

std::shared_ptr<FontSymbol> Font::MatchSymbol(std::u32string_view text, std::size_t at) const {
  for (auto& symbol : symbols) {
    auto sequence = Decode(symbol->sequence);
    if (!sequence.empty() && text.substr(at).starts_with(sequence) && symbol->Validate(atlas.get()))
      return symbol;
  }
  return nullptr;
}

// Files

struct FontReader {
  static std::shared_ptr<Font> Read(std::string bytes) {
    pugi::xml_document xml;
    auto result = xml.load_buffer(bytes.data(), bytes.size());
    if (!result) throw std::runtime_error(result.description());
    auto root = xml.document_element();
    auto font = std::make_shared<Font>();
    font->name = root.attribute("name").value();
    if (auto file = root.attribute("file")) {
      auto data = Assets::Bytes(file.value());
      if (!data) throw std::runtime_error(std::string("there is no font file ") + file.value());
      font->face->bytes = std::move(*data);
      font->face->Open(root.attribute("face").as_int());
    }
    if (auto path = root.attribute("atlas"); path && !(font->atlas = Assets::Find<Atlas>(path.value())))
      throw std::runtime_error(std::string("there is no atlas ") + path.value());
    font->bitmapSize = root.attribute("size").as_int();
    for (auto letter : root.children("letter")) {
      auto character = Decode(letter.attribute("text").value());
      auto* entry = font->atlas ? font->atlas->Find(letter.attribute("sprite").value()) : nullptr;
      if (character.size() != 1 || !entry)
        throw std::runtime_error(std::string("a letter without sprite: ") + letter.attribute("text").value());
      font->face->letters[character[0]] = {
          entry, letter.attribute("advance").as_float(static_cast<float>(entry->width))};
    }
    for (auto symbol : root.children("symbol")) {
      auto made = std::make_shared<FontSymbol>();
      made->sequence = symbol.attribute("text").value();
      made->spriteName = symbol.attribute("sprite").value();
      font->symbols.push_back(std::move(made));
    }
    return font;
  }
};

static const bool isReader = Assets::AddReader<Font>(
    [](const std::string&, std::string bytes) { return FontReader::Read(std::move(bytes)); });

std::shared_ptr<Font> Font::FromFile(const std::string& file, int index) {
  std::ifstream stream(file, std::ios::binary);
  auto font = std::make_shared<Font>();
  font->name = file;
  stream.seekg(0, std::ios::end);
  font->face->bytes.resize(stream ? static_cast<std::size_t>(stream.tellg()) : 0);
  stream.seekg(0);
  stream.read(font->face->bytes.data(), static_cast<std::streamsize>(font->face->bytes.size()));
  font->face->Open(index);
  return font;
}

std::shared_ptr<Font> Font::Default() {
  static std::weak_ptr<Font> known;
  if (auto font = known.lock()) return font;
  auto font = Assets::Find<Font>("UI/Fonts/gameFont.font");
  if (!font) {  // without content, as in tests of the engine alone
    static std::shared_ptr<Font> systems = [] {
      std::shared_ptr<Font> made;
      Guarded("the default font",
              [&] { made = FromFile("/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc", 2); });
      return made ? made : std::make_shared<Font>();
    }();
    font = systems;
  }
  known = font;
  return font;
}
