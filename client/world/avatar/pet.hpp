#pragma once
#include "client/world/avatar/companion.hpp"
#include "engine/base/held.hpp"

class Animator;
class Role;
namespace Qm {
struct PetInfo;
}

// A pet's model. Follows its owner, under the same parent node; without an owner it idles, and plays clips
// for windows.
class Pet : public Companion {
 public:
  Ref<Role> m_Owner;
  Vector3 m_Pos{0};        // place relative to the owner
  Vector3 m_TargetPos{0};  // `m_Pos` in parent space
  Ref<Animator> m_Animator;
  float m_Speed = 0.5f;  // minimum; faster when it lags behind
  bool m_IsRun = false;
  Held<Qm::PetInfo> petInfo;

  // Instantiates `model`. `OptionalFiles` must have fetched `PathOf`.
  static Maybe<Pet> Load(std::string model, int itemCode, Node* parent);
  static std::string PathOf(std::string model);

  void SetPetItemCode(int itemCode);
  void PlayAnim(std::string anim);
  void CheckTargetPos();
  void BeginIdle();
  void IdleOverTime();
  Routine PlaySpecial();
  Routine PlayTheAnim(std::string anim);

  void Wake() override;
  void Start() override;
  void Update() override;

 private:
  bool IsHungry() const;
  Vector3 PlaceBesideOwner() const;
  void JumpToOwner();
  void InterruptAnimation();
  void Play(const std::string& state);
};
