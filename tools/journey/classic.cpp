// How the perfect player dances the classic steps.
#include "client/game/classic/classics_dance_controller.hpp"
#include "client/model/songs/dance_song_data.hpp"
#include "engine/widgets/widgets.hpp"
#include "tools/journey/perfect_player.hpp"
#include "tools/journey/player.hpp"

namespace {

// Walks through the steps of all rounds with line as the moment of the beat. For each step it
// enters the keys ahead of line and presses the beat button on it, then goes 64 lines on; a
// round's end adds 96 more.
void PlanTouches(DanceGame& game, PerfectPlayer& hands) {
  constexpr float kFirstStep = 96, kToNextStep = 64, kShowTime = 96;  // chart lines
  constexpr float kFirstKey = 28, kForRow = 24, kMostToNextKey = 4, kStroke = 0.9f;
  constexpr int kThumb = 3;  // the other fingers have one button each
  auto& classic = dynamic_cast<ClassicsDanceController&>(*game.m_Controller);
  auto press = [&](float line, int finger, Button& button) {
    hands.Press(line, line + kStroke, finger, Player::PointOf(button.node));
  };
  float line = kFirstStep + static_cast<float>(game.m_SongData->WaitBeat() * kLinesPerBeat);
  for (auto& [round, steps] : classic.m_StepData) {
    for (auto& step : steps) {
      const auto keys = Split(step, '|');
      // Many keys are entered closer together, so the row is done before the beat: 8 keys come 3
      // lines apart, from 28 to 7 lines before it, while 4 keys are held to the most, 4 lines.
      const float toNextKey = std::min(kMostToNextKey, kForRow / static_cast<float>(keys.size()));
      float entered = line - kFirstKey;
      for (auto token : keys) {
        const int key = std::stoi(std::string(token)) - 1, button = ClassicsDanceController::ButtonOfKey(key);
        // Skipped keys do not move entered on, so they leave no gap.
        if (!classic.IsOwn(key)) continue;
        press(entered, button, *classic.m_ControlButtons.at(button));
        entered += toNextKey;
      }
      press(line, kThumb, *classic.m_ButtonBeat);
      line += kToNextStep;
    }
    line += kShowTime;
  }
}

const bool added = PerfectPlayer::Add({1, "Classic", PlanTouches});

}  // namespace
