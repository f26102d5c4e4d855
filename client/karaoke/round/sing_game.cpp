// The old singing controller, for templates that name it: neither sends nor shows a voice, and scripts start
// the singer.
#include "client/karaoke/round/sing_controller.hpp"
#include "client/model/rooms/room.hpp"

class SingGame : public SingController {
 public:
  SingGame() { ways = {.hasVoice = false, .tail = 2, .listenersLead = 0.15f}; }
  void Wake() override;
  void OnGameStart(Args pars) override;
  void GuideFinished();
};

CLASS(SingGame, SingController);
FIELDS(Room, singGame);

void SingGame::Wake() {
  SingController::Wake();
  if (_room && !_isReplay) _room->singGame = this;
}

void SingGame::OnGameStart(Args pars) { SCRIPTED(SingGame, OnGameStart, pars); }

void SingGame::GuideFinished() {
  SCRIPTED(SingGame, GuideFinished);
  constexpr float kDelay = 0.1f;
  TimerManager::Instance().AddTimer(kDelay, {this, &SingGame::OnGameStart});
}
