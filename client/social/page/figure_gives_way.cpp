// An avatar's camera draws over all windows. On the root of the window that shows a player or a couple, this
// switches it off for as long as a window lies above the page that they belong to, or a dialog was there
// before they came.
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
        "RoleBoardWindow",  "CoupleBoardWindow",  "DragRoleBoardWindow",    "CoupleNameWindow",
        "SocialSystemMenu", "LoversTreeLeftMenu", "CoupleChangeRingWindow", "PersonalBoardSelect",
        "CoupleOnlineTip",  "EffectWindow"};
    auto& floating = Qm::UIManager::Instance().OpeningHoverWindow();
    auto above = std::ranges::find(floating, node->name);
    if (camera)
      camera->SetEnabled(!Dimming::ShadeIsShown() && std::all_of(above, floating.end(), [](auto& name) {
        return beside.contains(name);
      }));
  }

 private:
  Ref<Camera> camera;
};

}  // namespace

CLASS(FigureGivesWay, Component);
