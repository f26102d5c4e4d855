#include "server/core/checks.hpp"

#include <cmath>

#include "engine/base/signs.hpp"
#include "engine/base/text.hpp"
#include "server/core/handlers.hpp"
#include "server/core/results.hpp"

namespace Server {

namespace {

struct Range {
  char32_t first, last;
};

// Controls, fillers, direction marks and other invisible characters; U+FFFD stands for damaged bytes.
constexpr Range kUnseen[] = {{0, 0x1f},        {0x7f, 0x9f},     {0xad, 0xad},     {0x34f, 0x34f},
                             {0x61c, 0x61c},   {0x115f, 0x1160}, {0x17b4, 0x17b5}, {0x180b, 0x180f},
                             {0x200b, 0x200f}, {0x2028, 0x202e}, {0x2060, 0x206f}, {0x3164, 0x3164},
                             {0xfeff, 0xfeff}, {0xffa0, 0xffa0}, {0xfff0, 0xffff}, {0xe0000, 0xe0fff}};
constexpr Range kJoiners[] = {{0x200c, 0x200d}};
constexpr std::size_t kMostJoined = 3;  // joiners in a family emoji

bool IsIn(std::span<const Range> ranges, char32_t character) {
  return std::ranges::any_of(
      ranges, [=](Range range) { return character >= range.first && character <= range.last; });
}

// Names reserved for the game. Those in `kOffices` may not even be one word of a longer name.
constexpr std::string_view kOffices[] = {"admin", "administrator", "gamemaster",
                                         "gm",    "moderator",     "tamboree"},
                           kSignatures[] = {"festival", "helpdesk", "news",    "official",
                                            "server",   "staff",    "support", "system"};

// Characters that end a Latin word: symbols, and Asian letters, which count as words.
constexpr Range kAroundWords[] = {{0, '@'}, {'[', '`'}, {'{', 0xbf}, {0x2b0, 0x2ff}, {0x2000, 0x10ffff}},
                kWordsOfAsia[] = {{0x3040, 0xffdc}};

bool IsReservedLook(std::string_view look) {
  const auto isOneOf = [](std::span<const std::string_view> reserved, std::string_view look) {
    return std::ranges::any_of(reserved, [&](auto word) { return LookalikeKey(word) == look; });
  };
  std::u32string signs = Decode(look);
  const bool saysMore = std::ranges::any_of(signs, [](char32_t sign) { return IsIn(kWordsOfAsia, sign); });
  std::ranges::replace_if(signs, [](char32_t sign) { return IsIn(kAroundWords, sign); }, U' ');
  const std::string latin = Encode(signs), letters = Replace(latin, " ", "");
  auto words = Split(latin, ' ');
  std::erase(words, "");
  if (isOneOf(kOffices, letters) ||
      std::ranges::any_of(words, [&](auto word) { return isOneOf(kOffices, word); }))
    return true;
  return !words.empty() && !saysMore &&
         (isOneOf(kSignatures, letters) ||
          std::ranges::all_of(words, [&](auto word) { return isOneOf(kSignatures, word); }));
}

bool IsReserved(std::string_view name) {
  const std::string look = LookalikeKey(name);
  // Lookalikes such as "Adm1n", "Tarnboree" and "Nevvs". In capitals, RN does not look like M.
  std::string misread = LookalikeKey(Replace(std::string(name), "RN", "R-N"));
  for (auto [seen, read] : {std::pair("0", "o"), {"1", "I"}, {"|", "I"}, {"rn", "m"}, {"vv", "w"}})
    misread = Replace(misread, seen, read);
  return IsReservedLook(look) || IsReservedLook(misread);
}

}  // namespace

bool IsPlainText(std::string_view text, std::size_t longest) {
  const auto letters = Decode(text);
  const auto isUnseen = [&](std::size_t at) { return IsIn(kUnseen, letters[at]); };
  const auto isSign = [&](std::size_t at) {
    return at < letters.size() && letters[at] != ' ' && !isUnseen(at);
  };
  // Joiners between symbols are allowed: the astronaut emoji joins a woman and a rocket. Deleting a symbol
  // may leave its joiner behind, also between two others.
  const auto joins = [&](std::size_t at) {
    std::size_t first = at, end = at;
    while (end < letters.size() && IsIn(kJoiners, letters[end])) ++end;
    while (first > 0 && IsIn(kJoiners, letters[first - 1])) --first;
    return end > at && end - first <= kMostJoined && ((first > 0 && isSign(first - 1)) || isSign(end));
  };
  for (std::size_t i = 0; i < letters.size(); ++i)
    if (isUnseen(i) && !joins(i)) return false;
  return Utf16Length(text) <= longest;
}

void RequireReadable(std::string_view text, std::size_t longest) {
  Require(IsPlainText(text, longest), kTextNotAllowed);
  Require(CanBeShown(text), kCannotBeShown);
}

bool IsAllowedName(std::string_view name, std::size_t longest) {
  return !name.empty() && name == Trim(name) && IsPlainText(name, longest) && CanBeName(name) &&
         !IsReserved(name);
}

bool IsWithin(float farthest, std::initializer_list<float> place) {
  return std::ranges::all_of(place, [=](float number) { return std::abs(number) < farthest; });
}

}  // namespace Server
