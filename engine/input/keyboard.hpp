#pragma once
#include <string>

#include "engine/input/input.hpp"

struct SDL_Keysym;

// The desktop's keyboard. Keys go by their place, since a game is played where the fingers are: Key('A') is
// the one on the left of the middle row, whatever stands on it.
class Keyboard {
 public:
  static Key KeyOf(const SDL_Keysym& pressed);  // None: it has no part in the game
  static std::string CapOf(Key letter);         // what this keyboard calls it
  // With Control or Command: by what is written, or by the place where a layout has no Latin letters.
  static char ShortcutOf(const SDL_Keysym& pressed);  // 'c', or 0
  // To a field, shortcuts come as text, as a terminal has them.
  static constexpr const char *kMarkAll = "\x01", *kCopy = "\x03", *kCut = "\x18";
  static std::string OrderOf(const SDL_Keysym& pressed);  // one of these, or nothing

  // Only while something is written may an input method take keys. Phones show their own keyboard.
  static void Write(bool on);
  static bool IsWriting();
  static void ShowCandidatesAt(const Rect& caret);  // beside it; pixels from the lower left
  static const std::string& Composed();             // letters that are not a text yet
  // Whoever stops writing takes Composed. An input method hands the same over when writing begins again.
  static bool IsLate(const std::string& text);
};
