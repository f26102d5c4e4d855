/*
 * Searches `name=value` strings in order; the first match wins, and Number uses `otherwise` when
 * the text gives no number.
 */
#include "engine/objects/notes.hpp"

CLASS(Notes, Component);
FIELDS(Notes, entries);
METHODS(Notes, Get, Number);

std::string Notes::Get(std::string_view name) const {
  // Testing for '=' keeps "win" from matching "window=ShopWindow".
  for (std::string_view entry : entries)
    if (entry.starts_with(name) && entry.substr(name.size()).starts_with('='))
      return std::string(entry.substr(name.size() + 1));
  return {};
}
int Notes::Number(std::string_view name, int otherwise) const {
  return ToNumber<int>(Get(name)).value_or(otherwise);
}
