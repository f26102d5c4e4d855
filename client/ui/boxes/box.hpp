#pragma once
#include "client/core/callbacks.hpp"

// Dialog boxes that tell or ask the player something. A box closes before it calls back.
namespace Box {

struct Text {  // literal, or found by number or name
  Text() = default;
  Text(int number);
  Text(const char* name);
  Text(std::string words) : words(std::move(words)) {}
  std::string words;
};

void Tell(const Text& text);
void Tell(const Text& title, const Text& text);
void Tell(const Text& title, const Text& text, VoidCallBack then, const Text& button);

struct Buttons {  // Default: OK and Cancel. A labelled `yes` is coral, as a warning.
  Text yes, no;
  bool isGain = false;  // a labelled `yes` is not coral
};

// `title` names the topic. False if another box is open: then nothing is asked.
bool Ask(const Text& title, const Text& question, VoidCallBack yes, const Buttons& buttons = {});
bool Ask(const Text& title, const Text& question, OnBoolChange answer, const Buttons& buttons = {});
bool AskWithCountdown(int seconds, const Text& question, OnBoolChange answer);  // answers yes after `seconds`

// Shown above all other windows.
void TellOnTop(const Text& text, VoidCallBack then);
void TellOnTop(const Text& title, const Text& text, VoidCallBack then);

}  // namespace Box
