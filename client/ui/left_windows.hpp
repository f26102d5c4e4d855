#pragma once
#include "client/core/singleton.hpp"
#include "client/net/ears.hpp"
#include "engine/objects/node.hpp"

// State of each window when another replaced it: its tabs and filters, and the scroll positions of its lists.
// It is restored when the player goes back, also if the rows arrive from the server later. A window that is
// opened afresh starts clean.
class LeftWindows : public Singleton<LeftWindows>, public Ears {
 public:
  struct State;
  using Left = std::shared_ptr<State>;

  LeftWindows();
  void Leave(const std::string& window, const Node& root);
  Left Take(const std::string& window, bool isReturn);  // called when a window opens; none for a fresh start
  static void Restore(Node& root, Left left);
  void ExpectReturn(std::string window);  // treats the next opening, if it is this window's, as a return

 private:
  std::unordered_map<std::string, Left> all;
  std::string expected;
};

// For components with more state to restore than tabs and lists, such as a search.
class RestorableComponent {
 public:
  virtual ~RestorableComponent() = default;
  virtual Args State() const = 0;
  virtual void Restore(Args state) = 0;  // runs after the tabs
};

// In a template, next to a toggle that shows server state, such as a team: it is not restored.
class KeptElsewhere : public Component {};

// For a window that keeps more state itself. Clears it when the account may change:
//
//   const AccountChangeCleanup kPlace([] { MuseumWindow::curPos = std::nullopt; });
struct AccountChangeCleanup {
  explicit AccountChangeCleanup(void (*forget)());
};
