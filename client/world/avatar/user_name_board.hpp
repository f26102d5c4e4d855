#pragma once
#include "client/net/ears.hpp"
#include "client/world/scene/effect_target.hpp"
#include "client/world/scene/floating_words.hpp"
#include "engine/animation/clip_player.hpp"
#include "engine/widgets/widgets.hpp"

class Role;
class RoleData;

// Floats over an avatar: nick, VIP level, badges, guild, and briefly combo, expression or experience. The
// template "Element/UserNameBoard" has its widgets, NameBoards creates it, the avatar moves it.
class UserNameBoard : public FloatingWords, public Ears {
 public:
  Ref<Label> nameLabel, guildNameLab, m_Combo, labelAddExp, labelAddCoupleExp;
  Ref<Node> lingwu, badgeGo, guildGO, m_Perfect, addExp;
  Ref<Grid> badgeGrid;
  Ref<Image> guildIconTex;
  Ref<EffectTarget> guildIconEff;
  Ref<Sprite> m_VipSpr, m_Expression;
  Ref<Panel> panel;
  Ref<Widget> mark;  // a sign above the player's own name; other names avoid it
  Ref<Widget> sign;  // a sign beside the name; moves with it

  void SetData(Role* role);
  void UpdateData();
  void UpdateGuild();
  void UpdateBadge(std::vector<int>& badgeIds);  // sorts the list
  void UpdatePosition(Vector3 position);
  void UpdateDepth();
  Rect Home() const;                                  // place of the name, over the head
  void SetNameOffset(Vector2 from) { aside = from; }  // offset from `Home`
  void Introduce();                                   // shows the name for some seconds
  bool IsNameAt(Vector2 screenPoint) const;           // true if the point is over the visible name
  void UpdateScale(Vector3 scale);
  void setShow(bool show, bool isExtra);
  void OnCombo(int num, bool type);  // `type`: classic mode
  void OnExpression(int expression);
  void ChangeTeam(int team);
  void AddExp(int exp, int coupleexp);
  void OnLingwu(Args pars);
  void OnBadge(Args pars);
  void OnChangeNick(const Bytes& stream);  // updates the own nick, once the server has accepted it
  // True for self, partner, guild mates and followed players.
  static bool Matters(std::shared_ptr<RoleData> data);
  Maybe<Role> Owner() const;
  const Camera* SceneCamera() const { return sceneCamera.get(); }  // shows the avatar
  const Camera* BoardCamera() const { return boardCamera.get(); }  // shows the board

  Routine HideCombo();
  Routine HideExpression();
  Routine UpdataAddExp();

  float PlacementRank(Vector3 player) override;
  void FindPlace(FreePlaces& places) override;
  void Vanish() override;

  void Wake() override;
  void Start() override;
  void OnDestroy() override;

 private:
  Routine ShowAfterLayout();
  void Restart(std::string_view routine);
  Handle role;
  int roleId = 0;  // node id of the avatar: key in NameBoards
  Ref<Node> roleNode;
  Ref<Camera> sceneCamera, boardCamera;
  std::vector<Ref<Node>> badges;
  bool IsBeingIntroduced() const;
  bool ShowsEvent() const;
  Rect AreaWithCombo(const Rect& name) const;
  void PlaceSign();
  bool ClaimPlaceWithGuild(const Rect& name, FreePlaces& places);
  void PlacePanel();
  float panelHeight = 0;
  Vector2 aside{0}, placed{0};  // offsets from over the head: wanted, and current
  float relation = 0;
  double relationUntil = 0, isIntroducedUntil = 0, badgesRestUntil = 0;
  bool isExtra = false, showsGuild = false;
};
