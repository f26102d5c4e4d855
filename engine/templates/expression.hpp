#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>

// Fills the places of a piece's text: "{text}" becomes the parameter, "{width / 2 - 8}" is calculated. Places
// that do not begin with a letter or "(" stay as they are: "{0}" belongs to the game. Throws for a name that
// nobody knows.
std::string FillPlaces(std::string_view text,
                       const std::function<const std::string*(std::string_view)>& parameter);
