#pragma once
#include "client/couples/wedding/wedding_stage.hpp"
#include "client/ui/ui_window.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/base/held.hpp"

// The wedding itself, which each client plays by itself. The rows of the table WeddingPlanning become six
// chains of steps that run side by side: what is said, and what the couple, the host and the attendants do.
// They are played by doubles, while the avatars of those players are hidden. When the talk is over, or the
// window closes before, the garden is as it was.
class WeddingMarchWindow : public UIWindow {
 public:
  struct workplanning {
    std::string title, content;  // who speaks; a line or an animation, "1" for a pause
    float time = 0;              // seconds
  };
  using Step = std::shared_ptr<workplanning>;
  using Steps = std::vector<Step>;
  using TickTimeCallBack = Callback<void(Step)>;  // with the step that has ended, or none to begin
  struct Tick {
    Held<workplanning> _planning;
    float _time = 0, _totaltime = 0;
    bool _break = false;  // it has ended
    TickTimeCallBack _callback;
    bool update(float seconds);
    void reset();
  };

  // What is running: handlers add to the list that the next frame walks.
  std::vector<std::shared_ptr<Tick>> _Tick1, _Tick2;
  bool _uselist1 = true;
  Steps _npctalk, _maleanim, _femaleanim, _witnessanim, _bestmananim, _bestgirlanim;
  std::map<int, TickTimeCallBack> _worker;
  Ref<Role> _male, _female, _witness, _BestMan1, _BestMan2, _BestGirl1, _BestGirl2;
  Held<AnimationController> _camctrl;  // from before
  bool _ignoreNextDelay = false, _enterfinish = false;
  Ref<Node> _NPC;
  Ref<Label> _LabelText, _LabelTitle;

  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  bool OnUpdate(float seconds) override;
  void OnClose() override;

  void InitCfg();
  void StartWedding();
  void WeddingFinish(bool clean);  // clean: the window closes before the end
  void AddTick(std::shared_ptr<Tick> tick);
  bool IsTickEmpty();
  void IgnoreNextDelay(Args pars);  // the next frame was long for another reason
  bool ShowName(Step step);
  void EnterRoomNoticeRes(const Bytes& ms);
  void LeaveRoomNoticeRes(const Bytes& ms);

  void NpcTalk(Step ended);
  void MaleAnim(Step ended);
  void FeMaleAnim(Step ended);
  void WitnessAnim(Step ended);
  void BestManAnim(Step ended);
  void BestGirlAnim(Step ended);

 private:
  std::array<Ref<Role>*, 7> Models();
  Step Next(Steps& chain, TickTimeCallBack handler);  // none for a pause and at the end
  void Play(const Ref<Role>& role, const Step& step);
  void PlayPartner(const Ref<Role>& role, const Step& step);
  void HideTheirOwn(Args pars);
  void ShowTheirOwn(bool shown);
  void ReturnCouple(bool clean);

  WeddingStage stage;
};
