#pragma once
#include <deque>

#include "client/core/coordinate_conver.hpp"
#include "client/game/tutorial/cues.hpp"
#include "client/ui/ui_window.hpp"

// Overlay of a tutorial: starts each cue when the music reaches its time.
class DanceMovieWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  bool OnUpdate(float time) override;
  void AutoHideCollider();               // after the last cue, lets taps reach the match again
  void TimeCorrect();                    // only a hook for Lua
  void checkTool(Node* go, bool press);  // for cue authors: shows the pointer's place; Z saves a screenshot

  std::deque<DanceMovieConfigCell> _cfgcells;  // upcoming, by time
  std::vector<DanceMovieConfigCell> _handlecfgcells;
  float _totaltime = 0;  // the cues' clock

 private:
  void loadconfig();
  void onGuildBegin(Args pars);
  void startMove();
  void onTick(Args o);
  void IgnoreNextDelay(Args pars);
  void MoveTick(float t);
  DanceMovieAction* getfreeActionCell2Work(DanceMovieConfigCell::UIName name);
  void DestroyCallBack(DanceMovieAction* cell);
  Vector2 FrameSize();
  CoordinateConver& CoordinateConverter();

  DanceMovieConfigCell::GameType _gametype{};
  Held<CoordinateConver> _conver;
  std::vector<std::shared_ptr<DanceMovieAction>> _freeDanceMovieActions, _workDanceMovieActions;
  int _updatecountdown = 0, _increasenum = 0;
  float _musictimediff = 0;
  bool _startmove = false, _musicstart = false, _ignorenext = false, _autohidecollider = false;
};
