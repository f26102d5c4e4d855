#pragma once
#include "client/core/client_msg_dispatcher.hpp"
#include "client/net/msg_dispatcher.hpp"

// Second base of windows, managers and components that listen to the server or to local events. Unregisters
// in the destructor. Handlers run in order of registration.
class Ears {
 public:
  template <class Reply>
  void Listen(Qm::HandleMsgCallback handler) {
    Listen(Reply::kFamily, Reply::kMessage, std::move(handler));
  }
  void Listen(Qm::PacketID id1, Qm::PacketID2 id2, Qm::HandleMsgCallback handler);
  void Listen(MsgHandle handle, MsgAction action, ClinetMessage handler);

 protected:
  Ears();
  ~Ears();
  void StopListening();  // unregisters all

 private:
  std::vector<Qm::MessageSubscription> messages;
  std::vector<EventSubscription> events;
};
