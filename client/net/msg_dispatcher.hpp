#pragma once
#include "client/protocol/messages/login.hpp"

namespace Qm {

// Gets the bytes of a whole message, and decodes them itself.
using HandleMsgCallback = Callback<void(const Bytes&)>;

// Passes each message to the handlers of its two ids, in order of registration: managers, which register at
// the start, are up to date before a window redraws. Main thread only.
class MsgDispatcher : public Object {
 public:
  void Register(PacketID id1, PacketID2 id2, HandleMsgCallback handler);
  void Unregister(PacketID id1, PacketID2 id2, HandleMsgCallback handler);
  // If a handler fails, the others still run; a handler removed meanwhile is skipped.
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
  std::unordered_map<std::uint32_t, std::shared_ptr<const List>> lists;  // copy on write
};

// A scoped registration.
class MessageSubscription {
 public:
  MessageSubscription() = default;
  MessageSubscription(MsgDispatcher& dispatcher, PacketID id1, PacketID2 id2, HandleMsgCallback handler);
  MessageSubscription(MessageSubscription&& other) noexcept;
  MessageSubscription& operator=(MessageSubscription&& other) noexcept;
  ~MessageSubscription();

 private:
  Ref<MsgDispatcher> dispatcher;
  PacketID id1{};
  PacketID2 id2{};
  HandleMsgCallback handler;
};

}  // namespace Qm
