/*
 * Turns SDL key presses into the engine's keys, labels and edit commands, and keeps track of text
 * that an input method is still composing. An SDL event handler, added at static initialization,
 * keeps `composed` current. SetTextInput moves unfinished text to `late`, which IsRepeatedCommit
 * then compares with a commit that follows.
 */
#include "engine/input/keyboard.hpp"

#include <SDL2/SDL.h>
#include <wctype.h>

#include "engine/base/time.hpp"
#include "engine/graphics/screen.hpp"

namespace {

std::string composed, late;
bool isWriting = false;
double since = 0;

constexpr bool IsLetter(int code) { return code >= 'a' && code <= 'z'; }

// The letter or digit at this position of a US keyboard, or 0.
int LetterOrDigitAt(SDL_Scancode place) {
  // SDL numbers these places A to Z, then 1 to 9 and last 0, so 0 needs its own case. The place of
  // D is three after A and gives 'A' + 3 = 'D'.
  if (place >= SDL_SCANCODE_A && place <= SDL_SCANCODE_Z) return 'A' + place - SDL_SCANCODE_A;
  if (place >= SDL_SCANCODE_1 && place <= SDL_SCANCODE_9) return '1' + place - SDL_SCANCODE_1;
  return place == SDL_SCANCODE_0 ? '0' : 0;
}

const bool joined = [] {
  Screen::AddEventHandler([](const SDL_Event& event) {
    if (event.type == SDL_TEXTINPUT) composed.clear();
    if (event.type == SDL_TEXTEDITING) composed = event.edit.text;
    if (event.type == SDL_TEXTEDITING_EXT) {
      composed = event.editExt.text ? event.editExt.text : "";
      // SDL leaves the long text to the receiver of the event, so it is freed once copied; no
      // other handler may read it afterwards.
      SDL_free(event.editExt.text);
    }
    if (!composed.empty()) late.clear();
  });
  return true;
}();

}  // namespace

Key Keyboard::KeyOf(const SDL_Keysym& pressed) {
  static const std::map<SDL_Keycode, Key> special = {
      {SDLK_LEFT, Key::Left},     {SDLK_RIGHT, Key::Right},    {SDLK_UP, Key::Up},
      {SDLK_DOWN, Key::Down},     {SDLK_HOME, Key::Home},      {SDLK_END, Key::End},
      {SDLK_LSHIFT, Key::Shift},  {SDLK_RSHIFT, Key::Shift},   {SDLK_LCTRL, Key::Control},
      {SDLK_RCTRL, Key::Control}, {SDLK_AC_BACK, Key::Escape}, {SDLK_KP_ENTER, Key::Return}};
  if (auto found = special.find(pressed.sym); found != special.end()) return found->second;
  if (int letter = LetterOrDigitAt(pressed.scancode)) return static_cast<Key>(letter);
  // A letter or digit typed from any other place gives None, or it would pass for the key at that
  // letter's own place: on a French layout, M lies right of L, where a US keyboard has the
  // semicolon.
  const bool isElsewhere = IsLetter(pressed.sym) || (pressed.sym >= '0' && pressed.sym <= '9');
  return pressed.sym < 128 && !isElsewhere ? static_cast<Key>(pressed.sym) : Key::None;
}

std::string Keyboard::KeyLabel(Key letter) {
  constexpr char32_t kFirstWithoutGlyph =
      0x530;  // after Latin, Greek and Cyrillic; keyboards of other scripts show Latin, too
  const int code = static_cast<int>(letter);
  const std::string usual(1, static_cast<char>(code));
  if (!SDL_WasInit(SDL_INIT_VIDEO) || code < 'A' || code > 'Z') return usual;
  const SDL_Keycode here = SDL_GetKeyFromScancode(static_cast<SDL_Scancode>(SDL_SCANCODE_A + code - 'A'));
  if (here <= ' ' || static_cast<char32_t>(here) >= kFirstWithoutGlyph) return usual;
  static const locale_t anyLetters = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  const auto cap = static_cast<wint_t>(here);
  return Encode(std::u32string(1, anyLetters ? towupper_l(cap, anyLetters) : cap));
}

char Keyboard::ShortcutOf(const SDL_Keysym& pressed) {
  if (!(pressed.mod & (KMOD_CTRL | KMOD_GUI)) || pressed.mod & KMOD_ALT) return 0;
  // With a Russian layout the C key gives U+0441, which is not below 128, so its place decides and
  // the result is 'c'. An ASCII symbol at a letter's place gives 0.
  if (IsLetter(pressed.sym)) return static_cast<char>(pressed.sym);
  const int letter = pressed.sym < 128 ? 0 : LetterOrDigitAt(pressed.scancode);
  return letter >= 'A' ? static_cast<char>(letter - 'A' + 'a') : '\0';
}

std::string Keyboard::EditCommandOf(const SDL_Keysym& pressed) {
  const char letter = ShortcutOf(pressed);
  return letter == 'a' ? kSelectAll : letter == 'c' ? kCopy : letter == 'x' ? kCut : "";
}

void Keyboard::SetTextInput(bool on) {
  if (!composed.empty()) late = std::exchange(composed, {});
  if (on) since = Time::Real();
  isWriting = on;
  if (SDL_WasInit(SDL_INIT_VIDEO)) on ? SDL_StartTextInput() : SDL_StopTextInput();
}

void Keyboard::ShowCandidatesAt(const Rect& caret) {
  SDL_Window* window = SDL_WasInit(SDL_INIT_VIDEO) ? SDL_GetKeyboardFocus() : nullptr;
  if (!window) return;
  int width = 0, height = 0;
  SDL_GetWindowSize(window, &width, &height);  // in window units, not pixels
  // With a window of 800x600 and a screen of 1600x1200, both factors are 0.5: a caret at y 200 and
  // 40 high lands at (1200 - 200 - 40) * 0.5 = 480 from the top.
  const float x = static_cast<float>(width) / static_cast<float>(std::max(Screen::Width(), 1)),
              y = static_cast<float>(height) / static_cast<float>(std::max(Screen::Height(), 1));
  const SDL_Rect place{static_cast<int>(caret.x * x),
                       static_cast<int>((static_cast<float>(Screen::Height()) - caret.y - caret.height) * y),
                       static_cast<int>(caret.width * x), static_cast<int>(caret.height * y)};
  SDL_SetTextInputRect(&place);
}

bool Keyboard::IsTextInputOn() { return isWriting; }
const std::string& Keyboard::ComposedText() { return composed; }
bool Keyboard::IsRepeatedCommit(const std::string& text) {
  constexpr double kSeconds = 0.5;  // too short to focus a field and compose a syllable
  // The exchange uses up `late` whatever the result, so a second identical commit counts as typed.
  return std::exchange(late, {}) == text && !text.empty() && Time::Real() - since < kSeconds;
}
