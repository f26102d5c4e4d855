/*
 * Measures and draws the characters of labels, either from a font file with fallbacks or from an
 * atlas of letter sprites. `Font::Face` caches what was worked out: advances in ems for each
 * character, and glyphs for each character, size and outline. FontReader builds a font from the
 * XML of an asset, while FromFile takes a font file directly and Default picks one for general
 * use.
 */
#include "engine/widgets/font.hpp"

#include <fstream>
#include <pugixml.hpp>

#include "engine/widgets/font_file.hpp"

namespace {

bool HasWidth(char32_t c) {  // false for joiners, bidi marks, variations, skin tones
  return !((c >= 0x200B && c <= 0x200F) || (c >= 0x2028 && c <= 0x202E) || (c >= 0x2060 && c <= 0x206F) ||
           (c >= 0xFE00 && c <= 0xFE0F) || c == 0xFEFF || (c >= 0x1F3FB && c <= 0x1F3FF) ||
           (c >= 0xE0000 && c <= 0xE0FFF));
}

constexpr char32_t kFlat = 0x10000;  // advances of characters below are in an array
constexpr char32_t kUnknown = U'▫';  // for characters in no font

}  // namespace

bool FontSymbol::Validate(const Atlas* atlas) {
  // A found entry is kept until MarkAsChanged clears it; a failed search is repeated on the next
  // call.
  if (entry) return true;
  entry = atlas ? atlas->Find(spriteName) : nullptr;
  if (!entry) return false;
  width = entry->width;
  height = entry->height;
  advance = width;
  return true;
}

struct Font::Face {
  // -1 means not measured yet, since 0 is a real result for characters without width.
  std::vector<float> advances = std::vector<float>(kFlat, -1.0f);
  std::unordered_map<char32_t, float> rareAdvances;
  std::unordered_map<std::uint64_t, Glyph> glyphs;
  struct Letter {
    const Atlas::Entry* entry;
    float advance;
  };
  std::map<char32_t, Letter> letters;  // only for bitmap fonts

  struct File {
    std::string path;
    float bolder = 0;  // in ems
    std::shared_ptr<FontFile> file;
  };
  std::vector<File> files;  // in order of fallback; all but the first are loaded on first use

  bool HasFile() const { return !files.empty() && files[0].file; }

  // Returns the font file that has the character, and the character to draw.
  std::pair<const File*, char32_t> Find(char32_t character) {
    // The first file that has the character wins, so a fallback is loaded only when a character is
    // missing from all files before it.
    for (auto& each : files) {
      if (!each.file && !each.path.empty()) {
        RunGuarded(each.path, [&] { each.file = Assets::Load<FontFile>(each.path); });
        each.path.clear();  // tries only once
      }
      if (each.file && each.file->Has(character)) return {&each, character};
    }
    return {&files[0], kUnknown};
  }

  float Measure(char32_t character) {
    // Without a font file, text still gets a layout, with half an em per character.
    if (!HasFile()) return 0.5f;
    const auto [by, as] = Find(character);
    return by->file->Advance(as);
  }
};

Font::Font() : face(std::make_unique<Face>()) {}
Font::~Font() = default;

float Font::Advance(char32_t character, int size) const {
  if (IsBitmap()) {
    auto letter = face->letters.find(character);
    // Advances of letters are in pixels at `bitmapSize`: 12 in a font of size 24 becomes 6 at size
    // 12.
    return letter == face->letters.end()
               ? 0
               : letter->second.advance * static_cast<float>(size) / static_cast<float>(bitmapSize);
  }
  // A reference into the cache, so the assignment below stores the result for all sizes. An
  // advance of 0.5 ems gives 10 at size 20.
  float& known = character < kFlat ? face->advances[character]
                                   : face->rareAdvances.try_emplace(character, -1.0f).first->second;
  if (known < 0) known = HasWidth(character) ? face->Measure(character) : 0;
  return known * static_cast<float>(size);
}

float Font::Kerning(char32_t before, char32_t character, int size) const {
  // Pairs are looked up in the first file only; `before` is 0 where no character precedes.
  return before && face->HasFile() && face->files[0].file->hasKerning
             ? face->files[0].file->Kerning(before, character) * static_cast<float>(size)
             : 0;
}

float Font::Ascent(int size) const {
  constexpr float kUsual = 0.88f;
  const float ems = IsBitmap() ? 1 : face->HasFile() ? face->files[0].file->ascent : kUsual;
  return ems * static_cast<float>(size);
}

