#pragma once
#include <string>

// Emoji from a keyboard, which the game's fonts lack.
namespace Emoji {

// Both return `text` itself if nothing would be left of it: the server says why that is refused.
std::string ToFaces(const std::string& text);  // the chat's, "[:(1)]" to "[:(12)]"; leaves out the others
std::string LeftOut(const std::string& text);  // for labels that cannot show faces

}  // namespace Emoji
