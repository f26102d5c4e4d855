/*
 * Routes the raw bytes of a message to the handlers stored under its two ids. Each change to a
 * list replaces it with a copy, so a running `Dispatch` keeps walking the list it started with,
 * while the shared `removed` flag still reaches it. A `MessageSubscription` ties one registration
 * to its own lifetime and wraps the handler, so that it can be switched off even if it stays in a
 * list.
 */
#include "client/net/msg_dispatcher.hpp"

#include "client/core/guide_trigger.hpp"
#include "client/net/frames.hpp"

namespace Qm {

CLASS(MsgDispatcher, Object);

namespace {
// Both ids share one integer: 3 and 7 give 3 << 16 | 7 = 196615.
std::uint32_t Key(PacketID id1, PacketID2 id2) {
  return Frames::Ids{static_cast<int>(id1), static_cast<int>(id2)}.Key();
}
}  // namespace

void MsgDispatcher::Register(PacketID id1, PacketID2 id2, HandleMsgCallback handler) {
  SCRIPTED(MsgDispatcher, Register, id1, id2, handler);
  auto& list = lists[Key(id1, id2)];
  // Copies only the pointers, so the old and the new list share their `Handler` objects and thus
  // the `removed` flags.
  auto longer = list ? std::make_shared<List>(*list) : std::make_shared<List>();
  longer->push_back(std::make_shared<Handler>(std::move(handler)));
  list = std::move(longer);
}

void MsgDispatcher::Unregister(PacketID id1, PacketID2 id2, HandleMsgCallback handler) {
  SCRIPTED(MsgDispatcher, Unregister, id1, id2, handler);
  auto found = lists.find(Key(id1, id2));
  if (found == lists.end()) return;
  auto shorter = std::make_shared<List>(*found->second);
  auto gone =
      std::find_if(shorter->begin(), shorter->end(), [&](auto& entry) { return entry->callback == handler; });
  // Only the first match goes: a callback registered twice needs two calls.
  if (gone == shorter->end()) return;
  (*gone)->removed = true;
  shorter->erase(gone);
  found->second = std::move(shorter);
}

void MsgDispatcher::Dispatch(PacketID id1, PacketID2 id2, const Bytes& stream) {
  SCRIPTED(MsgDispatcher, Dispatch, id1, id2, stream);
  if (GuideTrigger::IsGuiding())
    GuideTrigger::ReportTrigger(GuideTriggerType::GTT_GetServerMsg,
                                Format("{0}|{1}", static_cast<int>(id1), static_cast<int>(id2)));
  auto found = lists.find(Key(id1, id2));
  if (found == lists.end()) return;
  // Holds the list while handlers run, since one may register or unregister and so replace the
  // map's entry. A handler added meanwhile first hears the next message.
  auto list = found->second;
  for (auto& handler : *list) {
    if (handler->removed) continue;
    try {
      handler->callback(stream);
    } catch (const std::exception& error) {
      LogError("-->[MsgDispatcher]Error in msg id1 : " + NameOf(id1) + " id2 : " + NameOf(id2) + " " +
               error.what());
    }
  }
}

namespace {

// Disables a handler whose owner is gone, in case a script's `Unregister` left it in the list.
const Bytes kLastCall;

HandleMsgCallback HandlerUntilLastCall(HandleMsgCallback handler) {
  return [handler = std::move(handler), isOver = false](const Bytes& stream) mutable {
    // Compares addresses, not contents, so an empty message from the server is not taken for the
    // last call.
    isOver |= &stream == &kLastCall;
    if (!isOver) handler(stream);
  };
}

}  // namespace

MessageSubscription::MessageSubscription(MsgDispatcher& to, PacketID family, PacketID2 message,
                                         HandleMsgCallback callback)
    : MessageSubscription() {  // so that the destructor runs even if `Register` throws
  dispatcher = &to;
  id1 = family;
  id2 = message;
  handler = HandlerUntilLastCall(std::move(callback));
  to.Register(id1, id2, handler);
}

MessageSubscription::MessageSubscription(MessageSubscription&& other) noexcept { *this = std::move(other); }

// Swapping hands this object's former registration to `other`, whose destructor ends it.
MessageSubscription& MessageSubscription::operator=(MessageSubscription&& other) noexcept {
  std::swap(dispatcher, other.dispatcher);
  std::swap(id1, other.id1);
  std::swap(id2, other.id2);
  std::swap(handler, other.handler);
  return *this;
}

MessageSubscription::~MessageSubscription() {
  if (!dispatcher) return;
  // Comes before `Unregister`, which a script may replace or which may throw; the guard keeps such
  // an exception inside the destructor.
  handler(kLastCall);
  RunGuarded("the end of an ear", [this] { dispatcher->Unregister(id1, id2, handler); });
}

}  // namespace Qm