const Font::Glyph& Font::Draw(char32_t character, int size, float outline) const {
  // Outlines are rounded to quarters to limit the number of cached glyphs: 1.3 becomes 5, which is
  // drawn as 1.25.
  auto width = static_cast<std::uint64_t>(outline * 4 + 0.5f);
  // The key holds the character in the low 24 bits, the size from bit 24 and the outline from bit
  // 40, so a size must stay below 65536 to keep clear of the outline.
  auto [place, isNew] =
      face->glyphs.try_emplace(character | static_cast<std::uint64_t>(size) << 24 | width << 40);
  // An empty glyph stays in the cache as well, so a character that cannot be drawn is not tried
  // again. The returned reference survives later insertions, as an unordered_map does not move its
  // elements.
  if (!isNew || !HasWidth(character)) return place->second;
  if (IsBitmap()) {
    auto letter = face->letters.find(character);
    if (letter == face->letters.end() || outline > 0) return place->second;
    auto& entry = *letter->second.entry;
    float scale = static_cast<float>(size) / static_cast<float>(bitmapSize);
    // Letters overlap when wider than their advance.
    float slack = letter->second.advance - static_cast<float>(entry.width);
    // Centres the sprite on its advance and on the font size. At full size, a sprite 20 wide with
    // an advance of 16 starts 2 left of the pen; one 32 high in a font of size 24 reaches from -4
    // to 28.
    place->second = {{slack / 2 * scale, -static_cast<float>(entry.height - bitmapSize) / 2 * scale,
                      static_cast<float>(entry.width) * scale, static_cast<float>(entry.height) * scale},
                     entry.uv,
                     atlas->texture};
  } else if (face->HasFile()) {
    const auto [by, as] = face->Find(character);
    place->second = by->file->Draw(as, size, static_cast<float>(width) / 4, by->bolder);
  }
  return place->second;
}

std::shared_ptr<FontSymbol> Font::MatchSymbol(std::u32string_view text, std::size_t at) const {
  for (auto& symbol : symbols) {
    // An empty sequence would match everywhere and is passed over. The first match in the list
    // wins, so a longer sequence must stand before a shorter one that it starts with. `at` must
    // not exceed the length of the text, or substr throws.
    auto sequence = Decode(symbol->sequence);
    if (!sequence.empty() && text.substr(at).starts_with(sequence) && symbol->Validate(atlas.get()))
      return symbol;
  }
  return nullptr;
}

// Font files

struct FontReader {
  static std::shared_ptr<Font> Read(std::string bytes) {
    pugi::xml_document xml;
    auto result = xml.load_buffer(bytes.data(), bytes.size());
    if (!result) throw std::runtime_error(result.description());
    auto root = xml.document_element();
    auto font = std::make_shared<Font>();
    font->name = root.attribute("name").value();
    if (auto file = root.attribute("file")) {
      auto first = Assets::Load<FontFile>(file.value());
      if (!first) throw std::runtime_error(std::string("there is no font file ") + file.value());
      // Unlike the fallbacks, the first file must load at once, because HasFile, Ascent and
      // Kerning rely on it.
      font->face->files.push_back({{}, 0, std::move(first)});
      for (auto more : root.children("more"))
        font->face->files.push_back(
            {more.attribute("file").value(), more.attribute("bolder").as_float(), nullptr});
    }
    if (auto path = root.attribute("atlas"); path && !(font->atlas = Assets::Find<Atlas>(path.value())))
      throw std::runtime_error(std::string("there is no atlas ") + path.value());
    // Stays 0 without the attribute, which makes this a font that draws from files.
    font->bitmapSize = root.attribute("size").as_int();
    for (auto letter : root.children("letter")) {
      auto character = Decode(letter.attribute("text").value());
      auto* entry = font->atlas ? font->atlas->Find(letter.attribute("sprite").value()) : nullptr;
      if (character.size() != 1 || !entry)
        throw std::runtime_error(std::string("a letter without sprite: ") + letter.attribute("text").value());
      // Without an `advance` attribute, a letter advances by the width of its sprite.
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
  // A file that does not open gives no bytes, and the constructor of FontFile then throws.
  std::string bytes(stream ? static_cast<std::size_t>(stream.tellg()) : 0, 0);
  stream.seekg(0);
  stream.read(bytes.data(), static_cast<std::streamsize>(bytes.size()));
  font->face->files.push_back({{}, 0, std::make_shared<FontFile>(std::move(bytes), index)});
  return font;
}

std::shared_ptr<Font> Font::Default() {
  // Held weakly, so the font can be released with its last user and is then looked up anew.
  static std::weak_ptr<Font> known;
  if (auto font = known.lock()) return font;
  auto font = Assets::Find<Font>("UI/Fonts/gameFont.font");
  if (!font) {  // no game content, as in engine tests
    static std::shared_ptr<Font> systems = [] {
      std::shared_ptr<Font> made;
      RunGuarded("the default font",
                 [&] { made = FromFile("/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc", 2); });
      // An empty font still measures text but draws nothing.
      return made ? made : std::make_shared<Font>();
    }();
    font = systems;
  }
  known = font;
  return font;
}
