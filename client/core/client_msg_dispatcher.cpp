/*
 * Delivers events to the handlers registered for a pair of handle and action. Lists are never
 * changed in place: Register and Unregister put a new copy into the map, while Dispatch walks the
 * one it fetched. The map's mutex is held only for that exchange, and each handler has a lock of
 * its own while it runs. EventSubscription ties a registration to the life of its owner.
 */
#include "client/core/client_msg_dispatcher.hpp"

#include <algorithm>

#include "engine/base/log.hpp"
#include "engine/base/reflect.hpp"

CLASS(ClientMsgDispatcher, LuaObjectBase);

namespace {
std::uint32_t Key(MsgHandle handle, MsgAction action) {
  // Actions must fit into 16 bits, or they would run into the handle: handle 2 and action 5 give
  // 131077.
  return static_cast<std::uint32_t>(handle) << 16 | static_cast<std::uint32_t>(action);
}
}  // namespace

// These three run on any thread, so scripts may call them but not replace them.
METHODS(ClientMsgDispatcher, Register, Unregister, Dispatch);

ClientMsgDispatcher::ClientMsgDispatcher() = default;
ClientMsgDispatcher::~ClientMsgDispatcher() = default;

void ClientMsgDispatcher::Register(MsgHandle handle, MsgAction action, ClinetMessage callback) {
  auto added = std::make_shared<Handler>();
  added->callback = std::move(callback);
  std::scoped_lock lock(mutex);
  auto& list = lists[Key(handle, action)];
  auto next = list ? std::make_shared<List>(*list) : std::make_shared<List>();
  // A callback registered twice is called twice, and each Unregister takes away one of the two,
  // the earlier first.
  next->push_back(std::move(added));
  list = std::move(next);
}

void ClientMsgDispatcher::Unregister(MsgHandle handle, MsgAction action, ClinetMessage callback) {
  Held<Handler> gone;
  {
    std::scoped_lock lock(mutex);
    auto& list = lists[Key(handle, action)];
    if (!list) return;
    auto found = std::find_if(list->begin(), list->end(),
                              [&](auto& handler) { return handler->callback == callback; });
    if (found == list->end()) return;
    gone = *found;
    auto next = std::make_shared<List>(*list);
    next->erase(next->begin() + (found - list->begin()));
    list = std::move(next);
  }
  // Waits for a call in progress on another thread, with the map's mutex already released so that
  // the handler can still use the dispatcher. The lock is recursive, so a handler can unregister
  // itself.
  std::scoped_lock wait(gone->running);
  gone->removed = true;
}

void ClientMsgDispatcher::Dispatch(MsgHandle handle, MsgAction action, Args pars) {
  Held<const List> list;
  {
    std::scoped_lock lock(mutex);
    if (auto found = lists.find(Key(handle, action)); found != lists.end()) list = found->second;
  }
  if (!list) return;
  for (auto& handler : *list) {
    std::scoped_lock lock(handler->running);
    // The fetched list may still hold a handler that was unregistered since.
    if (handler->removed) continue;
    try {
      handler->callback(pars);
    } catch (const std::exception& error) {
      // One failing handler does not keep the later ones from running.
      LogError("Error in client msg:" + NameOf(handle) + " " + NameOf(action) + ": " + error.what());
    }
  }
}

std::size_t ClientMsgDispatcher::Handlers() const {
  std::scoped_lock lock(mutex);
  std::size_t count = 0;
  for (auto& [key, list] : lists) count += list->size();
  return count;
}

EventSubscription::EventSubscription(MsgHandle handle, MsgAction action, ClinetMessage callback)
    : handle(handle), action(action), handler(std::move(callback)) {
  ClientMsgDispatcher::Instance().Register(handle, action, *handler);
}
EventSubscription::EventSubscription(EventSubscription&& other) noexcept
    : handle(other.handle), action(other.action), handler(std::exchange(other.handler, std::nullopt)) {}
EventSubscription& EventSubscription::operator=(EventSubscription&& other) noexcept {
  std::swap(handle, other.handle);
  std::swap(action, other.action);
  // The former registration passes to `other` and lasts until that is destroyed.
  std::swap(handler, other.handler);
  return *this;
}
EventSubscription::~EventSubscription() {
  if (handler && ClientMsgDispatcher::Exists())
    ClientMsgDispatcher::Instance().Unregister(handle, action, *handler);
}
