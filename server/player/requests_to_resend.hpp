#pragma once
// Latest requests between players, to resend after a reconnect: the old connection may have been dead.
#include <map>

#include "engine/base/time.hpp"
#include "server/core/handlers.hpp"

namespace Server {

// Server state: the latest request of each kind, per recipient.
class RequestsToResend {
 public:
  template <class Push>
  void Remember(int usersn, int from, std::shared_ptr<Push> push) {
    latest[{usersn, MessageKeyOf<Push>()}] = {from, Time::Real(), std::move(push)};
  }
  template <class Push>
  void Forget(int usersn) {
    latest.erase({usersn, MessageKeyOf<Push>()});
  }
  void ForgetBetween(int one, int other) {  // requests of all kinds
    for (auto [usersn, from] : {std::pair(one, other), {other, one}})
      std::erase_if(latest,
                    [&](auto& each) { return each.first.first == usersn && each.second.from == from; });
  }
  // Returns the latest request, to resend it on a new connection; null once it is older than `holds` seconds.
  template <class Push>
  std::shared_ptr<Push> Latest(int usersn, double holds) const {
    const auto found = latest.find({usersn, MessageKeyOf<Push>()});
    const bool isOpen = found != latest.end() && Time::Real() < found->second.sentAt + holds;
    return isOpen ? std::static_pointer_cast<Push>(found->second.push) : nullptr;
  }

 private:
  struct Sent {
    int from = 0;
    double sentAt = 0;
    std::shared_ptr<void> push;
  };
  std::map<std::pair<int, std::uint32_t>, Sent> latest;
};

}  // namespace Server
