#pragma once
// Shared by the guide's windows and its arrow.
#include "client/config/rows/guides.hpp"
#include "client/core/client_msg_dispatcher.hpp"
#include "engine/objects/node.hpp"

class AudioSource;

namespace GuideParts {
using Step = std::shared_ptr<Qm::NoviceGuide>;
constexpr float kDeafSeconds = 1;  // ignores taps meant for the step before

Vector2 ScreenPointOf(Node* target);                     // centre of a control or scene object
Vector3 LocalPointOf(Vector2 screenPoint, Node* space);  // converts to the space of an interface node
float ClampToScreen(float x, float width, Node* space);  // `x`, moved so that a box of this width is visible
void RouteToMixer(AudioSource& source);
void ReportStepDone(Args answer = {});
}  // namespace GuideParts
