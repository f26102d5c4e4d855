#pragma once
#include "client/net/ears.hpp"
#include "client/world/scene/effect_target.hpp"
#include "client/world/scene/floating_words.hpp"
#include "engine/animation/clip_player.hpp"
#include "engine/widgets/widgets.hpp"

class Role;
class RoleData;

// The board that floats over an avatar: nick, VIP level, badges, guild, and in a match combo, expression and
// experience. The template "Element/UserNameBoard" brings its widgets, a pool makes it, the avatar moves it.
class UserNameBoard : public FloatingWords, public Ears {
 public:
  Ref<Label> nameLabel, guildNameLab, m_Combo, labelAddExp, labelAddCoupleExp;
  Ref<Node> lingwu, badgeGo, guildGO, m_Perfect, addExp;
  Ref<Grid> badgeGrid;
  Ref<Image> guildIconTex;
  Ref<EffectTarget> guildIconEff;
  Ref<Sprite> m_VipSpr, m_Expression;
  Ref<Panel> panel;
  Ref<Widget> mark;  // a sign above the own name, which the others leave free
  Ref<Widget> sign;  // one beside the name, which goes where it goes

  void SetData(Role* role);
  void UpdateData();
  void UpdateGuild();
  void UpdateBadge(std::vector<int>& badgeIds);  // sorts the list
  void UpdatePosition(Vector3 position);
  void UpdateDepth();
  Rect Home() const;                               // of the name, over the head
  void StandAside(Vector2 from) { aside = from; }  // it belongs there now
  void Introduce();                                // after a tap on the avatar, or a line of it
  bool IsAt(Vector2 screenPoint) const;            // the name, as it is seen
  void UpdateScale(Vector3 scale);
  void setShow(bool show, bool isExtra);
  void OnCombo(int num, bool type);  // true: classic mode
  void OnExpression(int expression);
  void ChangeTeam(int team);
  void AddExp(int exp, int coupleexp);
  void OnLingwu(Args pars);
  void OnBadge(Args pars);
  void OnChangeNick(const Bytes& stream);  // the player's own, once the server has agreed
  // To the player: a partner, a guild mate, somebody followed.
  static bool Matters(std::shared_ptr<RoleData> data);
  Maybe<Role> Owner() const;
  const Camera* SceneCamera() const { return sceneCamera.get(); }  // that shows the avatar
  const Camera* BoardCamera() const { return boardCamera.get(); }  // that shows the board

  Routine HideCombo();
  Routine HideExpression();
  Routine UpdataAddExp();

  float Rank(Vector3 player) override;
  void FindPlace(FreePlaces& places) override;
  void Vanish() override;

  void Wake() override;
  void Start() override;
  void OnDestroy() override;

 private:
  Routine Reveal();
  void Restart(std::string_view routine);
  Handle role;
  int roleId = 0;  // its object's, under which the pool knows this board
  Ref<Node> roleNode;
  Ref<Camera> sceneCamera, boardCamera;
  std::vector<Ref<Node>> badges;
  bool IsIntroduced() const;
  bool HasNews() const;
  Rect WithCombo(const Rect& name) const;
  void PlaceSign();
  bool ClaimForGuild(const Rect& name, FreePlaces& places);
  void PlacePanel();
  float panelHeight = 0;
  Vector2 aside{0}, placed{0};  // from over the head: where it belongs, and where it lies
  float tie = 0;
  double tieHoldsUntil = 0, isIntroducedUntil = 0, badgesRestUntil = 0;
  bool isExtra = false, showsGuild = false;
};
