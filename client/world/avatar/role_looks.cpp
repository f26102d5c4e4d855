// An avatar's faces, name board, companions, rides and effects.
#include "client/core/prefab_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/world/avatar/bones.hpp"
#include "client/world/avatar/mount.hpp"
#include "client/world/avatar/name_board_controller.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/camera_control.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/base/random.hpp"
#include "engine/sound/audio_source.hpp"

namespace {
// Hide() puts the whole node tree on this layer and back on layer 0, whatever layers its nodes had
// before.
constexpr int kHiddenLayer = 31;
constexpr const char* kEffects = "Effect/fx_p/fx_3d/";
}  // namespace

// Dressing is done in Lua.
void Role::SetData(std::shared_ptr<RoleData> data, bool ignoreGravity, bool showBaozuo) {
  SCRIPTED(Role, SetData, data, ignoreGravity, showBaozuo);
}
void Role::UpdateData(std::shared_ptr<RoleData> data) { SCRIPTED(Role, UpdateData, data); }
void Role::ChangeColor(int color) { SCRIPTED(Role, ChangeColor, color); }
void Role::ChangePet(int petID) { SCRIPTED(Role, ChangePet, petID); }
// A null petInfo counts as item code 0, the code with which HidePet() takes the pet away.
void Role::ChangePet(std::shared_ptr<Qm::PetInfo> petInfo) {
  SCRIPTED(Role, ChangePet, petInfo);
  ChangePet(petInfo ? petInfo->itemcode : 0);
}
void Role::ChangeMount(int itemCode, bool showeffect) { SCRIPTED(Role, ChangeMount, itemCode, showeffect); }
void Role::ChangeBaozuo(int itemCode) { SCRIPTED(Role, ChangeBaozuo, itemCode); }
void Role::TakePassenger(bool beginanim) { SCRIPTED(Role, TakePassenger, beginanim); }

void Role::ChangeGender(::Gender gender, bool ignoreGravity, bool showBaozuo) {
  SCRIPTED(Role, ChangeGender, gender, ignoreGravity, showBaozuo);
  if (gender == mGender) return;
  mGender = Boy() ? ::Gender::Girl : ::Gender::Boy;
  auto& players = RoleManager::Instance();
  auto self = players.SelfData();
  // The player's own outfit is used only if it fits the wanted gender. Say the player is a boy:
  // turning to a girl takes the default girl's items, and turning back takes his own clothes
  // again.
  SetData(self && self->Gender == gender
              ? RoleData::CreateFormData(self)
              : RoleData::CreateFormGender(gender, players.GetDefaultItems(gender)),
          ignoreGravity, showBaozuo);
}

// Faces

void Role::SetFaceTexture(std::shared_ptr<Texture> texture) {
  if (mFace) mFace->SetMainTexture(std::move(texture));
}
Held<Texture> Role::GetSkinTexture(std::string texturename, int color) {
  SCRIPTED(Role, GetSkinTexture, texturename, color);
  return nullptr;
}
void Role::OpenMouth() {
  SCRIPTED(Role, OpenMouth);
  SetFaceTexture(mMouthOpen);
}
void Role::CloseMouth() {
  SCRIPTED(Role, CloseMouth);
  SetFaceTexture(mMouthClosed);
}

// Builds the frames of the blink. GetSkinTexture runs once per distinct name, so a picture that
// occurs twice is fetched once. The first frame is added again at the end: the names open, shut
// become open, shut, open, and the face rests as it began. With null the list stays empty and
// PlayExpression starts nothing.
void Role::CheckExpression(std::shared_ptr<Expression> wanted) {
  SCRIPTED(Role, CheckExpression, wanted);
  // The routine has to stop before the list is cleared, since LoopExpression takes its index
  // modulo the list's size, which must not be zero.
  StopExpression();
  expression.clear();
  if (wanted) {
    std::map<std::string_view, std::shared_ptr<Texture>> known;
    for (auto& name : wanted->Textures) {
      auto [entry, isNew] = known.try_emplace(name);
      if (isNew) entry->second = GetSkinTexture(name, mColor);
      expression.push_back(entry->second);
    }
    if (!expression.empty()) expression.push_back(expression.front());
  }
  PlayExpression();
}

// Takes up the blinking if its routine is no longer running, and forgets the last stance, so that
// TurnBody does not turn the body from where it looked before the avatar was disabled.
void Role::OnEnable() {
  PlayExpression();
  stance.reset();
}

