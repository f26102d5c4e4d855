#pragma once
#include "client/core/callbacks.hpp"

// Stops the player for a moment, to tell or to ask something. A box closes first, and then calls back.
namespace Box {

struct Text {  // as it stands, or by its number or name
  Text() = default;
  Text(int number);
  Text(const char* name);
  Text(std::string words) : words(std::move(words)) {}
  std::string words;
};

void Tell(const Text& text);
void Tell(const Text& title, const Text& text);
void Tell(const Text& title, const Text& text, VoidCallBack then, const Text& button);

struct Buttons {  // OK and Cancel. Where something is lost, yes names the deed, and is coral.
  Text yes, no;
  bool isGain = false;  // yes has a name, but takes nothing away
};

// The title says what it is about. False when another box is open: nobody is asked then.
bool Ask(const Text& title, const Text& question, VoidCallBack yes, const Buttons& buttons = {});
bool Ask(const Text& title, const Text& question, OnBoolChange answer, const Buttons& buttons = {});
bool AskWithin(int seconds, const Text& question, OnBoolChange answer);  // after them the answer is yes

// Above all other windows.
void TellOnTop(const Text& text, VoidCallBack then);
void TellOnTop(const Text& title, const Text& text, VoidCallBack then);

}  // namespace Box
