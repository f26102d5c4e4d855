#pragma once
#include "client/model/ladder/ladder_mgr.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/widgets.hpp"

// Shown during a ladder fight: both fighters' scores, and a bar of which the leader has more; red is left.
class DanceGame1v1RealTimeFight : public UIWindow {
 public:
  Ref<Label> _leftscore, _rightscore, _musictime, _finishcutdown, _mirrormusictime, _mirrorfinishcutdown;
  Ref<Sprite> _leftblock, _rightblock;
  Held<Qm::PacketSlotUserInfo> _leftdata, _rightdata;
  int m_RedScore = 0, m_BlueScore = 0;
  int _minlen = 0, _maxlen = 0, _targetlen = 0;
  float _movespeed = 100, _movetime = 1;

  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  bool OnUpdate(float seconds) override;

  void HideOldUI();
  void ShowContent();
  void onScoreMsg(Args args);
  Routine UpdateTeamScoreBar();
  void CalcBlockMoveAction();

  // Red's share of the bar. Both start with `base` points; a ratio of `rate` would fill it. Clamped: the
  // leader is always visible, but never has it all.
  static float ShareOfRed(int red, int blue, int base, float rate);

 private:
  int BarWidthOf(float share) const;
};
