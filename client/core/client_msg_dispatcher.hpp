#pragma once
#include <mutex>
#include <unordered_map>

#include "client/core/callbacks.hpp"
#include "client/core/msg_keys.hpp"
#include "client/core/singleton.hpp"

// The local event bus. Handlers run at once, on the thread that raises the event, in the order in which they
// came. They share the parameters: what one writes there, the raiser reads after the call. A handler removed
// while its event runs is skipped; when Unregister returns, no other thread is inside the handler.
class ClientMsgDispatcher : public Singleton<ClientMsgDispatcher> {
 public:
  ClientMsgDispatcher();
  ~ClientMsgDispatcher() override;

  void Register(MsgHandle handle, MsgAction action, ClinetMessage handler);
  void Unregister(MsgHandle handle, MsgAction action, ClinetMessage handler);
  void Dispatch(MsgHandle handle, MsgAction action, Args pars = nullptr);
  std::size_t Handlers() const;  // of all events

 private:
  struct Handler {
    ClinetMessage callback;
    std::recursive_mutex running;
    bool removed = false;
  };
  using List = std::vector<std::shared_ptr<Handler>>;
  mutable std::mutex mutex;
  std::unordered_map<std::uint32_t, std::shared_ptr<const List>> lists;  // a list is replaced, never changed
};

// Registers for as long as it lives; for members of windows and components.
class Listening {
 public:
  Listening() = default;
  Listening(MsgHandle handle, MsgAction action, ClinetMessage handler);
  Listening(Listening&& other) noexcept;
  Listening& operator=(Listening&& other) noexcept;
  ~Listening();

 private:
  MsgHandle handle{};
  MsgAction action{};
  std::optional<ClinetMessage>
      handler;  // what has registered: a method's object may have ended before this does
};
