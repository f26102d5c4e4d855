#pragma once
#include "client/core/lua_object_base.hpp"
#include "client/net/ears.hpp"

class Listener;

// Base of windows and cells: registers handlers for taps, messages and events, which end with the object.
class WindowBase : public LuaObjectBase, public Ears {
 public:
  WindowBase();
  ~WindowBase() override;
  void OnTap(const std::string& path, Callback<void(Node*)> handler);  // replaces an earlier handler
  void OnTap(const std::string& path, Callback<void()> handler);
  Listener* ListenerOf(const std::string& path);  // for presses and drags

 protected:
  virtual Node& Child(const std::string& path) = 0;  // throws if missing
};
