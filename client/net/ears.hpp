#pragma once
#include "client/core/client_msg_dispatcher.hpp"
#include "client/net/msg_dispatcher.hpp"

// The second base of whoever hears the server or local events, be it a window, a manager or a component. What
// it listens to ends with it. Who came first hears first.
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
  void StopListening();  // sooner: to all of it

 private:
  std::vector<Qm::MsgListening> messages;
  std::vector<Listening> events;
};
