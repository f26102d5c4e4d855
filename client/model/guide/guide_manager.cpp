/*
 * Leads the player through guides made of linked steps, which are grouped into units; progress is
 * kept with the server per unit, not per step. Steps must be added before the server's list of
 * finished units arrives, since that answer sorts the known units into forced and optional
 * unfinished ones. An MA_GuideActive message then picks a step, ActiveGuide prepares it, and a
 * timer or a matching trigger shows it as a window or an arrow. OnGuideNext moves along the links
 * until EndGuide. The methods share curentGuide, null when no guide runs, and a repeating check
 * repairs or drops a step that got stuck.
 */
#include "client/model/guide/guide_manager.hpp"

#include "client/config/rows/guides.hpp"
#include "client/core/guide_trigger.hpp"
#include "client/core/path_manager.hpp"
#include "client/model/guide/judgment.hpp"
#include "client/model/pets/pet_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/tasks/task_manager.hpp"
#include "client/protocol/guide_units.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/resources/resource_loader.hpp"
#include "engine/base/held.hpp"
#include "engine/graphics/camera.hpp"
#include "engine/templates/template.hpp"

using namespace Qm;

CLASS(GuideManager, LuaObjectBase);
FIELDS(GuideManager, openGuide, unfinishForceGuides, unfinishOptionGuides, finishGuides, curentGuide,
       guideConfigs, guideUnits);
MAY_BE_NONE(GuideManager, curentGuide);
METHODS(GuideManager, IsShown);

namespace {

const std::string kMask = "GuideMaskWindow";
// Values of a step's finishType: they tell whether its unit counts as finished when the step
// starts or when it is left. With another value the step does not finish the unit.
constexpr int kFinishesAtStart = 1, kFinishesAtEnd = 2;
constexpr float kLookSeconds = 0.25f;
constexpr int kMostFailedChecks = 60;  // 15 seconds: enough for a room to load

void Raise(MsgHandle handle, MsgAction action, Args pars = {}) {
  ClientMsgDispatcher::Instance().Dispatch(handle, action, std::move(pars));
}

GuideType TypeOf(const NoviceGuide& step) { return static_cast<GuideType>(step.type); }

// An empty name means that the step has no window: arrows, empty steps and unknown types.
// ShowGuideUI handles the first two beforehand, so there it stands for a bad type.
std::string WindowOf(const NoviceGuide& step) {
  switch (TypeOf(step)) {
    case GuideType::GT_Choose:
      return "GuideStartWindow";
    case GuideType::GT_Dialog:
      return "GuideWindow";
    case GuideType::GT_Finger:
      return "Guide2Window";
    default:
      return "";
  }
}

// Only finger steps point at a control through a window, so other types do not count as missing
// one.
bool IsControlMissing(const NoviceGuide& step) {
  return TypeOf(step) == GuideType::GT_Finger && !GuideManager::IsShown(step.target);
}

bool IsOpen(const std::string& window) {
  return std::ranges::count(UIManager::Instance().OpeningHoverWindow(), window) > 0;
}

// An empty position or rotation leaves that part of the camera as it is. The message follows once
// both are set, so listeners see the final view.
void MoveCamera(const NoviceGuide& step) {
  if ((step.cameraPos.empty() && step.cameraRot.empty()) || !Camera::Main()) return;
  Node* camera = Camera::Main()->node;
  if (!step.cameraPos.empty()) camera->SetLocalPosition(Helper::ParseVector3(step.cameraPos));
  if (!step.cameraRot.empty()) camera->SetLocalAngles(Helper::ParseVector3(step.cameraRot));
  Raise(MH_Building, MA_Refresh);
}

}  // namespace

GuideManager::GuideManager() {
  Listen<CS_PacketIntroInfoRes>({this, &GuideManager::onGuideInfoRes});
  Listen<CS_PacketIntroUpdateRes>({this, &GuideManager::onGuideUpdateRes});
  Listen(MH_Guide, MA_GuideActive, {this, &GuideManager::OnActiveGuide});
  Listen(MH_Guide, MA_GuideTrigger, {this, &GuideManager::OnTriggerWindow});
  Listen(MH_Guide, MA_GuideNext, {this, &GuideManager::OnGuideNext});
  Listen(MH_Guide, MA_GuideCloseWeak, {this, &GuideManager::OnGuideCloseWeak});
  Listen(MH_RESET, MA_RESET, {this, &GuideManager::AppReset});
  // A lost connection loses requests: unless the step's target is still shown, the unit restarts when
  // possible. The same after leaving a room, or failing to enter one.
  Listen(MH_Reconnect, MA_Refresh, [this](Args news) {
    // A step without a target does not count as shown, so it ends here.
    const bool goesOn = curentGuide && IsShown(curentGuide->target);
    if (news.Get<bool>(1, false) && !goesOn) EndGuide();
  });
  Listen<CS_PacketRoomLeaveRes>([this](const Bytes&) { EndGuide(); });
  Listen<CS_PacketRoomEnterRes>([this](const Bytes& answer) {
    if (Message::Read<CS_PacketRoomEnterRes>(answer)->res != ret_error_code::ERROR_NONE) EndGuide();
  });
}

