// How the perfect player catches the falling notes: with one finger per key, which follows its slides.
#include "client/game/falling/vos_dance_controller.hpp"
#include "tools/journey/perfect_player.hpp"

namespace {

void PlanTouches(DanceGame& game, PerfectPlayer& hands) {
  constexpr float kStroke = 0.9f;  // chart lines per press
  auto& panel = dynamic_cast<VosDanceController&>(*game.m_Controller);
  auto point = [&](DanceKeyIndex key) {
    return OverPanel::ScreenPointOf(panel.GetKey(static_cast<int>(key))->node);
  };
  // The map's key is the finger, so notes of different fingers can overlap. Bombs get no touch.
  for (auto& [finger, notes] : panel.m_AllShortNotes)
    for (auto& note : notes)
      if (note->noteNum != kBombNote)
        hands.Press(note->noteLine, note->noteLine + kStroke, finger, point(note->keyIndex));
  for (auto& [finger, notes] : panel.m_AllLongNotes)
    for (auto& head : notes) {
      // Follows a chain of linked notes with one finger: down at the head, then moved to each next
      // key at that note's startLine. It lifts only after the last link, so the touch stays
      // unbroken.
      LongNote* note = head.get();
      hands.Touch(note->startLine, finger, TouchPhase::Began, point(note->keyIndex));
      while (note->nextLongNote) {
        note = note->NextNote();
        hands.Touch(note->startLine, finger, TouchPhase::Moved, point(note->keyIndex));
      }
      // note is now the last of the chain, and its endLine decides: with 40 the finger lifts at
      // 39.9.
      hands.Touch(note->endLine - 1 + kStroke, finger, TouchPhase::Ended, point(note->keyIndex));
    }
}

const bool added = PerfectPlayer::Add({2, "Falling", PlanTouches});

}  // namespace
