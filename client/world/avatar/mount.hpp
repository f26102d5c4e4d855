#pragma once
#include "client/core/lua_behaviour.hpp"
#include "engine/animation/animator.hpp"

class Role;

// An avatar's ride or throne.
class Mount : public LuaBehaviour {
 public:
  Ref<Role> m_Owner;
  int m_ID = 0;  // item code
  Ref<Animator> m_Animator;

  static Maybe<Mount> CreateMount(Role* role, int itemCode);   // none when its model is missing
  static Maybe<Mount> CreateBaozuo(Role* role, int itemCode);  // fixed to the avatar or one of its bones
  void SetPetItemCode(int itemCode);
  void PlayAnimation(std::string anim, bool crossFade, float starttime, float speed);
  int MaxPassenger();

  void Wake() override;

 private:
  static Maybe<Mount> Make(Node* object, Role* role, int itemCode);
};
