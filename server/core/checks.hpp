#pragma once
// Validates player input before it is stored or sent to others.
#include <initializer_list>
#include <string>
#include <string_view>

#include "engine/base/look.hpp"

namespace Server {

// True for one line of at most `longest` UTF-16 units, none damaged, none invisible but joiners, as in emoji.
bool IsPlainText(std::string_view text, std::size_t longest);

// Refuses text for other players unless it is plain, as above, and the game can draw all its characters. The
// refusal tells the writer why.
void RequireReadable(std::string_view text, std::size_t longest);

// True for a name that others may see: plain, not empty, of drawable characters, without markup or unusual
// spaces, and not reserved for the game.
bool IsAllowedName(std::string_view name, std::size_t longest);

// For positions and directions: true if each number lies between -`farthest` and `farthest`.
bool IsWithin(float farthest, std::initializer_list<float> place);

}  // namespace Server
