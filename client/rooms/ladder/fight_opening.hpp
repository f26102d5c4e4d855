#pragma once
#include "client/game/rhythm/dance_game.hpp"
#include "client/model/ladder/ladder_mgr.hpp"
#include "client/ui/ui_window.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/base/held.hpp"

// The opening of a ladder fight. Pauses the match while the fighters enter one after the other and face each
// other, then resumes it, even after an error.
class DanceGame1v1FightBegin : public UIWindow {
 public:
  Ref<Node> _mask, _panel, _fireEffect, _centerroot, _userheadlight;
  Ref<Role> _leftrole, _rightrole;
  Held<AnimationController> _leftanimctrl, _rightanimctrl;  // from before the opening
  Held<Qm::PacketSlotUserInfo> _leftdata, _rightdata;
  Ref<Component> _motor;
  Ref<DanceGame> _game;
  Held<Room> _curroom;

  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;

  void PauseGame();
  void setContent();
  void InitRole();
  Routine Work();
  Routine PlayMusic();
  Routine ShowRole(Ref<Role> role);
  void ContinueGame();
  void AllFinish();
  void BeginCg();
  void onAnimFinish(Args args);
  void OnRoleLeaveRoom(Args args);

 private:
  Routine Present(Ref<Role> role, int side, std::string clip);
  void TakeStartingPlaces();
  void CutTo(int shot);  // 0 left fighter, 1 right, 2 both
  void FaceEachOther();
  void EndPoses();
  bool isCancelled = false;
};