bool GuideManager::IsGuiding() {
  SCRIPTED(GuideManager, IsGuiding);
  return curentGuide != nullptr;
}

// Reads the flag of the unit's first step, so the answer stays the same throughout a unit even if
// a later step differs. No guide, or a unit without steps here, gives false.
bool GuideManager::IsForceGuiding() {
  SCRIPTED(GuideManager, IsForceGuiding);
  const auto unit = curentGuide ? guideUnits.find(curentGuide->unit) : guideUnits.end();
  return unit != guideUnits.end() && unit->second.front()->force;
}

bool GuideManager::IsShown(std::string target) { return !target.empty() && World::Find(target); }

bool GuideManager::CheckCanOpenWindow(std::string winName, std::string& tip) {
  SCRIPTED(GuideManager, CheckCanOpenWindow, winName, tip);
  tip.clear();
  return true;
}

// Units

void GuideManager::AddGuideConfig(Step guide) {
  SCRIPTED(GuideManager, AddGuideConfig, guide);
  guideConfigs[Held(guide)->id] = guide;
  // The order of adding matters: the unit starts with its first step, whose force flag also
  // decides which unfinished list the unit joins.
  guideUnits[guide->unit].push_back(guide);
}

void GuideManager::ClearGuideConfig() {
  SCRIPTED(GuideManager, ClearGuideConfig);
  guideConfigs.clear();
  guideUnits.clear();
  // These lists must go along with guideUnits, because OnActiveGuide looks their units up with
  // at(), which throws for a missing one.
  unfinishForceGuides.clear();
  unfinishOptionGuides.clear();
}

void GuideManager::GetGuideInfoReq() {
  SCRIPTED(GuideManager, GetGuideInfoReq);
  Client::Send<CS_PacketIntroInfoReq>();
}

void GuideManager::onGuideInfoRes(const Bytes& ms) {
  SCRIPTED(GuideManager, onGuideInfoRes, ms);
  unfinishForceGuides.clear();
  unfinishOptionGuides.clear();
  // finished is the local list from before this answer. It is empty after AppReset, so one
  // account's units are not sent for the next.
  const auto finished = std::exchange(finishGuides, Message::Read<CS_PacketIntroInfoRes>(ms)->introlist);
  // kAll stands for every unit: guiding is switched off and both unfinished lists stay empty.
  if (std::ranges::count(finishGuides, GuideUnits::kAll)) {
    openGuide = false;
    return;
  }
  // If the local list was 1, 2, 3 and the server names 1 and 2, unit 3 is added again and resent.
  // This must precede the sorting below, or unit 3 would be offered once more.
  for (int unit : finished) {  // resends units whose message was lost with the connection
    if (unit == GuideUnits::kAll || std::ranges::count(finishGuides, unit)) continue;
    finishGuides.push_back(unit);
    UpdateGuideReq(unit);
  }
  for (auto& [unit, steps] : guideUnits)
    if (!std::ranges::count(finishGuides, unit))
      (steps.front()->force ? unfinishForceGuides : unfinishOptionGuides).push_back(unit);
}

void GuideManager::UpdateGuideReq(int unit) {
  SCRIPTED(GuideManager, UpdateGuideReq, unit);
  Client::Send<CS_PacketIntroUpdateReq>([&](auto& request) { request.intro = unit; });
}

void GuideManager::onGuideUpdateRes(const Bytes& ms) {
  SCRIPTED(GuideManager, onGuideUpdateRes, ms);
  Helper::CheckServerErrorCode(Message::Read<CS_PacketIntroUpdateRes>(ms)->res);
}

