#pragma once
// All that lower floors ask of higher ones. The bodies stand in client/app/upstairs.cpp.
#include "engine/base/math.hpp"

namespace Upstairs {
void SelfRiches(int& gold, int& diamond, int& tili);
bool IsGaming();                       // a round, a wedding or a replay runs
void SceneClick(Vector2 screenPoint);  // past all windows
void SceneDrag(Vector2 delta);
void ScenePress(bool down);
}  // namespace Upstairs
