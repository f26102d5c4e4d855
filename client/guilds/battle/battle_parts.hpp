#pragma once
// Shared by the guild battle windows: places, the rules, and a step's remaining time.
#include "client/rooms/ladder/fight_parts.hpp"
#include "client/ui/lists/table_view.hpp"
#include "client/ui/ui_window.hpp"

namespace BattleParts {

using Tick = DanceGame1v1Window::Tick;

void ShowRank(Node* row, int slot);  // a medal, or the number
void Write(Node* row, const char* part, const std::string& text);
void OpenRules();
// Shows `text` and the time until `end`.
void CountDown(Ref<Label> label, std::int64_t end, const std::string& text);

}  // namespace BattleParts
