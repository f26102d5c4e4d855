#include "client/model/session/asked_once.hpp"

RECORD(AskedOnce);
METHODS(AskedOnce, Send);

bool AskedOnce::Send(Qm::PacketID family, Qm::PacketID2 message, const MethodCallback1& send) {
  auto& self = Instance();
  const auto [one, isFirst] = self.latest.try_emplace({family, message});
  if (isFirst)  // the answer travels under the same ids
    self.Listen(family, message, [&awaited = one->second](const Bytes&) { awaited.End(); });
  return one->second.Ask([&] { send(); });
}
