#pragma once
// Rate limits: counts recent events by name, such as a player's number with a topic, or an address.
#include <map>
#include <string>

#include "engine/base/time.hpp"

namespace Server {

class RateLimits {
 public:
  bool IsLimitReached(const std::string& name, int times) const {
    auto found = counts.find(name);
    return found != counts.end() && found->second.until > Time::Real() && found->second.times >= times;
  }
  // Counts an event. Returns false, without counting, if there were `times` within `seconds` of the first.
  bool Take(const std::string& name, int times, double seconds) {
    ForgetOld();
    if (IsLimitReached(name, times)) return false;
    Count& count = counts[name];
    if (count.until <= Time::Real()) count = {.until = Time::Real() + seconds};
    ++count.times;
    return true;
  }
  void Reset(const std::string& name) { counts.erase(name); }

 private:
  struct Count {
    double until = 0;
    int times = 0;
  };
  void ForgetOld() {
    constexpr double kEvery = 60;
    if (Time::Real() < nextLook) return;
    nextLook = Time::Real() + kEvery;
    std::erase_if(counts, [](auto& each) { return each.second.until <= Time::Real(); });
  }
  std::map<std::string, Count> counts;
  double nextLook = 0;
};

}  // namespace Server
