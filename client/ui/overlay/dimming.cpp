// The overlay lies above every window, so the shade behind a dialog cannot reach it. These two make up for
// that.
#include "client/ui/overlay/dimming.hpp"

#include "engine/physics/physics.hpp"
#include "engine/widgets/panel.hpp"

namespace {

// On the shade behind a dialog, or on a board that has none.
class DialogShade : public Component {
 public:
  static inline std::set<int> shown, beforeNews;
  bool sparesPurse = false;  // beside the cart one reads what one owns
  bool sparesNews = false;   // in the chat one sends them
  void OnEnable() override {
    if (!sparesPurse) shown.insert(Id());
    if (!sparesNews) beforeNews.insert(Id());
  }
  void OnDisable() override { shown.erase(Id()), beforeNews.erase(Id()); }
};

// On a panel of the overlay: while a shade is shown it is away, since even pale it would lie over the dialog.
class BehindDialogs : public Component {
 public:
  bool isNews = false;  // they come unasked, and cover no title
  void OnEnable() override { Update(); }
  void Update() override {
    if (isBehind == (isNews ? Dimming::CoversNews() : Dimming::ShadeIsShown())) return;
    isBehind = !isBehind;
    if (const auto panel = node->Get<Panel>()) panel->SetAlpha(isBehind ? 0 : 1);
    for (auto* box : node->AllInChildren<BoxCollider>()) box->SetEnabled(!isBehind);
  }

 private:
  bool isBehind = false;
};

}  // namespace

bool Dimming::ShadeIsShown() { return !DialogShade::shown.empty(); }
bool Dimming::CoversNews() { return !DialogShade::beforeNews.empty(); }

CLASS(DialogShade, Component);
FIELDS(DialogShade, sparesPurse, sparesNews);
CLASS(BehindDialogs, Component);
FIELDS(BehindDialogs, isNews);
