// How the perfect player pops bubbles.
#include "client/game/bubble/bubble_dance_controller.hpp"
#include "engine/widgets/interface.hpp"
#include "tools/journey/perfect_player.hpp"

namespace {

// Turns the chart's notes into touches: a tap for a short note, and for a long note a finger that
// goes down, follows its places and lifts. count runs on across both loops and gives the fingers
// in turn: 1 to 4 for taps, 5 and 6 for long notes, so a tap can come while a long note is held.
void PlanTouches(DanceGame& game, PerfectPlayer& hands) {
  constexpr float kTouch = 0.9f;  // chart lines per tap
  constexpr int kTapFingers = 4, kStepsOfALeg = 16;
  auto& bubbles = dynamic_cast<BubbleDanceController&>(*game.m_Controller);
  auto onScreen = [&](Vector2 place) {
    const Vector3 world = bubbles.node->ToWorld(bubbles.GetNotesPos(place.x, place.y));
    return Vector2(InterfaceCamera::For(bubbles.node)->GetCamera()->WorldToScreen(world));
  };
  int count = 0;
  for (auto& [key, notes] : bubbles.m_AllShortNotes)
    for (auto& note : notes)
      hands.Press(note->noteLine, note->noteLine + kTouch, 1 + count++ % kTapFingers,
                  onScreen(note->notePos));
  for (auto& [key, notes] : bubbles.m_AllLongNotes)
    for (auto& note : notes) {
      const int finger = 1 + kTapFingers + count++ % 2;
      const float step = static_cast<float>(note->endLine - note->startLine) /
                         static_cast<float>(std::max<std::size_t>(note->longPos.size(), 1) * kStepsOfALeg);
      auto line = static_cast<float>(note->startLine);
      Vector2 from = onScreen(note->notePos);
      hands.Touch(line, finger, TouchPhase::Began, from);
      for (Vector2 place : note->longPos) {
        const Vector2 to = onScreen(place);
        for (float i = 1; i <= kStepsOfALeg; ++i)
          hands.Touch(line += step, finger, TouchPhase::Moved, glm::mix(from, to, i / kStepsOfALeg));
        from = to;
      }
      hands.Touch(note->endLine + 0.1f, finger, TouchPhase::Ended, from);
    }
}

const bool added = PerfectPlayer::Add({4, "Bubbles", PlanTouches});

}  // namespace