// Moves the unit to the finished list at once, without waiting for the server, so conditions on
// finished units see it immediately. The guide itself goes on.
void GuideManager::FinishiGuide() {
  SCRIPTED(GuideManager, FinishiGuide);
  if (!curentGuide) return;
  std::erase(curentGuide->force ? unfinishForceGuides : unfinishOptionGuides, curentGuide->unit);
  finishGuides.push_back(curentGuide->unit);
  UpdateGuideReq(curentGuide->unit);
}

// Starting a step

bool GuideManager::GetActiveGuide(Step guide) {
  SCRIPTED(GuideManager, GetActiveGuide, guide);
  const auto me = RoleManager::Instance().SelfData();
  // The upper limit is exclusive: with needLevel 5 and expireLevel 10, levels 5 to 9 qualify.
  // Without role data no step does.
  if (!me || me->Level < guide->needLevel || me->Level >= guide->expireLevel) return false;
  const auto holds = [](const std::string& condition, const std::vector<int>& list) {
    return condition.empty() || JudgmentExpression(condition, list).Judgment();
  };
  // All conditions must hold, and an empty one holds by itself. The text of petCondition is not
  // evaluated: if there is one, having any pet is enough.
  return holds(guide->guideCondition, finishGuides) &&
         holds(guide->taskCondition, TaskManager::Instance().canGetTasks) &&
         holds(guide->taskFinishCondition, TaskManager::Instance().finishiTasks) &&
         (guide->itemCondition.empty() || ItemJudgmentExpression(guide->itemCondition).Judgment()) &&
         (guide->itemTypeCondition.empty() ||
          ItemTypeJudgmentExpression(guide->itemTypeCondition).Judgment()) &&
         (guide->petCondition.empty() || !PetManager::Instance().pets.empty());
}

// Two arguments are the ids of two steps to choose from, as OnGuideNext passes them. Otherwise the
// first steps of the unfinished units compete, forced units before optional ones. The first
// candidate whose conditions hold wins, and a running guide is not interrupted.
void GuideManager::OnActiveGuide(Args args) {
  SCRIPTED(GuideManager, OnActiveGuide, args);
  if (!openGuide || curentGuide) return;
  std::vector<Step> candidates;
  if (args.size() == 2) {
    for (int id : {args.Get<int>(0), args.Get<int>(1)})
      if (guideConfigs.contains(id)) candidates.push_back(guideConfigs[id]);
  } else {
    for (auto* units : {&unfinishForceGuides, &unfinishOptionGuides})
      for (int unit : *units) candidates.push_back(guideUnits.at(unit).front());
  }
  const auto found = std::ranges::find_if(candidates, [this](auto& step) { return GetActiveGuide(step); });
  if (found == candidates.end()) return;
  curentGuide = *found;
  ActiveGuide();
  Raise(MH_BuildName, MA_Refresh);
}

void GuideManager::ActiveGuide() {
  SCRIPTED(GuideManager, ActiveGuide);
  const Step step = curentGuide;
  if (!step) return;
  isTriggered = false;
  failedChecks = 0;
  // Must come before SetMask, which overwrites the flag tested here.
  if (!step->force && isOpenGuideMaskWindow) CloseGuideWindow();
  SetMask(step->force);
  MoveCamera(*step);
  // Finishing at the start means that the unit is not offered again even if the player breaks it
  // off.
  if (step->finishType == kFinishesAtStart) FinishiGuide();
  auto& timers = TimerManager::Instance();
  // Removes a wait left by the former step, which would otherwise show this step before its own
  // trigger.
  timers.DelTimer({this, &GuideManager::WaiteTriggerGuide});
  if (step->triggerType == static_cast<int>(GuideTriggerType::GTT_Immediately))
    timers.AddFarmeTimer(1, {this, &GuideManager::WaiteTriggerGuide});
  // Watch renews its own timer, so the old one must go first; two running chains would count
  // failed checks twice as fast.
  timers.DelTimer({this, &GuideManager::Watch});
  timers.AddTimer(kLookSeconds, {this, &GuideManager::Watch});
}

void GuideManager::OnTriggerWindow(Args args) {
  SCRIPTED(GuideManager, OnTriggerWindow, args);
  const auto type = args.Get<GuideTriggerType>(0);
  // Type and parameter must both match, so triggers meant for other steps pass without effect.
  if (!curentGuide || static_cast<int>(type) != curentGuide->triggerType ||
      args.Get<std::string>(1) != curentGuide->triggerParam)
    return;
  if (type == GuideTriggerType::GTT_GetServerMsg)  // after the message's own handlers
    TimerManager::Instance().AddFarmeTimer(1, {this, &GuideManager::WaiteTriggerGuide});
  else
    ShowGuideUI();
}

