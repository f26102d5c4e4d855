#include "client/core/emoji.hpp"

#include "engine/base/signs.hpp"

namespace {

constexpr char32_t kKeyFrame = 0x20E3;  // ends a keycap emoji, which begins with its digit

// In the order of the chat's faces. A heart counts as "in love".
constexpr std::u32string_view kFaces[] = {
    U"😀😃🙂😊😇☺🤗", U"😄😁😆😅😂🤣",    U"😉😜😏😋",   U"😍🥰🤩😻❤💕💖💗💘💙💚💛💜🧡💞💓",
    U"😎🤓",          U"😢😭😿🥺😞😔🙁☹", U"😠😡🤬😤",   U"😮😲😯😱🤯😦",
    U"😳🙈🤭",        U"😴😪🥱💤",        U"😘😗😙😚💋", U"😵🥴😖💫"};

std::string FaceCodeOf(char32_t emoji) {
  for (std::size_t i = 0; i < std::size(kFaces); ++i)
    if (kFaces[i].find(emoji) != kFaces[i].npos) return Format("[:({0})]", i + 1);
  return {};
}

std::string ReplaceEmoji(const std::string& text, bool hasFaces) {
  const std::u32string all = Decode(text);
  std::string result;
  for (std::size_t at = 0, end = 0; at < all.size(); at = end) {
    end = GraphemeEnd(all, at);
    std::string sign = Encode(std::u32string_view(all).substr(at, end - at));
    if (all[end - 1] == kKeyFrame) sign = Encode(all.substr(at, 1));
    if (IsPicture(all[at]) && !CanBeShown(sign)) sign = hasFaces ? FaceCodeOf(all[at]) : std::string();
    if (sign.empty() && (end == all.size() || all[end] == ' ')) {  // also drops one of the spaces around it
      if (result.ends_with(' '))
        result.pop_back();
      else if (result.empty() && end < all.size())
        ++end;
    }
    result += sign;
  }
  return Trim(result).empty() ? text : result;
}

}  // namespace

std::string Emoji::ToFaceCodes(const std::string& text) { return ReplaceEmoji(text, true); }
std::string Emoji::WithoutEmoji(const std::string& text) { return ReplaceEmoji(text, false); }
