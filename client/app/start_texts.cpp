/*
 * Searches the built-in copy of the script texts, first in the client's language, then in English,
 * and falls back to the name itself.
 */
#include "client/app/start_texts.hpp"

#include "client/app/start_texts.inc"  // kStartTexts, from cmake/start_texts.cmake
#include "client/core/game.hpp"
#include "engine/base/missing.hpp"
#include "engine/data/pattern.hpp"

std::string StartText(const std::string& name) {
  const std::string files = kStartTexts;
  for (const std::string& language : {Game::VERSION_LANGUAGE, std::string("en")}) {
    // Skipped lines must start with a space, which keeps the match inside one language's block.
    const Pattern entry("Texts.Add\\('" + language + "', \\{\\n(?: .*\\n)*? +" + name + " = '(.*)',");
    if (auto found = entry.All(files); !found.empty()) return std::string(found[0][1]);
  }
  Missing::Report("text", name);
  return name;
}
