#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/model/player/role_data.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/graphics/camera.hpp"

class Role;

// In the podium's scene: the dancers' places and the camera. The main camera is off meanwhile.
class GuildSofaPosition : public LuaBehaviour {
 public:
  std::vector<Ref<Node>> _pos, _pos2;  // by place, for boys and for girls
  Ref<Camera> _maincam;
  float _midx = 0, _leftx = 0, _rightx = 0;
  void Start() override;
  void OnDestroy() override;
};

// The podium: the ten best dancers of a guild. Set up in Lua.
class GuildBattleSofaWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;  // [guild, its name, its index in the ranking], or [0]: none has signed up
  void OnClose() override;
  void LoadScene();
  void UnLoadScene();
  void ChangeShowGuild(int guildid, std::string guildname, int guildslot);
  void setAllRole();
  void onBattleRankPlayerRes(const Bytes& ms);
  void onUserInfoRes(const Bytes& ms);

  void onCloseClick();
  void onbsgzClick();
  void onjfpmClick();
  void oncsdfClick();

  Ref<Node> _topguild, _normalguild;
  Ref<Label> _topname, _normalname;
  int _guildid = 0;
  std::string _guildname;
  int _guildidx = 0;
  std::vector<int> _player;  // players on the podium
  std::vector<std::shared_ptr<RoleData>> _roledata;
  std::vector<int> _playersn, _score, _cnt;  // all dancers of the guild
  std::vector<Ref<Role>> _roles;

 private:
  void RequestPlayers();
  void AddRole(Args);
  void ClearRoles();
};
