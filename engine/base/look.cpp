#include "engine/base/look.hpp"

#include <wctype.h>

#include <algorithm>

#include "engine/base/text.hpp"

namespace {

struct Range {
  char32_t first, last, plain;
};
// Full-width, half-width and circled letters: the range, and the plain form of its first letter.
constexpr Range kDressed[] = {{0xff01, 0xff5e, '!'},    {0xffa1, 0xffbe, 0x3131}, {0xffc2, 0xffc7, 0x314f},
                              {0xffca, 0xffcf, 0x3155}, {0xffd2, 0xffd7, 0x315b}, {0xffda, 0xffdc, 0x3161},
                              {0x24d0, 0x24e9, 'a'}};

// Groups of characters that look alike in the game's fonts. The first of a group replaces the others: small
// letters that look like it, or whose capitals do. Capitals are listed if they resemble another letter, and
// escapes are used where an editor would normalise the character.
constexpr std::u32string_view kAlike =
    U" aαаɑ bвΒьƅʙℬ cсϲℂℭ dԁⅆ eеΕҽℯⅇ℮ gɡɢԍℊ hнһΗʜℋℌℍℎ iіιɩɪ\u1fbeͺℹⅈⅰ jјϳⅉ kкκϰĸ lӏʟℓℐℑℒ mмμµϻʍℳ nΝɴℕ"
    U" oоοℴ pрρϱℙ qԛℚ rгΓʀℛℜℝ sѕ tтτ uυʋ vνѵⅴ wԝѡ xхχ×ⅹ yуүΥγɣʏϒℽỿ zζℤℨ àὰ áά\u1f71 âȃ ãᾶ āᾱ ăǎӑᾰ äӓ ąᾳ"
    U" èѐὲ éέ\u1f73 êȇ ĕěӗ ëё ìὶ íί\u1f77 îȋ ĩῖ īῑ ĭǐῐ ïϊї ḯΐ\u1fd3 òὸ óό\u1f79 ôȏ ŏǒ öӧ ùὺ úύ\u1f7b ûȗ"
    U" ũῦṵ ūῡ ŭǔῠ üϋ ǜῢ ǘΰ\u1fe3 ýΎ\u1feb ÿӱΫ ȳӯῩ ή\u1f75 ώ\u1f7d çҫ ğǧ ḱќ ŕѓ şșṣ ţțṭ æӕ ßβϐ ðđɖ þϸƿ ħћ"
    U" əǝә ɛεԑϵєℇ ɔͻ ηƞ θϑѳөɵ λʌ πпϖ σʃ φϕɸф ψѱ иͷ э϶ 3зʒȝӡɜ 5ƽ 6б 8ȣ -‐‑‒–⁃˗ —―─━ー一ㅡ |ǀ¦│┃丨ㅣ"
    U" '‘’‛′‵`´ʹʻʼʽʾˈˊˋ\u0374΄᾽᾿\u1fef\u1ffd῾ \"“”‟″‶ʺ˝ˮ˶〃 .․ ,‚¸ :ː˸⁚ ;\u037e !ǃ /⁁⁄╱〳 ~˜῀⁓〜"
    U" ·•‧・･\u0387 ニ二 ハ八 カ力 ロ口囗 タ夕 エ工 ト卜 ヘへ ベべ ペぺ ノ丿 イ亻";

// Regular forms of the CJK compatibility ideographs, which begin at U+F900.
constexpr char32_t kFirstTwice = 0xf900;
constexpr std::u32string_view kOnce =
    U"豈更車賈滑串句龜龜契金喇奈懶癩羅蘿螺裸邏樂洛烙珞落酪駱亂卵欄爛蘭鸞嵐濫藍襤拉臘蠟廊朗浪狼郎來冷勞擄櫓爐"
    U"盧老蘆虜路露魯鷺碌祿綠菉錄鹿論壟弄籠聾牢磊賂雷壘屢樓淚漏累縷陋勒肋凜凌稜綾菱陵讀拏樂諾丹寧怒率異北磻便"
    U"復不泌數索參塞省葉說殺辰沈拾若掠略亮兩凉梁糧良諒量勵呂女廬旅濾礪閭驪麗黎力曆歷轢年憐戀撚漣煉璉秊練聯輦"
    U"蓮連鍊列劣咽烈裂說廉念捻殮簾獵令囹寧嶺怜玲瑩羚聆鈴零靈領例禮醴隸惡了僚寮尿料樂燎療蓼遼龍暈阮劉杻柳流溜"
    U"琉留硫紐類六戮陸倫崙淪輪律慄栗率隆利吏履易李梨泥理痢罹裏裡里離匿溺吝燐璘藺隣鱗麟林淋臨立笠粒狀炙識什茶"
    U"刺切度拓糖宅洞暴輻行降見廓兀嗀﨎﨏塚﨑晴﨓﨔凞猪益礼神祥福靖精羽﨟蘒﨡諸﨣﨤逸都﨧﨨﨩飯飼館鶴郞隷侮僧"
    U"免勉勤卑喝嘆器塀墨層屮悔慨憎懲敏既暑梅海渚漢煮爫琢碑社祉祈祐祖祝禍禎穀突節練縉繁署者臭艹艹著褐視謁謹賓"
    U"贈辶逸難響頻恵𤋮舘";

char32_t Small(char32_t letter) {  // lower case, in every alphabet
  static const locale_t anyLetters = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  if (letter == U'ς') return U'σ';  // final sigma
  if (letter == U'ı') return U'i';  // i and ı have the same capital
  return anyLetters ? towlower_l(static_cast<wint_t>(letter), anyLetters) : letter;
}

char32_t Plain(char32_t letter) {
  if (letter >= kFirstTwice && letter < kFirstTwice + kOnce.size()) return kOnce[letter - kFirstTwice];
  if (kAlike.find(letter) == kAlike.npos) letter = Small(letter);
  for (auto& range : kDressed)
    if (letter >= range.first && letter <= range.last) letter = range.plain + letter - range.first;
  const auto at = letter == ' ' ? kAlike.npos : kAlike.find(letter);
  return at == kAlike.npos ? letter : kAlike[kAlike.rfind(' ', at) + 1];
}

}  // namespace

std::string LowerUnicode(std::string_view text) {
  auto letters = Decode(text);
  std::ranges::transform(letters, letters.begin(), Small);
  return Encode(letters);
}

std::string SearchKey(std::string_view text) { return Replace(LowerUnicode(text), "’", "'"); }

std::string LookalikeKey(std::string_view name) {
  auto look = Decode(name);
  std::ranges::transform(look, look.begin(), Plain);
  // Capital I is now an i, but looks like l: so i and l both become I.
  return Replace(Replace(Encode(look), "i", "I"), "l", "I");
}