// Runs one blink routine at most and only with frames to show, so it may be called again at will.
// BeginExpression and LoopExpression count on the list not being empty.
void Role::PlayExpression() {
  SCRIPTED(Role, PlayExpression);
  bool isBlinking = blinking && !blinking->IsDone();
  if (!expression.empty() && !isBlinking && IsActive()) blinking = Run(BeginExpression());
}
void Role::StopExpression() {
  SCRIPTED(Role, StopExpression);
  if (blinking) Routines::Stop(blinking);
  blinking = nullptr;
}

Routine Role::BeginExpression() {
  SetFaceTexture(expression.front());
  co_await Seconds(Random(0.0f, kBlinkPause));  // so that avatars do not blink together
  co_await LoopExpression();
}
Routine Role::LoopExpression() {
  for (std::size_t i = 0;; ++i) {
    i %= expression.size();
    // With three frames the first two last kBlinkFrame each and the third, equal to the first,
    // lasts kBlinkPause. Index 3 then wraps to 0.
    SetFaceTexture(expression[i]);
    co_await Seconds(i + 1 == expression.size() ? kBlinkPause : kBlinkFrame);
  }
}

// Items in the hand

int Role::AddHangings(std::string bonename, std::string filepath) {
  SCRIPTED(Role, AddHangings, bonename, filepath);
  Node* thing = PrefabManager::Load(filepath, bones->GetBone("Shouchi_R"));
  if (!thing) return 0;
  // The node's id is what DelHangings expects later; the 0 returned above means that nothing was
  // loaded.
  hangings[thing->Id()] = thing;
  return thing->Id();
}
void Role::DelHangings(int hash) {
  SCRIPTED(Role, DelHangings, hash);
  if (auto found = hangings.find(hash); found != hangings.end()) {
    Destroy(found->second);
    hangings.erase(found);
  }
}
void Role::DelAllHangings() {
  SCRIPTED(Role, DelAllHangings);
  for (auto& [hash, thing] : hangings) Destroy(thing);
  hangings.clear();
}

// Name board

Maybe<UserNameBoard> Role::NameBoard() const { return nameBoard.get(); }

// The board is made at the first showing and kept from then on: later calls only hide it, or
// refresh and show it. So isExtra picks the controller only while there is no board yet. showsName
// is kept apart, because LateUpdate must not place a board that is hidden.
void Role::ShowName(bool show, bool isExtra) {
  SCRIPTED(Role, ShowName, show, isExtra);
  showsName = show;
  if (!show) {
    if (nameBoard) nameBoard->setShow(false, false);
    return;
  }
  if (nameBoard)
    nameBoard->UpdateData();
  else
    nameBoard =
        isExtra ? NameBoradController2::CreateNameBoard(this) : NameBoardController::CreateNameBoard(this);
  if (nameBoard) nameBoard->setShow(true, isExtra);
}

// The body turns whether or not a name is shown. The board's place is worked out anew at each
// call, since both the avatar and the scene's camera may have moved.
void Role::LateUpdate() {
  TurnBody();
  if (!showsName || !nameBoard) return;
  nameBoard->UpdatePosition(
      NameBoards::PlaceOver(*nameBone, nameBoard->SceneCamera(), nameBoard->BoardCamera()));
}

void Role::ShowCombo(int num, bool type) {
  SCRIPTED(Role, ShowCombo, num, type);
  if (nameBoard) nameBoard->OnCombo(num, type);
}
void Role::ShowExpression(int num) {
  SCRIPTED(Role, ShowExpression, num);
  if (nameBoard) nameBoard->OnExpression(num);
}
void Role::ChangeTeam(Qm::TEAMIDX team) {
  SCRIPTED(Role, ChangeTeam, team);
  if (nameBoard) nameBoard->ChangeTeam(static_cast<int>(team));
}
void Role::AddExp(int exp, int coupleexp, int babyactivity) {
  SCRIPTED(Role, AddExp, exp, coupleexp, babyactivity);
  if (!nameBoard) return;
  nameBoard->AddExp(exp, coupleexp);
  if (babyactivity > 0 && mBaby) mBaby->AddActivity(babyactivity);
}

// Companions and rides

int Role::PetID() const { return mPet ? mPet->m_ID : 0; }
// 0 means no ride, just as ChangeMount(0, ...) takes the ride away. Hurries() relies on this.
int Role::MountID() const { return mMount ? mMount->m_ID : 0; }
int Role::BaozuoID() const { return mBaozuo ? mBaozuo->m_ID : 0; }

bool Role::ChangeBaby(std::shared_ptr<Qm::BabyInfo> babyinfo) {
  SCRIPTED(Role, ChangeBaby, babyinfo);
  return false;
}

