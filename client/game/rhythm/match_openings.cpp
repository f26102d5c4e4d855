// The timed sequences of a match: the teams' opening, the count-downs, and the move of the teams' bar.
#include "client/core/helper.hpp"
#include "client/game/rhythm/dance_controller.hpp"
#include "client/game/rhythm/dance_game.hpp"
#include "client/model/songs/dance_song_data.hpp"
#include "client/world/avatar/dance_animator.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/camera_control.hpp"
#include "client/world/scene/effect_target.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "engine/widgets/widgets.hpp"

namespace {

constexpr int kWaitingForOthers = 8053;
constexpr int kSpotlight = 137;
constexpr float kTeamSeconds = 3;  // duration of the spotlight on each team
// kSilent is not a sound: Flash skips playing when it gets this value.
constexpr unsigned kSilent = 0, kCountSound = 2026, kReadySound = 2027, kReadyOnBeat = 2050, kGoSound = 2052;

void MoveToMark(Role* role, Node* mark) {
  // Without a mark the dancer stays where they are.
  if (mark) role->SetPosition(mark->Position());
}

// Returns red's part of the bar: the leading team has visibly more than half, and never all.
float RedTeamShare(int red, int blue) {
  // Equal scores, zero to zero included, share the bar evenly.
  if (red == blue || red + blue == 0) return 0.5f;
  const auto base = static_cast<float>(Helper::GetGlobalConfig("BASE_SCORE_TEAM"));
  // Widens the difference between the teams. With base 100 and ratio 20000, `parts` is 3; red 200
  // against blue 100 gives a total of 500 and a plain share of 300 / 500 = 0.6, which becomes (300
  // - 166.7) / 166.7 = 0.8. The ratio must be above 10000, as at exactly that value the divisor is
  // zero.
  const float parts = static_cast<float>(Helper::GetGlobalConfig("SCORE_RATIO_TEAM")) / 10000 + 1;
  const float total = static_cast<float>(red) + static_cast<float>(blue) + 2 * base;
  const float share = (base + static_cast<float>(red) - total / parts) / ((1 - 2 / parts) * total);
  // A lead of one point thus already shows as 0.55, and a crushing one stops at 0.95.
  return red > blue ? std::clamp(share, 0.55f, 0.95f) : std::clamp(share, 0.05f, 0.45f);
}

}  // namespace

Routine DanceGame::PlayTeamOpen() {
  SCRIPTED_ROUTINE(DanceGame, PlayTeamOpen);
  co_await Open(false);
}

Routine DanceGame::PlayCoupleOpen() {
  SCRIPTED_ROUTINE(DanceGame, PlayCoupleOpen);
  co_await Open(true);
}

// Lights up red, then blue, then sends all to their places. Players may leave between two steps.
Routine DanceGame::Open(bool couples) {
  // Without a stage there are no marks, so the opening ends before anything moves.
  if (!Stage()) co_return;
  const Ref<EffectTarget> light = AddStageEffect(kSpotlight);
  const Marks start = Stage()->positionsTeamStart,
              end = couples ? Stage()->positionsCouple : Stage()->positionsTeam;
  auto markOf = [=](const Dancer& dancer) {
    return couples ? dancer.CoupleMarkIndex() : dancer.TeamMarkIndex();
  };
  // Presents one team and ends the opening pose of the other. The dancers are fetched again on
  // each call, so those who left during a wait are no longer touched.
  auto present = [&](bool red) {
    for (auto& dancer : DancersOfBothTeams()) {
      const auto moves = DancerOf(dancer.id);
      const int team = red ? 1 : 2;
      if (dancer.isRed != red)
        moves->StopTeamOpen();
      else if (couples)
        moves->PlayCoupleOpen(team, dancer.CoupleMarkIndex() % 2);
      else
        moves->PlayTeamOpen(team, dancer.place);
    }
    // Index 0 selects the middle of red's marks and 2 that of blue's, here and in lineUp.
    light->node->SetPosition(MiddleOfMarks(start, red ? 0 : 2));
    light->ShowEffect(kTeamSeconds);
  };
  // Moves the dancers and the two hearts together, so each heart stays over the middle of its
  // team.
  auto lineUp = [&](const Marks& marks) {
    for (auto& dancer : DancersOfBothTeams()) MoveToMark(dancer.role, Mark(marks, markOf(dancer)));
    if (m_EffectHeartRed) m_EffectHeartRed->node->SetPosition(MiddleOfMarks(marks, 0) + m_EffectHeartOffset);
    if (m_EffectHeartBlue)
      m_EffectHeartBlue->node->SetPosition(MiddleOfMarks(marks, 2) + m_EffectHeartOffset);
  };

  // Red is presented after 0.5 s, blue after 3.5 s, and everybody takes their final place after
  // 6.5 s.
  co_await Seconds(0.5);
  CameraControl::Instance->PlayBeginningTeam1();
  lineUp(start);
  present(true);
  co_await Seconds(kTeamSeconds);
  CameraControl::Instance->PlayBeginningTeam2();
  present(false);
  co_await Seconds(kTeamSeconds);
  CameraControl::Instance->StartTeam();
  lineUp(end);
  for (auto& dancer : DancersOfBothTeams()) {
    // Only couples are turned to match their marks; teams keep their rotation.
    if (Node* mark = couples ? Mark(end, markOf(dancer)) : nullptr)
      dancer.role->node->SetRotation(mark->Rotation());
    // Red's pose already ended when blue was presented, so only blue's is left to stop.
    if (!dancer.isRed) DancerOf(dancer.id)->StopTeamOpen();
  }
}

