#pragma once
#include <mutex>
#include <unordered_map>

#include "client/core/callbacks.hpp"
#include "client/core/msg_keys.hpp"
#include "client/core/singleton.hpp"

// The local event bus. Handlers run synchronously, on the thread that raises the event, in order of
// registration. They share `pars`, so the caller can read what a handler wrote there. A handler removed while
// its event runs is skipped; when Unregister returns, no other thread is inside the handler.
class ClientMsgDispatcher : public Singleton<ClientMsgDispatcher> {
 public:
  ClientMsgDispatcher();
  ~ClientMsgDispatcher() override;

  void Register(MsgHandle handle, MsgAction action, ClinetMessage handler);
  void Unregister(MsgHandle handle, MsgAction action, ClinetMessage handler);
  void Dispatch(MsgHandle handle, MsgAction action, Args pars = nullptr);
  std::size_t Handlers() const;  // total number registered

 private:
  struct Handler {
    ClinetMessage callback;
    std::recursive_mutex running;
    bool removed = false;
  };
  using List = std::vector<std::shared_ptr<Handler>>;
  mutable std::mutex mutex;
  std::unordered_map<std::uint32_t, std::shared_ptr<const List>> lists;  // copy on write
};

// A scoped registration, for members of windows and components.
class EventSubscription {
 public:
  EventSubscription() = default;
  EventSubscription(MsgHandle handle, MsgAction action, ClinetMessage handler);
  EventSubscription(EventSubscription&& other) noexcept;
  EventSubscription& operator=(EventSubscription&& other) noexcept;
  ~EventSubscription();

 private:
  MsgHandle handle{};
  MsgAction action{};
  std::optional<ClinetMessage> handler;  // a copy: the handler's object may be destroyed first
};
