// The bubble mode's match and window, private to this file.
#include "client/game/bubble/bubble_dance_recorder.hpp"
#include "client/game/rhythm/dance_game.hpp"
#include "client/game/rhythm/match_windows.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/songs/dance_song_data.hpp"
#include "engine/widgets/widgets.hpp"

class BubbleDanceWindow : public MatchWindow {};
CLASS(BubbleDanceWindow, MatchWindow);

class BubbleDanceGame : public DanceGame {
 public:
  void SetRecorder() override;
  void OnAwake() override;
  void LoadGameData() override;
  void OnPlayerMissed(int player, bool miss) override;
  void OnGetScore(DanceScore score) override;
};
CLASS(BubbleDanceGame, DanceGame);

void BubbleDanceGame::SetRecorder() {
  SCRIPTED(BubbleDanceGame, SetRecorder);
  // UpdateScoreUI in BubbleDanceController stores grades only if the current recording can be cast
  // to BubbleDanceRecorder, so this mode installs that type. Each call starts over with a new,
  // empty recorder.
  GameRecordManager::Instance().SetRecorder(std::make_shared<BubbleDanceRecorder>());
}

void BubbleDanceGame::OnAwake() {
  SCRIPTED(BubbleDanceGame, OnAwake);
  m_GameMode = Qm::GAMEMODE::SINGLE_GAMEMODE_PAOPAO;
}

void BubbleDanceGame::LoadGameData() {
  SCRIPTED(BubbleDanceGame, LoadGameData);
  constexpr unsigned kLessonTempo = 60, kNewcomerSong = DanceSongData::kLesson + 1;
  SetUpLessonSong(kLessonTempo);
  // The flag is raised for the one song whose ID directly follows kLesson; for another song it is
  // left as it was, not cleared.
  if (m_SongData->ID() == kNewcomerSong) m_isNewBee = true;
  constexpr Vector3 kBelowTheTeacher{0, 160, 0};
  // Moves the parent of the combo display, so whatever else hangs under that parent moves along.
  if (m_isGuide) m_Combo->node->Parent()->SetLocalPosition(kBelowTheTeacher);
  // The base loading runs last, with the flag and the layout already set.
  DanceGame::LoadGameData();
}

// The lesson shows no misses, and sends no scores.

void BubbleDanceGame::OnPlayerMissed(int player, bool miss) {
  SCRIPTED(BubbleDanceGame, OnPlayerMissed, player, miss);
  if (!m_isGuide) ShowMissState(player, miss);
}

void BubbleDanceGame::OnGetScore(DanceScore score) {
  SCRIPTED(BubbleDanceGame, OnGetScore, score);
  if (!m_isGuide) BufferScore(score);
}
