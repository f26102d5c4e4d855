#pragma once
// Who is served next, where many ask for more than there is time: somebody of the address that has had the
// least of late. So whoever asks without end, on however many lines, holds up himself.
#include <algorithm>
#include <chrono>
#include <deque>
#include <map>
#include <string>

namespace Server {

template <class Asker>
class Turns {
 public:
  using Clock = std::chrono::steady_clock;

  void Add(const std::string& address, Asker asker) { waiting[address].push_back(std::move(asker)); }
  bool AreOver() const { return waiting.empty(); }
  std::pair<std::string, Asker> Next() {  // with the address
    const auto turn = std::ranges::min_element(waiting, {}, [&](auto& each) { return Had(each.first); });
    std::pair next{turn->first, std::move(turn->second.front())};
    turn->second.pop_front();
    if (turn->second.empty()) waiting.erase(turn);
    return next;
  }

  void Count(const std::string& address, Clock::duration time) {
    constexpr std::chrono::seconds kHalfLife{1};
    constexpr std::chrono::microseconds kNothing{100};
    if (const auto now = Clock::now(); now >= fadesAt) {
      for (auto& [name, had] : times) had /= 2;
      std::erase_if(times, [&](auto& each) { return each.second < kNothing; });
      fadesAt = now + kHalfLife;
    }
    times[address] += time;
  }
  Clock::duration Had(const std::string& address) const {
    const auto had = times.find(address);
    return had == times.end() ? Clock::duration(0) : had->second;
  }

 private:
  std::map<std::string, std::deque<Asker>> waiting;  // by address
  std::map<std::string, Clock::duration> times;
  Clock::time_point fadesAt;
};

}  // namespace Server
