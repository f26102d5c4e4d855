/*
 * Ties a component to a script object of the class named in `luaClass`. MakeScriptObject creates
 * it, RunScriptStep passes it the life-cycle steps, and CallByName the calls that the C++ class
 * does not know. Objects that Script does not own are never called.
 */
#include "client/core/lua_behaviour.hpp"

#include "engine/base/time.hpp"
#include "engine/objects/node.hpp"
#include "engine/script/script.hpp"

CLASS(LuaBehaviour, Component);
FIELDS(LuaBehaviour, luaClass, luaObj);

void LuaBehaviour::Wake() { MakeScriptObject(); }

void LuaBehaviour::MakeScriptObject() {
  // A copy still has the object of the component that it was copied from.
  const Value component = luaObj && Script::Owns(*luaObj) ? luaObj->Get("component") : Value();
  if (component.Is<LuaBehaviour*>() && component.To<LuaBehaviour*>() != this) luaObj = {};
  // Makes repeated calls harmless: an existing object is kept.
  if (luaClass.empty() || luaObj || !Script::IsRunning()) return;
  if (auto create = Script::Global("NewScriptObject").To<std::shared_ptr<ScriptFunction>>())
    luaObj = (*create)(luaClass, Value(this)).To<std::shared_ptr<ScriptTable>>();
}

std::shared_ptr<ScriptFunction> LuaBehaviour::ScriptMethod(std::string_view name) const {
  return luaObj && Script::Owns(*luaObj) ? reflect::ToFunction(luaObj->Get(name)) : nullptr;
}

bool LuaBehaviour::RunScriptStep(LifeStep step, const Value& argument) {
  if (step == LifeStep::Wake) MakeScriptObject();  // in case a script replaced Wake
  if (step == LifeStep::Start && !luaObj) {        // a script has named the class after AddComponent
    MakeScriptObject();
    // Wake and OnEnable passed before there was an object, so they are made up for here, in their
    // usual order and before Start.
    for (const LifeStep missed : {LifeStep::Wake, LifeStep::OnEnable})
      if (luaObj && IsActive()) RunGuarded(StepName(NameOf(missed)), [&] { RunScriptStep(missed, {}); });
    // The steps just made up for may have switched the component off, and then Start must not run.
    if (!IsActive()) return false;
  }
  auto method = ScriptMethod(NameOf(step));
  if (!method) return false;
  const bool isFrame = step == LifeStep::Update || step == LifeStep::LateUpdate;
  (*method)(luaObj, isFrame ? Value(Time::Frame()) : argument);
  return true;
}

// A C++ member wins over a script method of the same name. Script methods get their own object as
// first argument.
Value LuaBehaviour::CallByName(std::string_view name, const std::vector<Value>& arguments) {
  auto method = reflect::Has(this, name) ? nullptr : ScriptMethod(name);
  if (!method) return Component::CallByName(name, arguments);
  std::vector<Value> all{Value(luaObj)};
  all.insert(all.end(), arguments.begin(), arguments.end());
  return Script::CallSteps(*method, all);
}
