#pragma once
#include "client/couples/wedding/wedding_cutscene.hpp"
#include "client/ui/ui_window.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/base/held.hpp"

// The wedding ceremony, played by each client on its own. The rows of the table WeddingPlanning become six
// parallel chains of steps: the speeches, and the clips of couple, host and attendants. Doubles play them,
// while those players' avatars are hidden. At the end, or when the window closes, the garden is restored.
class WeddingMarchWindow : public UIWindow {
 public:
  struct workplanning {
    std::string title, content;  // speaker; line or clip, "1" for a pause
    float time = 0;              // seconds
  };
  using Step = std::shared_ptr<workplanning>;
  using Steps = std::vector<Step>;
  using TickTimeCallBack = Callback<void(Step)>;  // gets the ended step, or null to begin
  struct Tick {
    Held<workplanning> _planning;
    float _time = 0, _totaltime = 0;
    bool _break = false;  // true once it has ended
    TickTimeCallBack _callback;
    bool update(float seconds);
    void reset();
  };

  // Running steps: handlers add to the list for the next frame.
  std::vector<std::shared_ptr<Tick>> _Tick1, _Tick2;
  bool _uselist1 = true;
  Steps _npctalk, _maleanim, _femaleanim, _witnessanim, _bestmananim, _bestgirlanim;
  std::map<int, TickTimeCallBack> _worker;
  Ref<Role> _male, _female, _witness, _BestMan1, _BestMan2, _BestGirl1, _BestGirl2;
  Held<AnimationController> _camctrl;  // the room's own camera controller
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
  void IgnoreNextDelay(Args pars);  // skips the time of a long frame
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
  Step StartNextStep(Steps& chain, TickTimeCallBack handler);  // none for a pause and at the end
  void Play(const Ref<Role>& role, const Step& step);
  void PlayPartnerClip(const Ref<Role>& role, const Step& step);
  void HideReplacedAvatars(Args pars);
  void ShowReplacedAvatars(bool shown);
  void ReturnCoupleToStage(bool clean);

  WeddingCutscene stage;
};
