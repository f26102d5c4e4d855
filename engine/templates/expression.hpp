#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>

// Fills the places of a piece's text: "{text}" becomes the parameter, "{8 - width / 2}" is calculated. "{0}"
// and "{0:D2}" stay as they are: they belong to the game. Throws for a name that nobody knows.
std::string FillPlaces(std::string_view text,
                       const std::function<const std::string*(std::string_view)>& parameter);
