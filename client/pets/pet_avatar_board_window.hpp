#pragma once
#include "client/ui/ui_window.hpp"

class Camera;
class EffectTarget;
class Pet;

// Shows the chosen pet over PetWindow; dragging turns it. Opened with [model, the screen point of its feet,
// item code].
class PetAvatarBoardWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void OnClose() override;
  void ChangeAvatar(std::string model, int itemCode);
  void OnDrag(Value delta);
  void showFeedEff();
  void showUpgradeEff();
  void playAnim(std::string anim);

  Ref<Node> avatar, roleTr, bottomCenterTr;  // no avatar while its model is fetched
  Ref<Camera> normalCamera;
  Ref<EffectTarget> feedEff, upgradeEff;
  Vector3 worldPos{0};
  int itemCode = 0;

 private:
  std::string awaitedAnim;  // requested while loading
};
