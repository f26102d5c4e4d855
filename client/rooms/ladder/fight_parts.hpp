#pragma once
// Helpers shared by the windows of a ladder fight.
#include "client/core/lua_behaviour.hpp"
#include "client/protocol/records/rooms.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/widgets/widgets.hpp"

namespace FightCards {
void ShowHead(UIWindow& window, const std::string& path, const Qm::PacketBaseInfo& player);  // with the level
void ShowFighter(UIWindow& window, const std::string& path, const Qm::PacketSlotUserInfo& fighter,
                 int points);
void ShowSong(UIWindow& window, const Qm::PacketRoomInfo& room);
}  // namespace FightCards

// The match's widgets that the fight's own bar replaces.
class DanceGameLadderHideUI : public LuaBehaviour {
 public:
  std::vector<Ref<Node>> _hideUIs;
  Ref<Label> _timeLab, _timecutdown;
  void Hide();
};

// Forwards clip events as MH_Ladder/MA_LadderAnim, with 0 to 6.
class DanceGame1v1FightBeginAnimFinish : public LuaBehaviour {
 public:
  void AnimationFinish();
  void AnimationFinish2();
  void AnimationFinish3();
  void AnimationFinish4();
  void AnimationFinish5();
  void AnimationFinish6();
  void AnimationFinish7();
};

// Celebrates a winning streak for one clip.
class LadderCrazykillingAnim : public UIWindow {
 public:
  void OnInit() override;
  void OnDestroy() override;
  void onAnimFinish(Args args);
  void WaitClose(Args args);
};

// Covers the ladder during matchmaking, with a timeout.
class LadderOKMask : public UIWindow {
 public:
  float _autotime = 60;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void AutoClose(Args args);
};

class DanceGame1v1Window : public UIWindow {
 public:
  // Calls `fun` `maxnum` times, every `totaltime` seconds. Late frames do not shift later calls.
  class Tick : public Object {
   public:
    Tick(float totaltime, MethodCallback1 fun, int maxnum);
    bool update();  // once a frame; true if `fun` was called
    void reset();
    int num() const { return _num; }  // number of the next call, from 1
    MethodCallback1 fun;

   private:
    double _time = 0;
    float _totaltime;
    bool _break = false;
    int _num = 1, _maxnum;
  };
};
