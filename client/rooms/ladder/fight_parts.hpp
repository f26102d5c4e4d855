#pragma once
// The small things that the windows of a ladder fight share.
#include "client/core/lua_behaviour.hpp"
#include "client/protocol/records/rooms.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/widgets/widgets.hpp"

namespace FightCards {
void ShowHead(UIWindow& window, const std::string& path, const Qm::PacketBaseInfo& player);  // and the level
void ShowFighter(UIWindow& window, const std::string& path, const Qm::PacketSlotUserInfo& fighter,
                 int points);
void ShowSong(UIWindow& window, const Qm::PacketRoomInfo& room);
}  // namespace FightCards

// On the match's screen: what gives way to the fight's own bar.
class DanceGameLadderHideUI : public LuaBehaviour {
 public:
  std::vector<Ref<Node>> _hideUIs;
  Ref<Label> _timeLab, _timecutdown;
  void Hide();
};

// Passes the events of a window's clips on as MH_Ladder/MA_LadderAnim, with 0 to 6.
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

// Cheers a run of wins, until its clip is over.
class LadderCrazykillingAnim : public UIWindow {
 public:
  void OnInit() override;
  void OnDestroy() override;
  void onAnimFinish(Args args);
  void WaitClose(Args args);
};

// Covers the ladder while a rival is looked for, and not for ever.
class LadderOKMask : public UIWindow {
 public:
  float _autotime = 60;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void AutoClose(Args args);
};

class DanceGame1v1Window : public UIWindow {
 public:
  // Fires so many times, a period apart. A late frame does not shift the later ones.
  class Tick : public Object {
   public:
    Tick(float totaltime, MethodCallback1 fun, int maxnum);
    bool update();  // once a frame; whether it has fired
    void reset();
    int num() const { return _num; }  // of the next fire, from 1
    MethodCallback1 fun;

   private:
    double _time = 0;
    float _totaltime;
    bool _break = false;
    int _num = 1, _maxnum;
  };
};
