#pragma once
// What a player says is checked before it is kept or told to others.
#include <initializer_list>
#include <string>
#include <string_view>

#include "engine/base/look.hpp"

namespace Server {

// One line of at most so many characters, none of which is damaged, hides or turns the text round.
bool IsPlainText(std::string_view text, std::size_t longest);

// What others are to read: likewise, and without signs that the game would show them as boxes. Whoever has
// written something else is told why it is refused.
void RequireReadable(std::string_view text, std::size_t longest);

// A name that others see: plain, not empty, of signs that the game can draw, without markup or unusual
// blanks, and none that the game signs with.
bool IsCallable(std::string_view name, std::size_t longest);

// Where somebody stands or looks: no number reaches so far out, and each one is a number.
bool IsWithin(float farthest, std::initializer_list<float> place);

}  // namespace Server