// Takes away the baby and the ride as well as the pet. mRoleData stays as it is, so ShowPet can
// bring all three back from it; that call needs mRoleData to be set.
void Role::HidePet() {
  SCRIPTED(Role, HidePet);
  ChangePet(0);
  ChangeBaby(nullptr);
  ChangeMount(0, false);
}
void Role::ShowPet() {
  SCRIPTED(Role, ShowPet);
  ChangePet(mRoleData->PetInfo);
  ChangeBaby(mRoleData->BabyInfo);
  ChangeMount(mRoleData->MountID(), false);
}

// Effects

Maybe<Node> Role::AddEffect(std::string_view name) {
  Node* effect = PrefabManager::Load(kEffects + std::string(name), node);
  // Kept under the part name "Effect", by which ShowMountEffect and ShowWaterEffect remove it when
  // their time is over.
  if (effect) AddPart("Effect", effect);
  return effect;
}

// Unlike AddEffect this does not register a part, so RemovePart("Effect") leaves the level-up
// effect alone.
void Role::showLevelUpEff() {
  SCRIPTED(Role, showLevelUpEff);
  PrefabManager::Load(std::string(kEffects) + "fx_liveup01", node);
}

Routine Role::ShowMountEffect() {
  SCRIPTED_ROUTINE(Role, ShowMountEffect);
  AddEffect("fx_qima");
  co_await Seconds(2);
  RemovePart("Effect");
}

Routine Role::ShowWaterEffect() {
  SCRIPTED_ROUTINE(Role, ShowWaterEffect);
  // The waits add up: splashes come at 0.5 and 1.2 seconds, and the part is removed at 2.2
  // seconds.
  for (float wait : {0.5f, 0.7f}) {  // two splashes
    co_await Seconds(wait);
    if (Node* splash = AddEffect("fx_poshui")) {
      splash->SetLocalPosition({0, 0.5f, 0.1f});
      splash->SetLocalAngles({0, 90, 0});
    }
    if (sound && SoundController::Instance) {
      // Read at each splash, so that a change of the effects' volume counts from the next sound
      // on.
      sound->volume = SoundController::Instance->EffectAudio()->Volume();
      sound->Play();
    }
  }
  co_await Seconds(1);
  RemovePart("Effect");
}

// Switches the avatar's node off, and the pet and the baby through their own calls. Hide(), in
// contrast, leaves the node active and only changes its layer, so Room::GetShowingRoleIds still
// lists a hidden avatar but not an invisible one.
void Role::SetVisible(bool show) {
  SCRIPTED(Role, SetVisible, show);
  node->SetActive(show);
  if (mPet) mPet->SetVisible(show);
  if (mBaby) mBaby->SetVisible(show);
}
void Role::Hide(bool hide) {
  SCRIPTED(Role, Hide, hide);
  node->SetLayerOfTree(hide ? kHiddenLayer : 0);
  if (nameBoard) nameBoard->node->SetActive(!hide);
}

// Freezing the avatar during other actions

void Role::Frozen(float time) {
  SCRIPTED(Role, Frozen, time);
  isFrozen = true;
  controller->Frozen();
  ChangeMount(0, false);
}

// Undoes Frozen(). A zero savedPosition means that no place was saved, and then the avatar stays
// where it is. The saved values are reset as they are used, so that a later thaw does not move the
// avatar back to an old place.
void Role::UnFrozen() {
  SCRIPTED(Role, UnFrozen);
  isFrozen = false;
  controller->UnFrozen();
  UpdateData(mRoleData);  // brings back the ride, and applies changes of clothes
  if (savedPosition == Vector3(0)) return;
  node->SetLocalPosition(std::exchange(savedPosition, Vector3(0)));
  node->SetLocalAngles(std::exchange(savedAngles, Vector3(0)));
}

void Role::PlayBaby(std::string animation, float time) {
  SCRIPTED(Role, PlayBaby, animation, time);
  // Only the player's own avatar ends its steering here.
  if (isMoving && mRoleData->ID == RoleManager::Instance().UID()) EndMoving();
  // A second call before the thaw keeps the place saved by the first, from which the avatar
  // originally left.
  if (savedPosition == Vector3(0)) {
    savedPosition = node->LocalPosition();
    savedAngles = node->LocalAngles();
  }
  Frozen(0);
  PlayAnimation(animation, 0, 0, 1, false);
  // Drops the thaw of an earlier call, which would cut this one short. With calls of 5 seconds
  // each at 0 and at 3 seconds, the avatar thaws at 8 and not at 5.
  CancelCalls("UnFrozen");
  CallLater("UnFrozen", time);
}
