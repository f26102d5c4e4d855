#pragma once
#include "engine/animation/tween.hpp"
#include "engine/widgets/sprite.hpp"

// The drawn finger that shows a learner what to do, in every mode.
namespace GuideFinger {

inline constexpr float kQuick = 0.1f, kSlow = 0.5f;  // seconds: before the finger comes down; of a pose

inline void Pose(Sprite& finger, bool down) {
  constexpr float kScale = 0.7f;
  finger.SetSprite(down ? "pic_yingdao_shouzhi2" : "pic_yingdao_shouzhi");
  finger.MakePixelPerfect();
  finger.node->SetLocalScale(Vector3(kScale));
}

// Pulses, until its tween is stopped.
inline void StartPulsing(Node* finger) {
  constexpr float kPressedScale = 0.6f;
  Tween::Scale(finger, Vector3(kPressedScale), kSlow)
      .With(Ease::Linear)
      .Repeated(Tween::Repeat::BackAndForth);
}

// Offset of the finger from its target.
inline Vector3 OffsetFromTarget(bool mirrored) { return {mirrored ? -50 : 50, -10, 0}; }

}  // namespace GuideFinger
