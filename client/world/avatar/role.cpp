// The body of an avatar and the parts on it.
#include "client/world/avatar/role.hpp"

#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/world/avatar/bones.hpp"
#include "client/world/avatar/dance_animator.hpp"
#include "client/world/avatar/mount.hpp"
#include "client/world/avatar/user_name_board.hpp"
#include "engine/base/properties.hpp"
#include "engine/sound/audio_source.hpp"

CLASS(Companion, LuaBehaviour);
FIELDS(Companion, m_ID);
CLASS(Role, LuaBehaviour);
FIELDS(Role, mFace, mGender, mColor, mSpecifyColor, mRoleData, mShoesHeight, player, mMouthOpen, mMouthClosed,
       mPet, mBaby, isMoving, radius);
PROPERTIES(Role, mMount, mBaozuo);
METHODS(Role, Body, Data, Controller, DanceAnimator, NameBoard, Boy, Girl, PetID, MountID, BaozuoID, frozen,
        Hurries, PartsAt);
MAY_BE_NONE(Role, mPet);
MAY_BE_NONE(Role, mBaby);
MAY_BE_NONE(Role, mMount);
MAY_BE_NONE(Role, mBaozuo);
MAY_BE_NONE(Role, CheckExpression, wanted);
MAY_BE_NONE(Role, ChangeBaby, babyinfo);
MAY_BE_NONE(Role, SetData, data);
MAY_BE_NONE(Role, ChangePet, petInfo);

namespace {
constexpr const char* kEffects = "Effect/fx_p/fx_3d/";

// Codes of 0 or less are never looked up; a positive code must belong to a known item, as the
// result is used unchecked.
bool IsSwimwear(int code) { return code > 0 && ItemDataManager::Instance().GetItem(code)->SwimSuit != 0; }

// Either the current room or the replayed one is enough; a missing room or missing room info
// counts as no.
bool InCouplesMode() {
  auto isCouples = [](const Room* room) { return room && room->RoomInfo && room->RoomInfo->teammode == 2; };
  return isCouples(Room::CurrentRoom().get()) || isCouples(Room::Replay.get());
}
}  // namespace

void Role::Wake() {
  LuaBehaviour::Wake();
  Initialize();
}

// The body has to be loaded first, because the bones and the animator are taken from it. The
// controller and the dance animator share that one animator.
void Role::Initialize() {
  SCRIPTED(Role, Initialize);
  mShoesHeight = 0;
  body = PrefabManager::Load("Avatar/Body", node);
  bones = body->Get<Bones>();
  nameBone = bones->GetBone("Name");
  controller = node->GetOrAdd<RoleController>();
  sound = node->Get<AudioSource>();
  const auto animator = body->GetInChildren<Animator>();
  controller->SetAnimator(animator);
  parts.clear();
  dance = node->GetOrAdd<::DanceAnimator>();
  dance->SetAnimator(animator);
  Listen(MH_RESET, MA_RESET, {this, &Role::AppReset});
}

void Role::AppReset(Args pars) {
  SCRIPTED(Role, AppReset, pars);
  Destroy(node);
}

void Role::OnDestroy() {
  LuaBehaviour::OnDestroy();
  if (nameBoard) {
    ShowName(false, false);
    Destroy(nameBoard->node);
  }
  // Companions don't go down with the avatar's node: a pet, for one, hangs under the avatar's
  // parent, so each is destroyed explicitly.
  if (mPet) Destroy(mPet->node);
  if (mBaby) Destroy(mBaby->node);
  player = nullptr;
}

Maybe<::DanceAnimator> Role::DanceAnimator() const { return dance.get(); }

// Parts

void Role::AddPart(std::string name, Node* go) {
  SCRIPTED(Role, AddPart, name, go);
  parts[name].push_back(go);
}

void Role::RemovePart(std::string name) {
  SCRIPTED(Role, RemovePart, name);
  auto found = parts.find(name);
  if (found == parts.end()) return;
  // The list leaves the map before its nodes are destroyed, so a lookup of this site no longer
  // finds them.
  auto objects = std::move(found->second);
  parts.erase(found);
  for (auto& object : objects) Destroy(object);
}
void Role::RemovePart(RolePart part) {
  SCRIPTED(Role, RemovePart, part);
  // Clearing the code makes the removal part of the outfit data; the overloads by name and by
  // independent site leave `mRoleData` untouched.
  if (mRoleData) mRoleData->Avatar.at(static_cast<std::size_t>(PlaceOf(part))) = 0;
  RemovePart(NameOf(part));
}
void Role::RemovePart(IndependentPart site) {
  SCRIPTED(Role, RemovePart, site);
  RemovePart(NameOf(site));
}

void Role::RemoveToMuchPart(IndependentPart site) {
  SCRIPTED(Role, RemoveToMuchPart, site);
  auto found = parts.find(NameOf(site));
  if (found == parts.end()) return;
  // Works from the back: of three nodes the third goes first, then the second. An empty list stays
  // empty.
  for (auto& list = found->second; list.size() > 1; list.pop_back()) Destroy(list.back());
}

