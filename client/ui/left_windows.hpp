#pragma once
#include "client/core/singleton.hpp"
#include "client/net/ears.hpp"
#include "engine/objects/node.hpp"

// How each window stood when another one took its place: which tabs and filters were on, and where its lists
// were read. Whoever comes back finds it so again, also when its rows come from the server only then. A
// window that is opened anew begins anew.
class LeftWindows : public Singleton<LeftWindows>, public Ears {
 public:
  struct Standing;
  using Left = std::shared_ptr<Standing>;

  LeftWindows();
  void Leave(const std::string& window, const Node& root);
  Left Take(const std::string& window, bool isReturn);  // as it opens; none when it begins anew
  static void ComeBack(Node& root, Left left);
  void ExpectReturn(std::string window);  // its next opening is one, though the history has forgotten it

 private:
  std::unordered_map<std::string, Left> all;
  std::string expected;
};

// For a component that has more to come back to than tabs and lists, such as what was searched for.
class HasStanding {
 public:
  virtual ~HasStanding() = default;
  virtual Args Standing() const = 0;
  virtual void ComeBack(Args standing) = 0;  // the tabs are there again
};

// In a template, beside a switch that shows what the server has given, such as a team: it stays as it is now.
class KeptElsewhere : public Component {};

// Beside a window that remembers more by itself. That, too, ends when somebody else may sign in:
//
//   const EndsWithAccount kPlace([] { MuseumWindow::curPos = std::nullopt; });
struct EndsWithAccount {
  explicit EndsWithAccount(void (*forget)());
};
