#pragma once
// What the guide's windows and its arrow share.
#include "client/config/rows/guides.hpp"
#include "client/core/client_msg_dispatcher.hpp"
#include "engine/objects/node.hpp"

class AudioSource;

namespace GuideParts {
using Step = std::shared_ptr<Qm::NoviceGuide>;
constexpr float kDeafSeconds = 1;  // so that a tap meant for the step before skips nothing

Vector2 ScreenPointOf(Node* target);                     // of a control's middle, or of a thing in the scene
Vector3 LocalPointOf(Vector2 screenPoint, Node* space);  // in a node of the interface
float KeptOnScreen(float x, float width, Node* space);   // the middle of something so wide, in that node
void GiveVoice(AudioSource& source);                     // leads it through the mixer
void Answer(Args answer = {});
}  // namespace GuideParts
