#pragma once
#include "client/core/lua_object_base.hpp"
#include "client/net/ears.hpp"

class Listener;

// What windows and their cells share: taps, messages and events, each in one line and for as long as they
// live.
class WindowBase : public LuaObjectBase, public Ears {
 public:
  WindowBase();
  ~WindowBase() override;
  void OnTap(const std::string& path, Callback<void(Node*)> handler);  // in place of the former one
  void OnTap(const std::string& path, Callback<void()> handler);
  Listener* ListenerOf(const std::string& path);  // for presses and drags

 protected:
  virtual Node& Child(const std::string& path) = 0;  // throws an error that names it
};
