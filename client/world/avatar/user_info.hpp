#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/model/player/role_data.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/label.hpp"

// Base of list rows that show a player and can be tapped.
class UserInfo : public LuaBehaviour {
 public:
  Held<RoleData> Data() const { return mData; }
  virtual void SetData(std::shared_ptr<RoleData> data);
  void OnClick() override;

 protected:
  Held<RoleData> mData;
};

// Shows how long the player has been online; counted in Lua.
class OnLineTime : public LuaBehaviour {
 public:
  static inline std::int64_t time = 0;
  Ref<Label> lab;
  static std::int64_t TimeOnLine();
  void Start() override;
  void OnLineTimer();
};
