#pragma once
#include "engine/base/held.hpp"
#include "engine/objects/component.hpp"

// The base of the game's scene components. When it names a script class, a script object stands beside it: it
// has the component as `component` and gets each step of its life under the same name (Wake, Start, Update,
// OnEnable ...).
class LuaBehaviour : public Component {
 public:
  std::string luaClass;
  Held<ScriptTable> luaObj;

  void Wake() override;  // a class that overrides it calls this first

 protected:
  bool HandStepOn(LifeStep step, const Value& argument) override;
  Value CallByName(std::string_view method, const std::vector<Value>& arguments) override;

 private:
  void MakeScriptObject();
  std::shared_ptr<ScriptFunction> ScriptMethod(std::string_view name) const;
};
