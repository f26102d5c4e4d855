#include "client/core/lua_behaviour.hpp"

#include "engine/base/time.hpp"
#include "engine/objects/node.hpp"
#include "engine/script/script.hpp"

CLASS(LuaBehaviour, Component);
FIELDS(LuaBehaviour, luaClass, luaObj);

namespace {

// Stands on the same node and hands each step on, whatever the client's class overrides.
class ScriptSteps : public Component {
 public:
  Ref<LuaBehaviour> client;

  void Tell(const char* step, std::initializer_list<Value> arguments = {}) {
    auto object = client ? client->luaObj : nullptr;
    auto function = object ? object->Get(Value(step)).To<std::shared_ptr<ScriptFunction>>() : nullptr;
    if (!function) return;
    std::vector<Value> all{Value(object)};
    all.insert(all.end(), arguments);
    function->Call(all.data(), all.size());
  }
  bool Has(const char* step) {
    return client && client->luaObj && !client->luaObj->Get(Value(step)).IsNone();
  }

  void Wake() override { Tell("Wake"); }
  void Start() override { Tell("Start"); }
  void OnEnable() override { Tell("OnEnable"); }
  void OnDisable() override { Tell("OnDisable"); }
  void OnDestroy() override { Tell("OnDestroy"); }
  void Update() override { Has("Update") ? Tell("Update", {Time::Frame()}) : Component::Update(); }
  void LateUpdate() override {
    Has("LateUpdate") ? Tell("LateUpdate", {Time::Frame()}) : Component::LateUpdate();
  }
  void FixedUpdate() override { Has("FixedUpdate") ? Tell("FixedUpdate") : Component::FixedUpdate(); }
  void OnPause(bool paused) override { Tell("OnPause", {paused}); }
  void OnFocus(bool gained) override { Tell("OnFocus", {gained}); }
  void OnTriggerEnter(Component* collider) override { Tell("OnTriggerEnter", {Value(collider)}); }
  void OnTriggerExit(Component* collider) override { Tell("OnTriggerExit", {Value(collider)}); }
  void OnClick() override { Tell("OnClick"); }
  void OnPress(bool down) override { Tell("OnPress", {down}); }
  void OnDrag(Vector2 pixels) override { Tell("OnDrag", {pixels}); }
};

}  // namespace
CLASS(ScriptSteps, Component);
FIELDS(ScriptSteps, client);

void LuaBehaviour::Wake() {
  if (luaClass.empty() || luaObj || !Script::IsRunning()) return;
  auto create = Script::Global("NewScriptObject").To<std::shared_ptr<ScriptFunction>>();
  if (!create) return;
  luaObj = (*create)(luaClass, Value(this)).To<std::shared_ptr<ScriptTable>>();
  auto* steps = new ScriptSteps;  // its client is known before its first step
  steps->client = this;
  node->Attach(steps);
}
