#include "client/net/ears.hpp"

#include "client/net/client.hpp"

Ears::Ears() = default;
Ears::~Ears() = default;

void Ears::Listen(Qm::PacketID id1, Qm::PacketID2 id2, Qm::HandleMsgCallback handler) {
  messages.emplace_back(Client::Dispatcher(), id1, id2, std::move(handler));
}

void Ears::Listen(MsgHandle handle, MsgAction action, ClinetMessage handler) {
  events.emplace_back(handle, action, std::move(handler));
}

void Ears::StopListening() {  // a script may lead here again while they end
  const auto lastMessages = std::exchange(messages, {});
  const auto lastEvents = std::exchange(events, {});
}
