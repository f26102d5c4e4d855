#include "client/net/ears.hpp"

#include "client/net/client.hpp"

Ears::Ears() = default;
Ears::~Ears() {
  reflect::RunWithoutScripts("the end of the ears", [this] { StopListening(); });
}

void Ears::Listen(Qm::PacketID id1, Qm::PacketID2 id2, Qm::HandleMsgCallback handler) {
  // Registers first, since that may clear `messages`.
  Qm::MessageSubscription begun(Client::Dispatcher(), id1, id2, std::move(handler));
  messages.push_back(std::move(begun));
}

void Ears::Listen(MsgHandle handle, MsgAction action, ClinetMessage handler) {
  events.emplace_back(handle, action, std::move(handler));
}

void Ears::StopListening() {  // unregistering may run scripts that call this again
  const auto lastMessages = std::exchange(messages, {});
  const auto lastEvents = std::exchange(events, {});
}
