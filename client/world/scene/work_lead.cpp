/*
 * Runs a list of values as a chain of steps that outlives scene changes. AddWorkLead puts a
 * WorkLeadPack on a new node, Build turns the values into bricks, and stepbegin starts the first.
 * A brick's finish asks its check and starts the next one, so control passes from brick to brick
 * without a central loop. Going past the last brick destroys the node.
 */
#include "client/world/scene/work_lead.hpp"

#include "engine/objects/world.hpp"

namespace WorkLead {

DISTINCT(Step);  // else a Step would be taken for a number, which is a wait
CLASS(Brick, Object);
FIELDS(Brick, slot, workLeadPack, isfinish, beginwork, stepIsFinish);
METHODS(Brick, SetStepCheck, GetStepCheck, addRecord);
CLASS(Excu, Brick);
FIELDS(Excu, method, method2, param);
CLASS(WaitMsg, Brick);
FIELDS(WaitMsg, step);
CLASS(WaitTime, Brick);
FIELDS(WaitTime, time);
CLASS(WorkLeadPack, LuaBehaviour);

namespace {
// Plain functions are steps; WorkLead.StepIsFinish(function) is the check of the previous step.
struct WorkLeadForScripts {
  // Returns its argument unchanged. What counts is the type: Build takes a StepIsFinish for a
  // check, but a plain function for a step.
  static WorkLead::StepIsFinish StepIsFinish(WorkLead::StepIsFinish check) { return check; }
};
KNOWN_AS(WorkLeadForScripts, "WorkLead");
METHODS(WorkLeadForScripts, StepIsFinish);
}  // namespace

void Brick::addRecord(std::string key, Value value) { workLeadPack->addRecord(key, value); }

void Brick::finish() {
  SCRIPTED(Brick, finish);
  int answer = GetStepCheck();
  // The brick stays begun and unfinished, so a WaitMsg can try again at the next report.
  if (answer == 0) return;
  isfinish = true;
  // In a list of five, slot 2 calls stepbegin(3) if the answer is 1. If it is -1, it calls
  // stepbegin(5), which is past the end and destroys the flow.
  workLeadPack->stepbegin(answer > 0 ? static_cast<std::size_t>(slot) + 1 : workLeadPack->bricks.size());
}

void Excu::dowork() {
  if (method) method();
  if (method2) method2(param);
  finish();
}

void WaitMsg::onMsg(Args ob) {
  // The check runs here and again in finish, so it must bear being asked twice for one report.
  if (ob.size() > 0 && ob.Get<Step>(0) == step && GetStepCheck() != 0) finish();
}

void WaitTime::dowork() { workLeadPack->Run(workLeadPack->Wait(this, time)); }

WorkLeadPack* WorkLeadPack::AddWorkLead(Args ob) {
  SCRIPTED_STATIC(WorkLeadPack, AddWorkLead, ob);
  auto* pack = (new Node("WorkLead"))->Add<WorkLeadPack>();
  pack->Build(ob);
  // Must follow Build: callbacks run at once, one inside the other, so a flow of callbacks alone
  // can reach its end within this call.
  pack->stepbegin(0);
  return pack;
}

void WorkLeadPack::Build(const Args& ob) {
  auto add = [this]<class T>(std::unique_ptr<T> brick) {
    T* added = brick.get();
    brick->slot = static_cast<int>(bricks.size());
    brick->workLeadPack = this;
    bricks.push_back(std::move(brick));
    return added;
  };
  for (std::size_t i = 0; i < ob.size(); ++i) {
    const Value& entry = ob[i];
    if (entry.Is<MethodCallback1>() || entry.Is<std::shared_ptr<ScriptFunction>>()) {
      add(std::make_unique<Excu>())->method = entry.To<MethodCallback1>();
    } else if (entry.Is<MethodCallback2>()) {
      auto* brick = add(std::make_unique<Excu>());
      brick->method2 = entry.To<MethodCallback2>();
      // Takes the next entry out of the list, so a string here is not read as the name of a Step.
      // With no entry left, param keeps its default.
      if (++i < ob.size()) brick->param = ob[i];
    } else if (entry.Is<Step>()) {
      add(std::make_unique<WaitMsg>())->step = entry.To<Step>();
    } else if (entry.Is<std::string>()) {
      if (auto step = reflect::ValueOf<Step>(entry.To<std::string>()))
        add(std::make_unique<WaitMsg>())->step = *step;
    } else if (entry.Is<StepIsFinish>()) {
      if (!bricks.empty()) bricks.back()->SetStepCheck(entry.To<StepIsFinish>());
    } else if (entry.Is<float>() || entry.Is<double>() || entry.Is<int>() || entry.Is<std::int64_t>()) {
      add(std::make_unique<WaitTime>())->time = entry.To<float>();
    }
  }
}

void WorkLeadPack::stepbegin(std::size_t from) {
  if (from >= bricks.size()) return Destroy(node);
  Brick& brick = *bricks[from];
  brick.init();
  brick.beginwork = true;
  brick.dowork();
}

Routine WorkLeadPack::Wait(Ref<Brick> brick, float seconds) {
  // Even a wait of 0 seconds ends in a later frame, not inside stepbegin.
  co_await NextFrame();
  co_await Seconds(seconds);
  brick->finish();
}

void WorkLeadPack::msg(Args pars) {
  SCRIPTED(WorkLeadPack, msg, pars);
  for (auto& brick : bricks)
    if (brick->beginwork && !brick->isfinish) brick->onMsg(pars);
}

WorkLeadPack* WorkLeadPack::AutoDestroy() {
  SCRIPTED(WorkLeadPack, AutoDestroy);
  CallLater("DestroySelf", 10);
  return this;
}
void WorkLeadPack::DestroySelf() {
  SCRIPTED(WorkLeadPack, DestroySelf);
  Destroy(node);
}

void WorkLeadPack::addRecord(std::string key, Value value) {
  SCRIPTED(WorkLeadPack, addRecord, key, value);
  // A later value for the same key replaces the earlier one.
  records.insert_or_assign(key, value);
}

void WorkLeadPack::Wake() {
  LuaBehaviour::Wake();
  World::KeepAcrossScenes(node);
  Listen(MH_WorkLead, MA_WorkLead, {this, &WorkLeadPack::msg});
  Listen(MH_RESET, MA_RESET, {this, &WorkLeadPack::OnSignedOut});
}
// Ends the player's waiting flows. The flow that signs out is not waiting, and goes on.
void WorkLeadPack::OnSignedOut(Args) {
  // A callback that signs out is itself begun but not finished, hence the cast. The flow {signOut,
  // Step::Enter_World} survives, as its second brick has not begun yet.
  const auto waits = [](auto& brick) {
    return brick->beginwork && !brick->isfinish && !dynamic_cast<Excu*>(brick.get());
  };
  if (std::ranges::any_of(bricks, waits)) Destroy(node);
}

void WorkLeadPack::OnDestroy() {
  LuaBehaviour::OnDestroy();
  for (auto& brick : bricks) brick->release();
}

}  // namespace WorkLead