void GuideManager::WaiteTriggerGuide(Args args) {
  SCRIPTED(GuideManager, WaiteTriggerGuide, args);
  ShowGuideUI();
}

// Showing a step

void GuideManager::ShowGuideUI() {
  SCRIPTED(GuideManager, ShowGuideUI);
  const Step step = curentGuide;
  if (!step) return;
  // Set before the control is looked for, so that Watch tries again when the control was missing
  // at this moment.
  isTriggered = true;
  if (TypeOf(*step) == GuideType::GT_Arrow) return ShowWeakGuide();
  // An empty step shows nothing and just leads on, carrying out its special operation and
  // finishing its unit where configured.
  if (TypeOf(*step) == GuideType::GT_Empty) return OnGuideNext({});
  const std::string window = WindowOf(*step);
  if (window.empty()) {
    LogError(Format("guide : {0} 's type is error!", step->id));
    return SkipGuideUnit();
  }
  if (IsControlMissing(*step)) return CloseGuideWindow();  // the control may appear later: see Watch
  // Consecutive steps of one type keep their window open; the message below then brings the new
  // step.
  if (window != openingGuideWindow) CloseGuideWindow();
  SetMask(step->force);
  openingGuideWindow = window;
  UIManager::OpenWindow(window);
  Raise(MH_Guide, MA_GuideShow, {step});
}

// Loads the arrow on first use and keeps it. A failed load stays null and is tried again at the
// next call.
std::shared_ptr<Template> GuideManager::WeakGuidePfb() {
  if (!weakGuidePfb)
    weakGuidePfb =
        Common::ResourceLoader::Load<Template>(PathManager::Instance().GetUIPrefabPath("GuideArrow.tmpl"));
  return weakGuidePfb;
}

void GuideManager::ShowWeakGuide() {
  SCRIPTED(GuideManager, ShowWeakGuide);
  const Step step = curentGuide;
  if (!step) return;
  if (weakGuideGo) DestroyNow(weakGuideGo.get());
  if (step->target.empty()) {
    LogError(Format("The target of the guide : {0} is empty!", step->id));
    return SkipGuideUnit();
  }
  const auto target = World::Find(step->target);
  const bool beganWithIt = step->contentEx1.empty();  // the unit began as the target was visible, a frame ago
  // Takes the part before the first slash: "Root/Panel/Button" gives "Root", and a target without
  // a slash is used whole. If that root is gone, the player has left the place.
  const bool hasLeft = !IsShown(step->target.substr(0, step->target.find('/')));
  // Ending keeps an unfinished unit available for a later start, while the skip below drops it
  // from the lists.
  if (!target && (beganWithIt || hasLeft)) return EndGuide();
  if (!target || !WeakGuidePfb()) {
    LogError("Can't find the target : " + step->target);
    return SkipGuideUnit();
  }
  // The arrow becomes a sibling of the target, so the target's local position plus the offset
  // fits: a target at (100, 50, 0) with offset (10, -20) puts it at (110, 30, 0).
  weakGuideGo = weakGuidePfb->Instantiate(target->Parent());
  weakGuideGo->name = "GuideArrow";
  weakGuideGo->SetLayerOfTree(target->layer);
  weakGuideGo->SetLocalPosition(target->LocalPosition() + Vector3(Helper::ParseVector2(step->fixPos), 0));
  weakGuideGo->Tell("SetInfo", {target, step->content});
}

// Repairs a step after scene changes, late or vanished controls, and refused requests.
void GuideManager::Watch(Args) {
  const Step step = curentGuide;
  if (!step) return;
  // Renewed before the checks, so each way out below keeps the watch running; it stops at the
  // first call without a current step.
  TimerManager::Instance().AddTimer(kLookSeconds, {this, &GuideManager::Watch});
  if (!isTriggered && !step->force) return;  // a step that blocks nothing
  if (isTriggered && WindowOf(*step).empty()) return;
  // A unit begins where its first control is visible, so the player has moved on.
  if (isTriggered && IsControlMissing(*step) && guideUnits[step->unit].front() == step) return EndGuide();
  if (isTriggered && !IsControlMissing(*step)) {
    // One good check starts the count afresh, so only failures in a row lead to skipping.
    failedChecks = 0;
    if (!IsOpen(WindowOf(*step))) ShowGuideUI();
  } else if (++failedChecks > kMostFailedChecks) {
    // Reached at the 61st failed check in a row. A forced step still waiting for its trigger
    // counts as failing too, so its mask cannot block the player for good.
    LogError(isTriggered ? "can't find target : " + step->target
                         : Format("guide : {0} waits in vain for {1}", step->id, step->triggerParam));
    SkipGuideUnit();
  } else {
    CloseGuideWindow();
  }
}

