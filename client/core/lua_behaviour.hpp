#pragma once
#include "engine/base/held.hpp"
#include "engine/objects/component.hpp"

// The base of the game's scene components. If `luaClass` is set, it has a script object, which refers back to
// it as `component` and gets its life-cycle calls by the same names (Wake, Start, Update, OnEnable ...).
class LuaBehaviour : public Component {
 public:
  std::string luaClass;
  Held<ScriptTable> luaObj;

  void Wake() override;  // overrides must call this first

 protected:
  bool RunScriptStep(LifeStep step, const Value& argument) override;
  Value CallByName(std::string_view method, const std::vector<Value>& arguments) override;

 private:
  void MakeScriptObject();
  std::shared_ptr<ScriptFunction> ScriptMethod(std::string_view name) const;
};