// Returns a copy, so callers may add or remove parts while they loop over it; an unknown site
// gives an empty list.
std::vector<Ref<Node>> Role::PartsAt(std::string name) {
  auto found = parts.find(name);
  return found == parts.end() ? std::vector<Ref<Node>>() : found->second;
}

void Role::ModifyBones(std::string name, Node* part) {
  SCRIPTED(Role, ModifyBones, name, part);
  // What gets registered under the site is the node that Carry returns, so that is the one
  // RemovePart destroys later.
  AddPart(name, bones->Carry(name, part));
}

Maybe<Node> Role::GetPartParentTransform(std::string name) {
  SCRIPTED(Role, GetPartParentTransform, name);
  return name == "parent" ? node : bones->GetBone(name).get();
}

// The overloads with typed sites convert them with PlaceOf and end here, so a change to how an id
// is worn belongs behind this one call.
void Role::ChangePart(int site, int id) { SCRIPTED(Role, ChangePart, site, id); }
void Role::ChangePart(RolePart site, int id) {
  SCRIPTED(Role, ChangePart, site, id);
  ChangePart(PlaceOf(site), id);
}
void Role::ChangePart(IndependentPart site, int id) {
  SCRIPTED(Role, ChangePart, site, id);
  ChangePart(PlaceOf(site), id);
}
void Role::ChangePart(RolePart site, Node* part) {
  SCRIPTED(Role, ChangePart, site, part);
  // Removes by name on purpose of keeping the data: the RolePart overload would also set the
  // site's code in `mRoleData` to 0.
  RemovePart(NameOf(site));
  ModifyBones(NameOf(site), part);
}

void Role::HideWing() {
  SCRIPTED(Role, HideWing);
  // The wings are only deactivated and stay registered, which lets ShowWing find them again.
  // References that have become empty are skipped.
  for (auto& wing : PartsAt("Wing"))
    if (wing) wing->SetActive(false);
}
void Role::ShowWing() {
  SCRIPTED(Role, ShowWing);
  for (auto& wing : PartsAt("Wing"))
    if (wing) wing->SetActive(true);
}

void Role::HideShoes() { SCRIPTED(Role, HideShoes); }
void Role::ShowShoes() {
  SCRIPTED(Role, ShowShoes);
  constexpr auto kShoes = static_cast<std::size_t>(PlaceOf(RolePart::Shoes));
  int worn = mRoleData->Avatar.at(kShoes);
  // A worn code of 0 means the site is empty, and the default shoes are put on instead.
  ChangePart(RolePart::Shoes, worn ? worn : mRoleData->DefaultAvatar.at(kShoes));
}

bool Role::CheckCanSwim() {
  SCRIPTED(Role, CheckCanSwim);
  // Both pieces must be swimwear; a swim top with ordinary trousers is not enough.
  return IsSwimwear(mRoleData->GetAvatar(RolePart::Coat)) && IsSwimwear(mRoleData->GetAvatar(RolePart::Pant));
}

// Picks one ring effect by priority: the swimming spot first, then no ring at all at other spots,
// then the team. Without a `player` the spot counts as none, so the team decides.
void Role::UpdateHola() {
  SCRIPTED(Role, UpdateHola);
  // Comes before the early returns, so that an avatar taking a spot loses the ring it had.
  RemovePart(IndependentPart::Ring);
  std::string effect;
  // With shoes of 0.1 the halo sits at -0.1 relative to the avatar.
  Vector3 place(0, -mShoesHeight, 0);  // on the floor, below the raised body
  auto spot = player ? player->pos : Qm::SOCIAL_ROOM_POS::POS_NONE;
  if (spot == Qm::SOCIAL_ROOM_POS::POS_SWIM) {
    effect = "fx_lanyi";  // the swim ring
    place = {0, 0.546f, 0};
  } else if (spot != Qm::SOCIAL_ROOM_POS::POS_NONE) {
    return;
  } else if (mRoleData->mTeamIdx == Qm::TEAMIDX::TEAM_RED) {
    effect = InCouplesMode() ? "fx_qlguanghuan_hong" : "fx_guanghuan_hong";
  } else if (mRoleData->mTeamIdx == Qm::TEAMIDX::TEAM_BLUE) {
    effect = InCouplesMode() ? "fx_qlguanghuan_lan" : "fx_guanghuan_lan";
  } else {
    // Single players wear the ring of their own outfit, which goes through ChangePart; there is no
    // team effect to load, hence the return.
    if (mRoleData->mTeamIdx == Qm::TEAMIDX::TEAM_SINGLE)
      ChangePart(IndependentPart::Ring, mRoleData->GetAvatar(IndependentPart::Ring));
    return;
  }
  if (Node* halo = PrefabManager::Load(kEffects + effect, node)) {
    halo->SetLocalPosition(place);
    // Registered under the ring's site so that the next update removes it; a failed load leaves
    // the avatar without a ring.
    AddPart(NameOf(IndependentPart::Ring), halo);
  }
}
