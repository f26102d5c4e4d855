#pragma once
// Decides who is served next under load: the address that used least time lately, and of equals the one
// waiting longest. So endless requests, on however many connections, delay only their sender.
#include <algorithm>
#include <chrono>
#include <cstdint>
#include <deque>
#include <map>
#include <string>

namespace Server {

template <class Asker>
class FairQueue {
 public:
  using Clock = std::chrono::steady_clock;

  void Add(const std::string& address, Asker asker) {
    waiting.try_emplace(address, Queue{.since = ++joined}).first->second.askers.push_back(std::move(asker));
  }
  bool IsEmpty() const { return waiting.empty(); }
  std::pair<std::string, Asker> Next() {  // removes an asker, and returns it with its address
    const auto turn = std::ranges::min_element(
        waiting, {}, [&](auto& each) { return std::pair(ServedTimeOf(each.first), each.second.since); });
    auto& [since, askers] = turn->second;
    std::pair next{turn->first, std::move(askers.front())};
    askers.pop_front();
    since = ++joined;
    if (askers.empty()) waiting.erase(turn);
    return next;
  }

  void AddServedTime(const std::string& address, Clock::duration time) {
    constexpr std::chrono::seconds kHalfLife{1};
    constexpr std::chrono::microseconds kNothing{100};
    if (const auto now = Clock::now(); now >= fadesAt) {
      for (auto& [name, had] : times) had /= 2;
      std::erase_if(times, [&](auto& each) { return each.second < kNothing; });
      fadesAt = now + kHalfLife;
    }
    times[address] += time;
  }
  Clock::duration ServedTimeOf(const std::string& address) const {
    const auto had = times.find(address);
    return had == times.end() ? Clock::duration(0) : had->second;
  }

 private:
  struct Queue {
    std::uint64_t since = 0;  // order of joining, or of the latest turn
    std::deque<Asker> askers;
  };
  std::map<std::string, Queue> waiting;  // by address
  std::uint64_t joined = 0;
  std::map<std::string, Clock::duration> times;
  Clock::time_point fadesAt;
};

}  // namespace Server
