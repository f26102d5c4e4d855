#pragma once
#include "client/protocol/messages/login.hpp"

namespace Qm {

// Takes the bytes of a whole message; each handler reads its own class from them.
using HandleMsgCallback = Callback<void(const Bytes&)>;

// Gives each message to all who registered for its pair of ids, in the order in which they came: managers,
// which register when the game starts, are up to date before a window redraws. Main thread only.
class MsgDispatcher : public Object {
 public:
  void Register(PacketID id1, PacketID2 id2, HandleMsgCallback handler);
  void Unregister(PacketID id1, PacketID2 id2, HandleMsgCallback handler);
  // One that fails ends only itself; one that is removed meanwhile is skipped.
  void Dispatch(PacketID id1, PacketID2 id2, const Bytes& stream);

  template <class Message>
  void Register(HandleMsgCallback handler) {
    Register(Message::kFamily, Message::kMessage, std::move(handler));
  }

 private:
  struct Handler {
    HandleMsgCallback callback;
    bool removed = false;
  };
  using List = std::vector<std::shared_ptr<Handler>>;
  std::unordered_map<std::uint32_t, std::shared_ptr<const List>> lists;  // a list is replaced, never changed
};

// Registers for as long as it lives; for members of windows.
class MsgListening {
 public:
  MsgListening() = default;
  MsgListening(MsgDispatcher& dispatcher, PacketID id1, PacketID2 id2, HandleMsgCallback handler);
  MsgListening(MsgListening&& other) noexcept;
  MsgListening& operator=(MsgListening&& other) noexcept;
  ~MsgListening();

 private:
  Ref<MsgDispatcher> dispatcher;
  PacketID id1{};
  PacketID2 id2{};
  HandleMsgCallback handler;
};

}  // namespace Qm
