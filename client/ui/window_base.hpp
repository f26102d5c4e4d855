#pragma once
#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/lua_object_base.hpp"
#include "client/net/msg_dispatcher.hpp"

class Listener;

// What windows and their cells share: taps, messages and events, each in one line and for as long as they
// live.
class WindowBase : public LuaObjectBase {
 public:
  WindowBase();
  ~WindowBase() override;
  void OnTap(const std::string& path, Callback<void(Node*)> handler);  // in place of the former one
  void OnTap(const std::string& path, Callback<void()> handler);
  Listener* ListenerOf(const std::string& path);  // for presses and drags
  template <class Reply>
  void Listen(Qm::HandleMsgCallback handler) {
    Listen(Reply::kFamily, Reply::kMessage, std::move(handler));
  }
  void Listen(MsgHandle handle, MsgAction action, ClinetMessage handler);

 protected:
  void StopListening();
  virtual Node& Child(const std::string& path) = 0;  // throws an error that names it

 private:
  void Listen(Qm::PacketID id1, Qm::PacketID2 id2, Qm::HandleMsgCallback handler);
  std::vector<Qm::MsgListening> messages;
  std::vector<Listening> events;
};
