/*
 * Sets up and runs a match on the notes panel: loading creates the panel, takes the note
 * controller from it and only then hands over to the base class's loading. Updates refit the panel
 * to the window, and scores are appended to m_TepScores as they come in.
 */
#include "client/game/falling/music_dance_game.hpp"

#include "client/game/falling/stage_lift.hpp"
#include "client/game/rhythm/dance_controller.hpp"
#include "client/model/records/dance_recorder.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/world/scene/avatar_cameras.hpp"
#include "engine/widgets/widgets.hpp"

class MusicDanceRecorder : public DanceRecorder {};
CLASS(MusicDanceRecorder, DanceRecorder);
RECORDER_OF_MODE(2, MusicDanceRecorder);

CLASS(MusicDanceGame, DanceGame);
FIELDS(MusicDanceGame, m_Finger);

void MusicDanceGame::SetRecorder() {
  SCRIPTED(MusicDanceGame, SetRecorder);
  GameRecordManager::Instance().SetRecorder(std::make_shared<MusicDanceRecorder>());
}

void MusicDanceGame::OnAwake() {
  SCRIPTED(MusicDanceGame, OnAwake);
  m_GameMode = Qm::GAMEMODE::SINGLE_GAMEMODE_VOS;
}

void MusicDanceGame::LoadGameData() {
  SCRIPTED(MusicDanceGame, LoadGameData);
  constexpr unsigned kLessonTempo = 91;
  SetUpLessonSong(kLessonTempo);
  panel = ThreeDUI::Instance->Add3DUI(UINames::DanceNotesPanel);
  if (!panel) throw std::runtime_error("the notes panel did not load");
  FitPanelToScreen();
  constexpr float kBelowSpeech = 0.6f;  // else the speech bubble would hide the dancers' heads
  if (m_isGuide) panel->NeedInChildren<StageLift>()->middle = kBelowSpeech;
  m_Controller = panel->GetInChildren<DanceController>();
  DanceGame::LoadGameData();
}

void MusicDanceGame::OnUpdateGame(float tick) {
  DanceGame::OnUpdateGame(tick);
  FitPanelToScreen();  // desktop windows may be resized
}

// Scales the panel to narrow screens, which would cut off the outer keys.
void MusicDanceGame::FitPanelToScreen() {
  // Just the width shrinks: where the interface is 1.25 times as tall as kHeight, the panel is
  // drawn at 0.8 of its width. Wider screens keep 1.
  if (panel) panel->SetLocalScale({std::min(InterfaceRoot::kHeight / InterfaceRoot::Size().y, 1.0f), 1, 1});
}

void MusicDanceGame::OnGetScore(DanceScore score) {
  SCRIPTED(MusicDanceGame, OnGetScore, score);
  // The cast needs both enums to number the scores alike.
  m_TepScores.push_back(static_cast<Qm::PANJUNG>(score));
}
