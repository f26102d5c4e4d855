#pragma once
// Questions of other players. Nobody has noticed yet, perhaps, that the line was dead on which one went out.
#include <map>
#include <memory>

#include "engine/base/time.hpp"

namespace Server {

// A note of the server: the latest question of its kind, by who was asked.
template <class Push>
class AskedAgain {
 public:
  void Note(int usersn, std::shared_ptr<Push> push) { latest[usersn] = {Time::Real(), std::move(push)}; }
  void Forget(int usersn) { latest.erase(usersn); }
  // For each new line; none when so many seconds have passed.
  std::shared_ptr<Push> Latest(int usersn, double holds) const {
    const auto found = latest.find(usersn);
    return found != latest.end() && Time::Real() < found->second.sentAt + holds ? found->second.push
                                                                                : nullptr;
  }

 private:
  struct Sent {
    double sentAt = 0;
    std::shared_ptr<Push> push;
  };
  std::map<int, Sent> latest;
};

}  // namespace Server
