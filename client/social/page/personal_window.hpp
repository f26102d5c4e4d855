#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/model/player/role_data.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"

class Button;

// A player's page. Opened with [RoleData], with [RoleData, 3] at the badges, or with nothing for the player's
// own page. Also opens the avatar's board and the menu; its tabs are in Lua
// (content/scripts/social/page.lua).
class PersonalWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void OnReturn(Node* go);

  Held<RoleData> m_Data;
};

// The page's return button, on its template.
class PersonalInformation : public LuaBehaviour {
 public:
  void Wake() override;
  void OnReturn();

  Ref<Button> returnButton;
};
