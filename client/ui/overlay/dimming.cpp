// The overlay is above every window, so a dialog's shade cannot cover it. Hides overlay panels instead.
#include "client/ui/overlay/dimming.hpp"

#include "engine/physics/physics.hpp"
#include "engine/widgets/panel.hpp"

namespace {

// On the shade behind a dialog, or on a board without a shade.
class DialogShade : public Component {
 public:
  static inline std::set<int> shown, beforeNews;
  bool sparesPurse = false;  // keeps the player's money visible
  bool sparesNews = false;   // keeps news visible
  void OnEnable() override {
    if (!sparesPurse) shown.insert(Id());
    if (!sparesNews) beforeNews.insert(Id());
  }
  void OnDisable() override { shown.erase(Id()), beforeNews.erase(Id()); }
};

// Hides its overlay panel while a dialog's shade is shown: even dimmed, the panel would cover the dialog.
class BehindDialogs : public Component {
 public:
  bool isNews = false;  // hidden only by CoversNews
  void OnEnable() override { Update(); }
  void Update() override {
    if (isBehind == (isNews ? Dimming::CoversNews() : Dimming::IsShadeShown())) return;
    isBehind = !isBehind;
    if (const auto panel = node->Get<Panel>()) panel->SetAlpha(isBehind ? 0 : 1);
    for (auto* box : node->AllInChildren<BoxCollider>()) box->SetEnabled(!isBehind);
  }

 private:
  bool isBehind = false;
};

}  // namespace

bool Dimming::IsShadeShown() { return !DialogShade::shown.empty(); }
bool Dimming::CoversNews() { return !DialogShade::beforeNews.empty(); }

CLASS(DialogShade, Component);
FIELDS(DialogShade, sparesPurse, sparesNews);
CLASS(BehindDialogs, Component);
FIELDS(BehindDialogs, isNews);
