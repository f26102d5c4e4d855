#pragma once
#include "client/core/lua_behaviour.hpp"
#include "engine/widgets/widgets.hpp"

// The badge of a ladder level, with its stars. Drawn in Lua.
class GameBadgeCell : public LuaBehaviour {
 public:
  std::vector<Ref<Node>> _lights, _darks;  // the stars
  Ref<Image> _icon;
  int _lv = 1, _star = -1, _curlv = 1, _curstar = -2;  // requested, and shown

  void OnEnable() override;
  void setIcon(bool force);
  void SetData(int lv, int star);
  void SetData(int lv);  // with the level's stars
  void SetExp(int exp);
};
