/*
 * Loads a pet's model, places it over the window below and lets the player turn it. Opening
 * converts the given screen point to a world position, and ChangeAvatar puts the model's anchor
 * there, fetches the model file and creates the pet once it has arrived. Until then drags do
 * nothing, and a requested animation waits to be played on the new model.
 */
#include "client/pets/pet_avatar_board_window.hpp"

#include "client/resources/optional_files.hpp"
#include "client/world/avatar/pet.hpp"
#include "client/world/avatar/turning.hpp"
#include "client/world/scene/avatar_cameras.hpp"
#include "client/world/scene/effect_target.hpp"

CLASS(PetAvatarBoardWindow, UIWindow);
FIELDS(PetAvatarBoardWindow, avatar, roleTr, bottomCenterTr, normalCamera, feedEff, upgradeEff, worldPos,
       itemCode);

namespace {
constexpr float kDepth = 5, kScale = 2, kFeedSeconds = 1;
const Vector3 kPlace(0, -0.48f, -1.8f);
}  // namespace

void PetAvatarBoardWindow::OnOpen(Args pars) {
  SCRIPTED(PetAvatarBoardWindow, OnOpen, pars);
  roleTr = GetChild("Role");
  bottomCenterTr = GetChild("Role/BoardBottomCenter");
  feedEff = GetChildComponent<EffectTarget>("Role/FeedEff/Eff");
  upgradeEff = GetChildComponent<EffectTarget>("Role/UpgradeEff/Eff");
  Root->SetLayerOfTree(GetParentComponent<Camera>()->node->layer);
  normalCamera = World::Find("NormalUI/Camera")->Need<Camera>();
  // Needed before ChangeAvatar, which moves the anchor to worldPos. The point is taken kDepth in
  // front of the camera.
  worldPos = normalCamera->ScreenToWorld(Vector3(pars.Get<Vector2>(1), kDepth));
  ChangeAvatar(pars.Get<std::string>(0), pars.Get<int>(2));
  Qm::UIManager::OpenWindow("DragRoleBoard3Window", {MethodCallback2(this, &PetAvatarBoardWindow::OnDrag),
                                                     GetParentComponent<Viewport>(), bottomCenterTr.get()});
}

void PetAvatarBoardWindow::OnClose() {
  SCRIPTED(PetAvatarBoardWindow, OnClose);
  Root->SetLocalPosition({0, 0, 0});
  Qm::UIManager::CloseWindow("DragRoleBoard3Window", true);
}

void PetAvatarBoardWindow::ChangeAvatar(std::string model, int code) {
  SCRIPTED(PetAvatarBoardWindow, ChangeAvatar, model, code);
  if (avatar) DestroyNow(avatar.get());
  avatar = nullptr;
  itemCode = code;
  awaitedAnim.clear();
  bottomCenterTr->SetPosition(worldPos);
  // A fetch can finish late. If pet 101 was requested and then 102, the answer for 101 finds
  // itemCode 102 and is dropped. The avatar test covers the same pet requested twice, where a
  // second model would otherwise be added.
  const auto show = [this, model, code](bool isHere) {
    if (!isHere || code != itemCode || avatar) return;
    avatar = Pet::Load(model, code, roleTr.get())->node;
    avatar->SetLocalScale(Vector3(kScale));
    avatar->SetLocalPosition(kPlace);
    if (!awaitedAnim.empty()) playAnim(awaitedAnim);
  };
  OptionalFiles::Fetch(Root.get(), Pet::PathOf(model), {this, show});
}

void PetAvatarBoardWindow::OnDrag(Value delta) {
  SCRIPTED(PetAvatarBoardWindow, OnDrag, delta);
  if (avatar) RotateByDrag(*avatar, delta.To<Vector2>());
}

void PetAvatarBoardWindow::showFeedEff() {
  SCRIPTED(PetAvatarBoardWindow, showFeedEff);
  feedEff->ShowEffect(kFeedSeconds);
}

void PetAvatarBoardWindow::showUpgradeEff() {
  SCRIPTED(PetAvatarBoardWindow, showUpgradeEff);
  upgradeEff->ShowEffect(0);
}

void PetAvatarBoardWindow::playAnim(std::string anim) {
  SCRIPTED(PetAvatarBoardWindow, playAnim, anim);
  // While no model is loaded, a later request replaces the waiting one, so just the last animation
  // is played.
  if (avatar)
    avatar->Need<Pet>()->PlayAnim(anim);
  else
    awaitedAnim = anim;
}
