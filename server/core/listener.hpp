#pragma once
// Hooks by which a lower layer calls higher ones: a structure of functions. A feature fills in what it needs,
// at the top level of its source.
#include <string_view>
#include <vector>

#include "engine/base/log.hpp"

namespace Server {

template <class Hooks>
class Listener {
 public:
  explicit Listener(Hooks hooks) { All().push_back(hooks); }

  template <class... Parameters, class... Arguments>
  static void Call(void (*Hooks::*hook)(Parameters...), Arguments&&... arguments) {
    for (auto& hooks : All())
      if (hooks.*hook) (hooks.*hook)(arguments...);
  }
  // A failing hook does not stop the others.
  template <class... Parameters, class... Arguments>
  static void CallGuarded(std::string_view place, void (*Hooks::*hook)(Parameters...),
                          Arguments&&... arguments) {
    for (auto& hooks : All())
      if (hooks.*hook) RunGuarded(place, [&] { (hooks.*hook)(arguments...); });
  }

 private:
  static std::vector<Hooks>& All() {
    static std::vector<Hooks> all;
    return all;
  }
};

}  // namespace Server
