// An avatar's camera draws over all windows. On the root of the window that shows a player or a couple, this
// switches it off for as long as a window lies above the page that they belong to, or a dialog was there
// before they came. Only what is tried on may lie over the dialog that offers it.
#include "client/ui/overlay/dimming.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/graphics/camera.hpp"

namespace {

class FigureGivesWay : public Component {
 public:
  void OnEnable() override {
    camera = node->GetInParents<Camera>();
    Update();
  }
  void OnDisable() override {
    if (camera) camera->SetEnabled(true);
  }
  void Update() override {
    static const std::set<std::string> beside{
        "RoleBoardWindow",     "CoupleBoardWindow", "DragRoleBoardWindow", "DragRoleBoard2Window",
        "CoupleNameWindow",    "SocialSystemMenu",  "LoversTreeLeftMenu",  "CoupleChangeRingWindow",
        "PersonalBoardSelect", "CoupleOnlineTip",   "EffectWindow"};
    auto& floating = Qm::UIManager::Instance().OpeningHoverWindow();
    auto above = std::ranges::find(floating, node->name);
    const bool isTriedOn = std::ranges::count(floating, "RoleDressingWindow") > 0;
    if (camera)
      camera->SetEnabled(
          (isTriedOn || !Dimming::ShadeIsShown()) &&
          std::all_of(above, floating.end(), [](auto& name) { return beside.contains(name); }));
  }

 private:
  Ref<Camera> camera;
};

}  // namespace

CLASS(FigureGivesWay, Component);
