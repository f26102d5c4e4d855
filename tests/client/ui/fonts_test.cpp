/*
 * Checks the fonts of the built content and the rules for names. Two tests ask the font files
 * whether showable characters have a glyph and whether typed quotation marks are narrow. Another
 * draws the letters allowed in names and compares their pixels, so that letters which look the
 * same also share a LookalikeKey. The last tries allowed and refused names. The fonts come from
 * the build folder, so the content has to be built first.
 */
#include <gtest/gtest.h>

#include <clocale>
#include <cwctype>

#include "engine/base/signs.hpp"
#include "engine/base/text.hpp"
#include "engine/widgets/font_file.hpp"
#include "server/core/checks.hpp"
#include "tools/build/build.hpp"

namespace {

constexpr std::size_t kLongest = 12;

bool IsAssigned(char32_t character) {
  // Made once and kept. Naming C.UTF-8 makes the answer independent of the locale that the process
  // uses.
  static const locale_t locale = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  return iswprint_l(static_cast<wint_t>(character), locale);
}

// These have no picture of their own, they only choose how the character before them looks, so a
// font may lack them.
bool IsVariationSelector(char32_t character) { return character >= 0xfe00 && character <= 0xfe0f; }

}  // namespace

TEST(Fonts, CoverEveryReadableCharacter) {
  for (std::vector<const char*> files : {std::vector{"regular.otf", "european.ttf", "asian.otf"},
                                         {"bold.otf", "europeanBold.ttf", "asian.otf"}}) {
    std::vector<std::unique_ptr<FontFile>> fonts;
    for (const char* file : files) {
      const std::string bytes = Build::Read("build/content/assets/UI/Fonts/" + std::string(file));
      // The licence's name is stored in UTF-16, with a zero byte before each letter. The length,
      // 17 characters of 2 bytes, has to be given: without it the view would end at the first zero
      // byte, and an empty text is found in any file.
      EXPECT_NE(bytes.find(std::string_view("\0O\0p\0e\0n\0 \0F\0o\0n\0t\0 \0L\0i\0c\0e\0n\0s\0e", 34)),
                bytes.npos)
          << file << " goes out without its licence";
      fonts.push_back(std::make_unique<FontFile>(bytes));
    }
    // Collects all gaps, so that one failure shows the full list. One font of the set is enough to
    // cover a character.
    std::string lacking;
    for (char32_t character = '!'; character < 0x20000; ++character)
      if (const std::string name = Encode({&character, 1});
          CanBeShown(name) && IsAssigned(character) && !IsVariationSelector(character) &&
          std::ranges::none_of(fonts, [=](auto& font) { return font->Has(character); }))
        lacking += Format("{0:X} ", static_cast<int>(character));
    EXPECT_EQ(lacking, "");
  }
}

TEST(Fonts, SignsThatPhonesTypeAreAsNarrowAsLetters) {
  for (std::vector<const char*> files :
       {std::vector{"regular.otf", "european.ttf"}, {"bold.otf", "europeanBold.ttf"}})
    for (char32_t sign : std::u32string_view(U"‘’“”·"))
      for (const char* file : files)
        if (const FontFile font(Build::Read("build/content/assets/UI/Fonts/" + std::string(file)));
            font.Has(sign)) {
          EXPECT_LT(font.Advance(sign), 0.5f) << Encode({&sign, 1}) << " in " << file;
          // Only the first font that has the sign is measured.
          break;
        }
}

TEST(Fonts, IdenticalGlyphsCountAsTheSameCharacterInNames) {
  constexpr int kSize = 40;
  constexpr char32_t kAsia = 0x2e80;
  const FontFile font(Build::Read("build/content/assets/UI/Fonts/european.ttf"));
  std::vector<std::pair<std::string, Font::Glyph>> letters;
  for (char32_t character = '!'; character < kAsia; ++character)
    if (const std::string name = Encode({&character, 1});
        font.Has(character) && Server::IsAllowedName(name, 1))
      letters.emplace_back(name, font.Draw(character, kSize, 0, 0));
  // All letters are drawn before a page is read, as glyphs share pages and an earlier picture
  // could lack later ones.
  std::map<Texture*, Picture> pages;
  std::map<std::string, std::string> first;  // glyph pixels -> the first character with them
  for (auto& [name, glyph] : letters) {
    if (!glyph.texture) continue;
    auto& page = pages[glyph.texture.get()];
    if (!page.width) page = glyph.texture->Read();
    // Turns a fraction of the page into pixels: 0.25 of a page 512 wide is 128. Without rounding,
    // a tiny float error could give 127.
    const int left = std::lround(glyph.uv.x * page.width), top = std::lround(glyph.uv.y * page.height);
    // The place is part of the key, so a mark high in the line differs from the same mark at its
    // foot.
    std::string drawn = Format("{0} {1} {2} ", glyph.place.x, glyph.place.y, glyph.place.width);
    for (int y = 0; y < glyph.place.height; ++y)
      for (int x = 0; x < glyph.place.width; ++x) drawn += static_cast<char>(page.At(left + x, top + y)[3]);
    // For pixels not met before, the twin is the letter itself and the comparison holds trivially.
    const std::string& twin = first.try_emplace(drawn, name).first->second;
    EXPECT_EQ(LookalikeKey(name), LookalikeKey(twin)) << name << " and " << twin;
  }
}

TEST(Fonts, NamesMayHaveLettersOfManyLanguagesButNoSymbols) {
  // "Dancing News" has exactly 12 characters, which is still allowed.
  for (const char* name :
       {"Łukasz", "Šárka", "Oğuz", "Nguyễn", "Győző", "Ștefan", "김민지", "Їжачок", "Γιάννης", "臺灣人",
        "さくら", "渡邊", "O'Neil-2", "Newton", "Adminka", "GRN", "Dancing News", "夏日Festival"})
    EXPECT_TRUE(Server::IsAllowedName(name, kLongest)) << name;
  // The second name piles three accents on one letter, and the fifth hides a wide space between
  // its letters.
  for (const char* name : {"Ada😀", "e\u0301\u0301\u0301", "สมชาย", "[b]", "a\u3000b", "★", ""})
    EXPECT_FALSE(Server::IsAllowedName(name, kLongest)) << name;
}
