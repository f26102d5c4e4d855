#pragma once
// What the windows of the guild battle share: the first three places, the way to the rules,
// and the time that is left of a step.
#include "client/rooms/ladder/fight_parts.hpp"
#include "client/ui/lists/table_view.hpp"
#include "client/ui/ui_window.hpp"

namespace BattleParts {

using Tick = DanceGame1v1Window::Tick;

void ShowPlace(Node* row, int slot);  // a medal, or the number
void Write(Node* row, const char* part, const std::string& text);
void OpenRules();
// To a server time, behind the text.
void CountDown(Ref<Label> label, std::int64_t end, const std::string& text);

}  // namespace BattleParts
