// The drum's match, recorder and window, private to this file.
#include "client/game/rhythm/dance_game.hpp"
#include "client/game/rhythm/match_windows.hpp"
#include "client/model/records/dance_recorder.hpp"
#include "client/model/records/game_record_manager.hpp"

// Adds nothing to MatchWindow and just gives the drum's window a type of its own.
class TaiguDanceWindow : public MatchWindow {};
CLASS(TaiguDanceWindow, MatchWindow);

class TaiguDanceRecorder : public DanceRecorder {};
CLASS(TaiguDanceRecorder, DanceRecorder);
// Ties this recorder type to mode 3, so that number and the type belong together.
RECORDER_OF_MODE(3, TaiguDanceRecorder);

// Sets the drum's mode and recorder and otherwise hands its work to helpers of the base class.
class TaiguDanceGame : public DanceGame {
 public:
  void SetRecorder() override;
  void OnAwake() override;
  void LoadGameData() override;
  void OnPlayerMissed(int player, bool miss) override;
  void OnGetScore(DanceScore score) override;
};
CLASS(TaiguDanceGame, DanceGame);

void TaiguDanceGame::SetRecorder() {
  SCRIPTED(TaiguDanceGame, SetRecorder);
  // Each call hands over a new recorder, so no strokes are carried over from an earlier one.
  GameRecordManager::Instance().SetRecorder(std::make_shared<TaiguDanceRecorder>());
}

void TaiguDanceGame::OnAwake() {
  SCRIPTED(TaiguDanceGame, OnAwake);
  m_GameMode = Qm::GAMEMODE::SINGLE_GAMEMODE_TAIKO;
}

void TaiguDanceGame::LoadGameData() {
  SCRIPTED(TaiguDanceGame, LoadGameData);
  constexpr unsigned kLessonTempo = 91;
  // The lesson's song is set up before the base class loads the game data, and this order must
  // stay.
  SetUpLessonSong(kLessonTempo);
  DanceGame::LoadGameData();
}

void TaiguDanceGame::OnPlayerMissed(int player, bool miss) {
  SCRIPTED(TaiguDanceGame, OnPlayerMissed, player, miss);
  ShowMissState(player, miss);
}

void TaiguDanceGame::OnGetScore(DanceScore score) {
  SCRIPTED(TaiguDanceGame, OnGetScore, score);
  BufferScore(score);
}
