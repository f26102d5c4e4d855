#pragma once
#include <map>

#include "client/model/session/awaited_answer.hpp"

// Requests that cost or bring something, and that no window need wait for: each kind is on its way once, and
// after a lost line the player hears what became of it. Scripts say AskServerOnce.
class AskedOnce : public Singleton<AskedOnce>, public Ears {
 public:
  // AskedOnce::Ask<CS_PacketPetEvolReq>([&](auto& request) { request.petuid = id; });
  // False when it did not go out, which the player has heard.
  template <class Request>
  static bool Ask(const std::function<void(Request&)>& fill = nullptr) {
    return Send(Request::kFamily, Request::kMessage, [&] { Client::Send<Request>(fill); });
  }
  static bool Send(Qm::PacketID family, Qm::PacketID2 message, const MethodCallback1& send);

 private:
  std::map<std::pair<Qm::PacketID, Qm::PacketID2>, AwaitedAnswer> latest;
};
