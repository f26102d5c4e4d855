#pragma once
#include "client/game/rhythm/dance_game.hpp"

ENUM(GameState, STATE_WAITING, STATE_READYGO, STATE_PLAYING);
ENUM(ReadyGoState, STATE_NONE, STATE_READY, STATE_3, STATE_2, STATE_1, STATE_GO);

// A classic match. It counts down on the song's first beats, reports every step at once, and lets couples
// dance the parts that the chart gives its steps.
class ClassicDanceGame : public DanceGame {
 public:
  enum CoupleRoundPart { kSolo = 1, kBoysTime = 2, kGirlsTime = 3, kCoupleDance = 10, kCouplePose = 11 };

  Ref<Node> m_BoysTime, m_GirlsTime;                     // banners, from the template
  std::vector<unsigned> baseScores{20, 30, 40, 50, 60};  // unused; kept for scripts
  GameState m_GameState = GameState::STATE_WAITING;
  ReadyGoState m_ReadyGoState = ReadyGoState::STATE_NONE;
  std::map<int, bool> m_preUseMiss;   // by dancer: true if the latest step was missed
  std::map<int, int> m_preUserScore;  // by dancer: the latest score

  void SetRecorder() override;
  void OnAwake() override;
  void LoadGameData() override;
  void OnUpdateGame(float tick) override;
  void OnGetScore(DanceScore score) override;
  void OnPlayerMissed(int player, bool miss) override;
  void GetScore(int id, int score, int rank) override;
  void OnRoleLeaveRoom(Args pars) override;
  Routine WaitScoreRankTick();
  Routine HideGo();

  // Couples: couple_parts.cpp
  int GetCurrentStep();  // judged steps
  int GetCurrentCouplePart();
  void ChangeCouplePart();
  Routine OnBoysTime();
  Routine OnGirlsTime();

 private:
  void Count(ReadyGoState state, Ref<Node> fading, Ref<Node> shown, unsigned sound);
  void OnCoupleStepResult(int player, bool miss);
  void BeginCoupleStep(int step);
  void DanceCoupleStep(const Dancer& dancer);
  void PlaceSoloist(Gender soloist);
  void WalkAroundPartner(Role* role, Node* mark, Vector3 front);
  Routine ShowBanner(Ref<Node> banner, unsigned sound);
};
