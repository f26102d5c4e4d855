#pragma once
#include <string>

#include "engine/input/input.hpp"

struct SDL_Keysym;

// The desktop's keyboard. Letters and digits are identified by position, as games need: Key('A') is the
// leftmost of the middle row in any layout.
class Keyboard {
 public:
  static Key KeyOf(const SDL_Keysym& pressed);  // None if the game does not use the key
  static std::string KeyLabel(Key letter);      // the character on the key, in the current layout
  // The letter of a key pressed with Control or Command; by position if the layout has no Latin letters.
  static char ShortcutOf(const SDL_Keysym& pressed);  // 'c', or 0
  // Edit commands, which input fields receive as typed control characters.
  static constexpr const char *kSelectAll = "\x01", *kCopy = "\x03", *kCut = "\x18";
  static std::string EditCommandOf(const SDL_Keysym& pressed);  // kSelectAll, kCopy, kCut or ""

  // Starts or ends text input: only then may an input method take keys. Phones show their own keyboard.
  static void SetTextInput(bool on);
  static bool IsTextInputOn();
  static void ShowCandidatesAt(const Rect& caret);  // pixels from the lower left
  static const std::string& ComposedText();         // uncommitted IME text
  // True if `text` repeats the uncommitted text with which input last ended; input methods may resend it.
  static bool IsRepeatedCommit(const std::string& text);
};
