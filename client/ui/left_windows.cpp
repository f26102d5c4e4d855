#include "client/ui/left_windows.hpp"

#include "client/net/answers.hpp"
#include "client/ui/lists/reading_place.hpp"
#include "engine/base/held.hpp"
#include "engine/input/input.hpp"
#include "engine/widgets/interface.hpp"
#include "engine/widgets/toggle.hpp"

struct LeftWindows::State {
  struct Tab {
    std::string path;
    bool isOn, isShown;
  };
  struct List {
    std::string path;
    SavedScrollPosition place;
  };
  std::vector<Tab> tabs;
  std::vector<std::pair<std::string, Args>> more;  // state of each RestorableComponent part, by path
  std::vector<List> lists;

  explicit State(const Node& root) {
    // Skips parts that share a path: these are rows, not settings of the window.
    auto pathOf = [&](const Component& part) -> std::string {
      if (part.node == &root) return "";
      const std::string path = part.node->Path().substr(root.Path().size() + 1);
      return root.Find(path).get() == part.node ? path : "";
    };
    for (auto* tab : root.AllInChildren<Toggle>())
      if (const auto path = pathOf(*tab);
          !path.empty() && (tab->Value() || !tab->Group()) && !tab->node->Get<KeptElsewhere>())
        tabs.push_back({path, tab->Value(), tab->node->IsActive()});
    for (auto* part : root.AllInChildren<Component>())
      if (const auto* own = dynamic_cast<RestorableComponent*>(part))
        more.emplace_back(pathOf(*part), own->State());
    for (auto* view : root.AllInChildren<ScrollView>())
      if (const auto path = pathOf(*view); !path.empty() && view->IsActive() && view->GetPanel())
        if (const SavedScrollPosition place(*view); !place.IsEmpty()) lists.push_back({path, place});
  }
};

namespace {

// On the root of a window that was returned to. Restores tabs and lists as the answers fill them, until the
// player touches the screen.
class StateRestorer : public Component, public Ears {
 public:
  Held<LeftWindows::State> left;

  void OnEnable() override {
    Listen(MH_Reconnect, MA_Refresh, [this](Args) { asked = Time::Real(); });  // requests are repeated
  }
  void OnDisable() override {
    StopListening();
    ::Destroy(this);
  }
  void Start() override {  // after the toggles reported their state
    asked = Time::Real();
    RestoreTabs();
    for (auto& [path, state] : left->more)
      if (const auto own = Part<RestorableComponent>(path)) own->Restore(state);
  }
  void LateUpdate() override {
    if (IsTouched() && std::exchange(isHers, true)) return ::Destroy(this);
    if (!asked || isHers) return;
    RestoreTabs();
    for (auto& list : left->lists)
      if (const auto view = Part<ScrollView>(list.path);
          view && view->IsActive() && !list.place.IsUnchanged(*view) && list.place.Return(*view))
        asked = Time::Real();  // the new position may request more rows
    if (!Answers::MayStillCome(*asked)) asked = std::nullopt;
  }

  // For a player who leaves before all is restored: keeps the rest.
  void KeepUnrestored(LeftWindows::State& state) const {
    std::ranges::copy(left->tabs, std::back_inserter(state.tabs));
    for (auto& list : left->lists) {
      if (list.place.AreRowsBack()) continue;
      std::erase_if(state.lists, [&](auto& now) { return now.path == list.path; });
      state.lists.push_back(list);
    }
  }

 private:
  static bool IsTouched() {
    return std::ranges::any_of(Input::Events(), [](auto& event) {
      using enum InputEvent::Kind;
      return event.kind == Wheel || (event.kind == Mouse && event.down) ||
             (event.kind == Touch && event.phase == TouchPhase::Began);
    });
  }
  template <class T>
  Maybe<T> Part(const std::string& path) const {
    const auto there = node->Find(path);
    return there ? there->Get<T>() : nullptr;
  }

  void RestoreTabs() {
    const Ref<StateRestorer> self = this;  // a tab may lead out of the window
    for (std::size_t i = 0; self && i < left->tabs.size();) {
      const auto tab = left->tabs[i];
      const auto toggle = Part<Toggle>(tab.path);
      if (!toggle || toggle->IsActive() != tab.isShown) {
        ++i;
        continue;
      }
      left->tabs.erase(left->tabs.begin() + static_cast<std::ptrdiff_t>(i));
      if (toggle->Value() == tab.isOn) continue;
      const Ref<Listener> finger = toggle->node->Get<Listener>();
      asked = Time::Real();
      toggle->SetValue(tab.isOn);
      if (finger) finger->OnClick();  // some windows listen only to clicks
    }
  }

  std::optional<double> asked;  // start of the wait for answers
  bool isHers = false;          // the player has touched the screen
};
CLASS(StateRestorer, Component);

std::vector<void (*)()>& AccountStateClearers() {
  static std::vector<void (*)()> all;
  return all;
}

}  // namespace

AccountChangeCleanup::AccountChangeCleanup(void (*forget)()) { AccountStateClearers().push_back(forget); }

CLASS(KeptElsewhere, Component);
CLASS(LeftWindows, LuaObjectBase);
METHODS(LeftWindows, ExpectReturn);

LeftWindows::LeftWindows() {
  Listen(MH_RESET, MA_RESET, [this](Args) {
    all.clear();
    for (auto* forget : AccountStateClearers()) forget();
  });
}

void LeftWindows::Leave(const std::string& window, const Node& root) {
  auto state = std::make_shared<State>(root);
  if (const auto way = root.Get<StateRestorer>()) way->KeepUnrestored(*state);
  all[window] = state;
}

LeftWindows::Left LeftWindows::Take(const std::string& window, bool isReturn) {
  auto entry = all.extract(window);
  const bool isExpected = std::exchange(expected, {}) == window;
  return entry && (isReturn || isExpected) ? entry.mapped() : nullptr;
}

void LeftWindows::Restore(Node& root, Left left) { root.Add<StateRestorer>()->left = std::move(left); }

void LeftWindows::ExpectReturn(std::string window) { expected = std::move(window); }
