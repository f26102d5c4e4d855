#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>

// Fills the placeholders in a piece's text: "{text}" becomes the parameter, "{8 - width / 2}" is calculated.
// "{0}" and "{0:D2}" are left for the game. Throws for an unknown name.
std::string FillPlaceholders(std::string_view text,
                             const std::function<const std::string*(std::string_view)>& parameter);