// Shows one picture for the given time. Both count-downs use it, so the steps tied to a picture
// happen in either: the notes appear with the "3", and the message goes out with the "2".
Routine DanceGame::Flash(Ref<Node> picture, unsigned sound, double seconds) {
  if (picture == m_Spirt3 && ShowsNotes()) m_Controller->node->SetActive(true);
  if (picture == m_Spirt2)
    ClientMsgDispatcher::Instance().Dispatch(MH_Guild, MA_Show);  // starts a tutorial's cues
  if (sound != kSilent) PlaySound(sound);
  picture->SetActive(true);
  co_await Seconds(seconds);
  picture->SetActive(false);
}

Routine DanceGame::ReadyGo() {
  SCRIPTED_ROUTINE(DanceGame, ReadyGo);
  co_await Seconds(opentime);
  // Each Flash is awaited, so the pictures never overlap. The whole sequence takes five seconds
  // after `opentime`.
  for (auto number : {m_Spirt3, m_Spirt2, m_Spirt1}) co_await Flash(number, kCountSound, 1);
  co_await Flash(m_Ready, kReadySound, 1);
  co_await Flash(m_Go, kSilent, 1);
}

// Ends two beats before the first bubble.
Routine DanceGame::ReadyGoBubble() {
  SCRIPTED_ROUTINE(DanceGame, ReadyGoBubble);
  // The sum of the flashes below: 3 * 0.5 + 1 + 0.5. Changing one of them means changing this too,
  // or the end shifts against the beat.
  constexpr float kLength = 3;
  // With opentime 6, a first note at 8 and beats of 0.5 s, it waits 6 + 8 - 3 - 1 = 10 s and ends
  // at 13, one second before the note.
  co_await Seconds(opentime + m_Controller->GetFirstNoteTime() - kLength - 2 * m_SongData->BeatTime());
  for (auto number : {m_Spirt3, m_Spirt2, m_Spirt1}) co_await Flash(number, kSilent, 0.5);
  co_await Flash(m_Ready, kReadyOnBeat, 1);
  co_await Flash(m_Go, kGoSound, 0.5);
}

Routine DanceGame::finishcountdown() {
  SCRIPTED_ROUTINE(DanceGame, finishcountdown);
  constexpr int kSeconds = 30;
  m_FinishCountDownLable->node->SetActive(true);
  m_FinishCountDownLable->node->SetLocalPosition({0, IsAlone() ? -60 : -90, 0});
  // Counts from 30 down to 1, one second each. The label stays visible afterwards, as nothing here
  // hides it.
  for (int count = kSeconds; count >= 1; --count) {
    m_FinishCountDownLable->SetText(Format(Helper::GetLanguage(kWaitingForOthers), count));
    co_await Seconds(1);
  }
}

Routine DanceGame::UpdateTeamScoreBar() {
  SCRIPTED_ROUTINE(DanceGame, UpdateTeamScoreBar);
  constexpr float kSeconds = 0.5f, kBarWidth = 300;
  // Starts from the value now shown, not from the previous target, so a new score during a move
  // causes no jump. Progress follows the music's time and stands still whenever that does.
  const float from = m_TeamScoreBar->Value(), to = RedTeamShare(m_RedScore, m_BlueScore), start = m_MusicTime;
  while (m_MusicTime < start + kSeconds) {
    const float share = Lerp(from, to, (m_MusicTime - start) / kSeconds);
    m_TeamScoreBar->SetValue(share);
    // Keeps the effect on the border between the colours: a share of 0.5 puts it at 0, and 0.95 at
    // 135.
    m_TeamScoreBarEffect->node->SetLocalPosition({(share - 0.5f) * kBarWidth, 0, 0});
    co_await NextFrame();
  }
}
