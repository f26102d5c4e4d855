#pragma once
#include "client/core/callbacks.hpp"
#include "client/core/lua_behaviour.hpp"

// While lists and sliding panels move, their host (a ChatWindowUpdate) calls them with each frame's seconds.
namespace ChatInfo {

class ChatWindowUpdate {
 public:
  virtual ~ChatWindowUpdate() = default;
  virtual void AttachUpdate(MethodCallback2 callback) = 0;
  virtual void DettachUpdate(MethodCallback2 callback) = 0;
};

// Calls callbacks in each frame. These may attach or detach others.
class UpdateHelp : public Object {
 public:
  void AttachUpdate(MethodCallback2 callback) { changes.push_back({std::move(callback), true}); }
  void DettachUpdate(MethodCallback2 callback) { changes.push_back({std::move(callback), false}); }
  bool OnUpdate(float seconds);  // true when there is nothing left to call
  void Destroy() { destroyed = true; }

 private:
  struct Change {
    MethodCallback2 callback;
    bool add;
  };
  void Apply();
  std::vector<MethodCallback2> callbacks;
  std::vector<Change> changes;
  bool destroyed = false;
};

// Weak reference of a list to its host.
class Host {
 public:
  Host(ChatWindowUpdate* host = nullptr) : host(host), object(dynamic_cast<Object*>(host)) {}
  ChatWindowUpdate* get() const { return object ? host : nullptr; }

 private:
  ChatWindowUpdate* host;
  Ref<Object> object;
};

}  // namespace ChatInfo

// Host for windows that are not hosts: ChatUpdateHelper::GetInstance(Root.get()).
class ChatUpdateHelper : public LuaBehaviour, public ChatInfo::ChatWindowUpdate {
 public:
  static ChatUpdateHelper* GetInstance(Node* go);
  void AttachUpdate(MethodCallback2 callback) override;
  void DettachUpdate(MethodCallback2 callback) override;
  void Destroy();
  void LateUpdate() override;

 private:
  ChatInfo::UpdateHelp updateHelp;
};
