#pragma once
#include "client/claw/machine_parts.hpp"
#include "client/core/frame_steps.hpp"
#include "client/pay/riches.hpp"
#include "client/ui/ui_window.hpp"
#include "client/world/scene/effect_target.hpp"
#include "engine/animation/animator.hpp"

ENUM(ZhuaZiDir, Left, Right, Up, Down, NoMove);

// The claw machine. The claw lifts toys by physics; the server decides whether the grip holds and what is
// won. Lua sets up the machine (InitElement).
class WaWaJiWindow : public UIWindow {
 public:
  // The machine, its tokens and the side buttons: wawaji_window.cpp
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void InitElement();
  void RequestWaWaJiInfo();
  void OnGotWaWaJiInfo(const Bytes& ms);
  void InitWaWa();
  void OnUseTokenRes(const Bytes& ms);
  void buyWaWaCoinRes(const Bytes& ms);
  void OnGetTumblerRes(const Bytes& ms);  // only a hook for Lua
  void OnClickClose();
  void OnClickOpenTip();
  void OnClickRank();
  void OnClickJiFen();
  void OnClickGotoActivity();
  void OnClickMyWaWa();
  std::string GetTimeText(std::uint32_t seconds);

  // A round: wawaji_round.cpp
  void OnClickStart();
  void OnClickGrap();
  void RequestWaWaTokenUse();
  void RequestGrapWaWa(int itemId);
  void OnCheckGotRewardOrNot(const Bytes& ms);
  void RequestGetItemReq(int itemId);
  void OnGotWaWaReward(const Bytes& ms);
  void PlayZhuaZiAnim(std::string animName);
  void ResetGotStatus();

  // The claw and the view: wawaji_steering.cpp
  bool OnUpdate(float seconds) override;
  void OnMoveZhuaZi(Args pars);
  void MoveZhuaZi(ZhuaZiDir dir);
  void OnDargWawaJi(Node* go, Vector2 delta);
  void RotateWawaJi(float delta);

  Vector3 eulerAnglesMax{30, 90, 0}, eulerAnglesMin{30, -90, 0};  // the view at the ends of its orbit
  Vector3 lastRightCameraPos{-1250, 376, 662}, latLeftCameraPos{1274, 376, 638};
  Vector3 CameraStartPos{0, 376, -614}, CameraStartRotation{30, 0, 0};
  float CameraStartClipOfFar = 30, CameraStartFOV = 37.3f;
  Vector3 CameraOriPos{0}, CameraOriRotation{0};  // before the window opened
  float CameraOriClipOfFar = 0, CameraOriFOV = 0;
  Vector3 zhuaziOriPos{0}, ZhuaZiTargetPos{0};  // the claw at rest, over the chute; where it rises to
  float ZhuaZiSpeed = 0.005f,
        MoveSpeed = 0.1f;  // the claw's step; degrees of orbit for a unit of the layout
  float maxX = 0, minX = -0.45f, maxZ = 0.04f, minZ = -0.5f;

  Ref<Camera> CameraGo;
  Ref<Node> WawaJi, ZhuaZi, WaWaJiRotationPos;  // the machine, the claw, the middle of the orbit
  Ref<Animator> ZhuaZiAnim;
  std::vector<Ref<Collider>> zhuaZiBoxCollider;
  Ref<CatchWaWa> checkIfGetWawa;
  Ref<GotWaWa> mGotWaWaControl;
  Ref<WaWaJiCountDown> timeCoundDown;
  Ref<Riches> mRiches;
  Ref<Sprite> sprStart, sprGrap;
  Ref<EffectTarget> btnStartEffect, btnGrapEffect;
  std::vector<Ref<Node>> coinSpr, WaWaGosPool;

  std::vector<int> WaWaIdLst;
  int Token = -1, BuyCount = 0;  // `Token` is below 0 while unknown
  bool isGetInfo = false;        // the machine's toys are known
  bool isResetStart = false;     // a token has been inserted
  bool isAnimPlaying = false;    // a grab runs
  ZhuaZiDir m_dir = ZhuaZiDir::NoMove;
  FrameSteps steps;

 private:
  enum class Awaited { Nothing, Decision, Prize };
  bool CanSteer() const { return isResetStart && !isAnimPlaying; }
  void ShowStartButton(bool ready);
  void ShowGrabButton(bool ready);
  void ShowTokens();
  void RunWhileOpen(Routine routine, std::string_view name = {});  // stops when the window closes
  int ToyInGrip() const;                                           // 0: none
  int ToyBelowClaw() const;
  void Refresh();
  void SettleInterruptedGrab(bool hasLeft);
  void AskAgain();
  void EndRound();
  void LoseRound();
  Routine PlaceToys();
  Routine DropCoin();
  Routine PlayAnim1();
  Routine GetUpZhuaZi();
  Routine CheckIfGotWawa();
  Routine Await(Awaited answer);
  void StartAnswerTimeout(Awaited answer);
  Routine ReturnClaw();
  Routine PlayAnimGrpWaWa(int toy);
  Routine PlayAnim2NotGotWaWa();
  Routine EndRoundAfterDelay();

  Awaited awaited = Awaited::Nothing;
  int toyAtStake = 0;    // toy of the running grab, until the server has decided
  int toyInChute = 0;    // the toy claimed last
  bool isStale = false;  // refresh the machine after this grab
};
