#pragma once
#include <string>

// Emoji from a keyboard, which the game's fonts lack.
namespace Emoji {

// Both return `text` unchanged if nothing would remain: the server then explains the refusal.
std::string ToFaceCodes(const std::string& text);   // the chat's "[:(1)]" to "[:(12)]"; drops other emoji
std::string WithoutEmoji(const std::string& text);  // for labels that cannot show faces

}  // namespace Emoji
