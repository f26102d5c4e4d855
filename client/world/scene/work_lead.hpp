#pragma once
#include "client/core/callbacks.hpp"
#include "client/core/lua_behaviour.hpp"
#include "client/core/work_lead_step.hpp"
#include "client/net/ears.hpp"

// Flows of steps that continue across scene changes, given as a list of values:
//
//   WorkLeadPack::AddWorkLead({leaveRoom, Step::Enter_World, openWindow, Value("LoversTreeWindow")});
//
// A callback is called (one with a parameter gets the next entry), a number waits that many seconds, a Step
// waits until it is reported, and a StepIsFinish checks if the previous step is done. A Step may also be
// given by name: "Enter_World".
namespace WorkLead {

using StepIsFinish = Callback<int()>;  // 0: not yet; above: go on; below: drop the rest

class WorkLeadPack;

class Brick : public Object {
 public:
  int slot = 0;
  Ref<WorkLeadPack> workLeadPack;
  bool isfinish = false, beginwork = false;
  StepIsFinish stepIsFinish;

  virtual void init() {}
  virtual void release() {}
  virtual void onMsg(Args /*ob*/) {}
  virtual void dowork() {}
  void finish();
  void SetStepCheck(StepIsFinish fun) { stepIsFinish = std::move(fun); }
  int GetStepCheck() { return stepIsFinish ? stepIsFinish() : 1; }
  void addRecord(std::string key, Value value);
};

class Excu : public Brick {  // calls a function
 public:
  void dowork() override;
  MethodCallback1 method;
  MethodCallback2 method2;
  Value param;
};

class WaitMsg : public Brick {  // waits until `step` is reported
 public:
  void onMsg(Args ob) override;
  Step step{};
};

class WaitTime : public Brick {
 public:
  void dowork() override;
  float time = 0;
};

class WorkLeadPack : public LuaBehaviour, public Ears {
 public:
  static WorkLeadPack* AddWorkLead(Args ob);
  WorkLeadPack* AutoDestroy();  // destroys the flow after 10 seconds at the latest
  void addRecord(std::string key, Value value);

  void Wake() override;
  void OnDestroy() override;
  void msg(Args pars);

 private:
  friend class Brick;
  friend class WaitTime;
  void Build(const Args& ob);
  void stepbegin(std::size_t from);
  Routine Wait(Ref<Brick> brick, float seconds);
  void DestroySelf();
  void OnSignedOut(Args);
  std::vector<std::unique_ptr<Brick>> bricks;
  std::map<std::string, Value> records;
};

}  // namespace WorkLead
