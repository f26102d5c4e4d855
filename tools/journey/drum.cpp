// How the perfect player beats the drum.
#include "client/game/drum/taigu_dance_controller.hpp"
#include "tools/journey/perfect_player.hpp"
#include "tools/journey/player.hpp"

namespace {

void PlanTouches(DanceGame& game, PerfectPlayer& hands) {
  using Drum = TaiguDanceController;
  constexpr float kStroke = 0.9f;  // chart lines per stroke
  auto& drum = dynamic_cast<Drum&>(*game.m_Controller);
  // The bits of which name the hands, and each bit is also the finger's number, so a note for both
  // hands gives two presses at the same time.
  auto strike = [&](int which, float from, float to) {
    if (which & Drum::kLeft) hands.Press(from, to, Drum::kLeft, Player::PointOf(drum.m_LeftBtn.get()));
    if (which & Drum::kRight) hands.Press(from, to, Drum::kRight, Player::PointOf(drum.m_RightBtn.get()));
  };
  for (auto& [key, notes] : drum.m_AllShortNotes)
    for (auto& note : notes) strike(note->noteNum, note->noteLine, note->noteLine + kStroke);
  for (auto& [key, notes] : drum.m_AllLongNotes)
    for (auto& note : notes) {
      if (note->noteNum != kRollNote) {
        strike(note->noteNum, note->startLine, note->endLine + 0.1f);
        continue;
      }
      // A roll is beaten on every second line, with the hands in turn: from 10 to 16, left on 11,
      // right on 13, left on 15. The xor with kBoth swaps the hand. Other long notes are held
      // until just past endLine.
      for (int line = note->startLine + 1, hand = Drum::kLeft; line < note->endLine;
           line += 2, hand ^= Drum::kBoth)
        strike(hand, line, line + kStroke);
    }
}

const bool added = PerfectPlayer::Add({3, "Drum", PlanTouches});

}  // namespace
