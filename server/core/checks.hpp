#pragma once
// Validates player input before it is stored or sent to others.
#include <initializer_list>
#include <string>
#include <string_view>

#include "engine/base/look.hpp"

namespace Server {

// One line of at most `longest` characters, without damaged, invisible or direction-changing ones.
bool IsPlainText(std::string_view text, std::size_t longest);

// Text for other players: as above, and only characters that the game can draw. The refusal tells the writer
// why.
void RequireReadable(std::string_view text, std::size_t longest);

// A name that others see: plain, not empty, of drawable characters, without markup or unusual spaces, and not
// reserved for the game.
bool IsAllowedName(std::string_view name, std::size_t longest);

// For positions and directions: true if each number is finite and below `farthest`.
bool IsWithin(float farthest, std::initializer_list<float> place);

}  // namespace Server