// Leaving a step

void GuideManager::OnGuideNext(Args args) {
  SCRIPTED(GuideManager, OnGuideNext, args);
  const Step step = curentGuide;
  if (!step) return;
  // The arguments tell how the step was left: a bool is the player's choice, an int a press on an
  // arrow, and none a plain step onward.
  const bool isChoice = args.size() > 0 && args[0].Is<bool>();
  if (args.size() > 0 && !isChoice) {
    if (!args[0].Is<int>()) return LogError("The parma is error!");
    showNextWeakGuide = true;
  }
  if (step->specialOperation) Raise(MH_Guide, MA_GuideSpecialOperation, {step->specialOperation});
  // Must run while curentGuide is still set, and before the next step is judged, since its
  // conditions may ask for this unit.
  if (step->finishType == kFinishesAtEnd) FinishiGuide();

  // OnActiveGuide does nothing while a guide is current, so the old step must be cleared first.
  curentGuide = nullptr;
  // With next 12 and nextEx 15, a choice of true leads to 15 and false to 12. Without a choice,
  // both are tried below in that order, and the first whose conditions hold starts.
  const int id = isChoice && args.Get<bool>(0) ? step->nextEx : step->next;
  if (!isChoice && step->next && step->nextEx) {
    OnActiveGuide({step->next, step->nextEx});
  } else if (id && guideConfigs.contains(id)) {
    // A single successor starts without a check of its conditions.
    curentGuide = guideConfigs[id];
    ActiveGuide();
  } else if (id) {
    LogError(Format("can't find guide : {0}", id));
  }
  if (!curentGuide) EndGuide();
}

void GuideManager::OnGuideCloseWeak(Args args) {
  SCRIPTED(GuideManager, OnGuideCloseWeak, args);
  // Waits one frame so that a press in the same frame can set showNextWeakGuide first, whichever
  // message comes earlier.
  TimerManager::Instance().AddFarmeTimer(1, {this, &GuideManager::WaitCloseWeakGuide});
}

void GuideManager::WaitCloseWeakGuide(Args args) {
  SCRIPTED(GuideManager, WaitCloseWeakGuide, args);
  // Reading also resets the mark, so one press spares the guide from one closing only.
  const bool wasPressed = std::exchange(showNextWeakGuide, false);
  if (!wasPressed && curentGuide && TypeOf(*curentGuide) == GuideType::GT_Arrow) EndGuide();
}

// Needs a current step. The unit leaves the local lists but is not reported as finished, so the
// server's next list can bring it back.
void GuideManager::SkipGuideUnit() {
  std::erase(unfinishForceGuides, curentGuide->unit);
  std::erase(unfinishOptionGuides, curentGuide->unit);
  EndGuide();
}

// Also works when no guide runs. An unfinished unit stays in its list and can start again. Timers
// still pending find curentGuide null and do nothing.
void GuideManager::EndGuide() {
  curentGuide = nullptr;
  if (weakGuideGo) DestroyNow(weakGuideGo.get());
  SetMask(false);
  CloseGuideWindow();
}

void GuideManager::CloseGuideWindow() {
  // The stored name is emptied before the window closes, so a nested call during closing finds
  // nothing left to close.
  if (!openingGuideWindow.empty()) UIManager::CloseWindow(std::exchange(openingGuideWindow, ""), true);
}

void GuideManager::SetMask(bool on) {
  // The old state decides about closing, so a mask that was not opened here is left alone, while
  // switching on asks for the window each time.
  const bool wasOn = std::exchange(isOpenGuideMaskWindow, on);
  if (on)
    UIManager::OpenWindow(kMask);
  else if (wasOn)
    UIManager::CloseWindow(kMask, true);
}

// Keeps the steps: all accounts share them.
void GuideManager::AppReset(Args args) {
  SCRIPTED(GuideManager, AppReset, args);
  EndGuide();
  // Switched on again because the former account may have finished all units, which turns guiding
  // off.
  openGuide = true;
  unfinishForceGuides.clear();
  unfinishOptionGuides.clear();
  finishGuides.clear();
}
