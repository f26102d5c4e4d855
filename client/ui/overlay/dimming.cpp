// The overlay lies above every window, so the shade behind a dialog cannot reach it. These two make up for
// that.
#include "client/ui/overlay/dimming.hpp"

#include "engine/physics/physics.hpp"
#include "engine/widgets/panel.hpp"

namespace {

// On the shade behind a dialog.
class DialogShade : public Component {
 public:
  static inline std::set<int> shown;
  void OnEnable() override { shown.insert(Id()); }
  void OnDisable() override { shown.erase(Id()); }
};

// On a panel of the overlay: while a shade is shown it is away, since even pale it would lie over the dialog.
class BehindDialogs : public Component {
 public:
  void Update() override {
    if (isBehind == Dimming::ShadeIsShown()) return;
    isBehind = !isBehind;
    if (const auto panel = node->Get<Panel>()) panel->SetAlpha(isBehind ? 0 : 1);
    for (auto* box : node->AllInChildren<BoxCollider>()) box->SetEnabled(!isBehind);
  }

 private:
  bool isBehind = false;
};

}  // namespace

bool Dimming::ShadeIsShown() { return !DialogShade::shown.empty(); }

CLASS(DialogShade, Component);
CLASS(BehindDialogs, Component);
