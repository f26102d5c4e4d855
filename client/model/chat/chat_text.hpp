#pragma once
#include <string>
#include <string_view>

// What other players wrote, made fit for a label: whole UTF-8, one line, short, and without mark-up but the
// faces. A ChatMessage and a UserSimpleInfo from the server have been through here.
namespace ChatText {

std::string Line(std::string_view text);
std::string Nick(std::string_view nick);  // has no faces either

}  // namespace ChatText
