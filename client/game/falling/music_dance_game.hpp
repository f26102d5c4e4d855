#pragma once
#include "client/game/rhythm/dance_game.hpp"

class Sprite;

// The match of the falling notes. Its note controller is not in its window: it comes with the notes panel.
class MusicDanceGame : public DanceGame {
 public:
  Ref<Sprite> m_Finger;  // the lesson's finger, from the template

  void SetRecorder() override;
  void OnAwake() override;
  void LoadGameData() override;
  void OnUpdateGame(float tick) override;
  void OnGetScore(DanceScore score) override;

 private:
  void FitPanelToScreen();
  Ref<Node> panel;
};
