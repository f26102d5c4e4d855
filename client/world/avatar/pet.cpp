/*
 * Keeps a pet model beside its owner and plays its idle, run and hunger clips. With an owner, a
 * repeating check compares the place beside it with the last target; once that place has moved,
 * the check switches to running, and Update then moves the pet each frame until JumpToOwner puts
 * it on the spot and restarts both the idle clip and the check. Idling is a loop of its own:
 * BeginIdle sets a random timer, the timer plays a special clip, and the end of that clip returns
 * to BeginIdle.
 */
#include "client/world/avatar/pet.hpp"

#include "client/core/prefab_manager.hpp"
#include "client/model/pets/pet_manager.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/base/random.hpp"

CLASS(Pet, Companion);
FIELDS(Pet, m_Owner, m_Pos, m_TargetPos, m_Animator, m_Speed, m_IsRun, petInfo);

namespace {
constexpr int kHungryBelow = 40;
constexpr float kThere = 0.01f, kOutOfReach = 8;  // beyond `kOutOfReach` the pet teleports
// At distance 2 the pet runs 6 units a second; with `m_Speed` at 0.5, the minimum takes over below
// a distance of about 0.17.
constexpr float kHurry = 3;                       // units a second per unit of distance
constexpr float kCheckSeconds = 1, kShortestIdle = 4, kLongestIdle = 8, kFadeSeconds = 0.15f;
constexpr const char* kModels = "Optional_1/Avatar/";
}  // namespace

std::string Pet::PathOf(std::string model) {
  SCRIPTED_STATIC(Pet, PathOf, model);
  return kModels + model + ".prefab";
}

// `parent` must not be null, as its layer is passed on to the copy. The item code is set here
// because Start looks up `petInfo` by it.
Maybe<Pet> Pet::Load(std::string model, int itemCode, Node* parent) {
  SCRIPTED_STATIC(Pet, Load, model, itemCode, parent);
  Node* copy = PrefabManager::Load(kModels + model, parent);
  if (!copy) throw std::runtime_error("There is no model of the pet " + model);
  copy->SetLayerOfTree(parent->layer);
  Pet* pet = copy->Add<Pet>();
  pet->SetPetItemCode(itemCode);
  return pet;
}

void Pet::SetPetItemCode(int itemCode) {
  SCRIPTED(Pet, SetPetItemCode, itemCode);
  m_ID = itemCode;
}

void Pet::Wake() {
  Companion::Wake();
  m_Animator = node->Get<Animator>();
}

void Pet::Start() {
  if (!petInfo) petInfo = PetManager::Instance().getPetByItemCode(m_ID);
  if (m_Owner) return JumpToOwner();
  if (m_Animator->State() != "lvup01") BeginIdle();  // unless a window has started a clip
}

// A pet without `petInfo` counts as not hungry; a feed of 39 is hungry, 40 is not.
bool Pet::IsHungry() const { return petInfo && petInfo->feed < kHungryBelow; }

void Pet::Play(const std::string& state) {
  // A state that already plays is left alone, so repeated calls don't restart its clip.
  if (m_Animator->State() != state) m_Animator->CrossFade(state, kFadeSeconds);
}

// Following

Vector3 Pet::PlaceBesideOwner() const {
  // The result is in the space of the owner's parent, so it fits the pet only while both share
  // that parent. With the owner at (2, 0, 0), unrotated and at scale 2, an `m_Pos` of (1, 0, 0)
  // gives (4, 0, 0).
  const Node& owner = *m_Owner->node;
  return owner.LocalPosition() + owner.LocalRotation() * (m_Pos * owner.LocalScale());
}

void Pet::JumpToOwner() {
  const Node& owner = *m_Owner->node;
  if (node->Parent() != owner.Parent()) node->SetParent(owner.Parent(), false);
  m_IsRun = false;
  m_TargetPos = PlaceBesideOwner();
  node->SetLocalPosition(m_TargetPos);
  node->SetLocalRotation(owner.LocalRotation());
  node->SetLocalScale(owner.LocalScale());
  BeginIdle();
  // Cancelled first, so that repeated jumps leave one repeating check and not several.
  CancelCalls("CheckTargetPos");
  CallLater("CheckTargetPos", kCheckSeconds, kCheckSeconds);
}

void Pet::CheckTargetPos() {
  SCRIPTED(Pet, CheckTargetPos);
  if (!m_Owner || !petInfo || glm::distance(PlaceBesideOwner(), m_TargetPos) <= kThere) return;
  m_TargetPos = PlaceBesideOwner();
  m_IsRun = true;
  // The check rests during the run, since Update refreshes the target itself; JumpToOwner starts
  // it again.
  CancelCalls("CheckTargetPos");
  // A pending idle timer or a clip still being waited for would otherwise call BeginIdle and
  // replace the run clip.
  InterruptAnimation();
  Play(IsHungry() ? "hungry_run" : "run");
}

void Pet::Update() {
  if (!m_Owner) return;
  const Node& owner = *m_Owner->node;
  if (node->layer != owner.layer) node->SetLayerOfTree(owner.layer);  // the owner is hidden, or in a preview
  if (node->Parent() != owner.Parent()) return JumpToOwner();
  if (!m_IsRun) return;
  m_TargetPos = PlaceBesideOwner();
  const Vector3 way = m_TargetPos - node->LocalPosition();
  const float distance = glm::length(way), step = std::max(m_Speed, distance * kHurry) * Time::Frame();
  // Arrival is tested before the division by `distance` below, so a distance of 0 never gets
  // there. A long frame whose step covers the whole way also ends in a jump.
  if (distance - step < kThere || distance > kOutOfReach) return JumpToOwner();
  // Only the horizontal part turns the pet, so it stays upright on slopes; an almost vertical way
  // has no heading and keeps the old rotation.
  if (const Vector3 level(way.x, 0, way.z); glm::length(level) > kThere)
    node->SetLocalRotation(LookRotation(level));
  node->SetLocalPosition(node->LocalPosition() + way * (step / distance));
}

// Idling

void Pet::InterruptAnimation() {
  CancelCalls("IdleOverTime");
  StopAllRoutines();
}

void Pet::BeginIdle() {
  SCRIPTED(Pet, BeginIdle);
  CancelCalls("IdleOverTime");
  Play(IsHungry() ? "hungry_daiji01" : "daiji01");
  // A hungry pet gets no timer and stays in its hungry clip until something else starts another.
  if (!IsHungry()) CallLater("IdleOverTime", Random(kShortestIdle, kLongestIdle));
}

void Pet::IdleOverTime() {
  SCRIPTED(Pet, IdleOverTime);
  if (IsActive())
    Run(PlaySpecial());
  else
    BeginIdle();
}

void Pet::PlayAnim(std::string anim) {
  SCRIPTED(Pet, PlayAnim, anim);
  if (!IsActive()) return;
  // Without this, the end of an earlier clip would call BeginIdle in the middle of the new one.
  InterruptAnimation();
  Run(PlayTheAnim(anim));
}

Routine Pet::PlaySpecial() {
  SCRIPTED_ROUTINE(Pet, PlaySpecial);
  co_await PlayTheAnim("daiji02");
}

Routine Pet::PlayTheAnim(std::string anim) {
  SCRIPTED_ROUTINE(Pet, PlayTheAnim, anim);
  m_Animator->Play(anim);
  // Length is asked of the animator, not of the named clip, so it is read a frame after Play.
  co_await NextFrame();
  co_await Seconds(m_Animator->Length());
  BeginIdle();
}
