#pragma once
#include <string>
#include <string_view>

// Makes text by other players safe for labels: valid UTF-8, one line, short, and no mark-up except faces.
// Text and names by players in ChatMessage and UserSimpleInfo have passed this.
namespace ChatText {

std::string Line(std::string_view text);
std::string Nick(std::string_view nick);  // shows faces as plain text, too

}  // namespace ChatText
