#pragma once
#include <string>
#include <string_view>
#include <utility>

// Returns the path by which the game loads a model, without extension. Models not needed in the first minutes
// are below an "Optional" folder: the package omits them, and they are downloaded when needed.
inline std::string ModelPath(const std::string& file) {
  constexpr std::pair<std::string_view, const char*> kLater[] = {
      {"models/pets/", "Optional_1/"},
      {"models/babies/", "Optional_3/"},
      {"models/places/scenes/wedding_garden", "Optional_4/"},
      {"models/places/scenes/couple_house", "Optional_4/"},
      {"models/places/scenes/guild_podium", "Optional_5/"}};
  std::string path = file.substr(0, file.rfind('.'));
  for (auto [beginning, folder] : kLater)
    if (path.starts_with(beginning)) return folder + path;
  return path;
}
