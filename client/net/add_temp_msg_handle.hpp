#pragma once
#include "client/core/callbacks.hpp"
#include "client/core/client_msg_dispatcher.hpp"
#include "client/net/frames.hpp"
#include "client/net/msg_dispatcher.hpp"

// Sends a request and waits for its answer. The callback runs once, unless `Recover` cancels it: with the
// answer's bytes, or with none after ten seconds. A paid request waits for as long as an answer may come.
class AddTempMsgHandle : public Object {
 public:
  static AddTempMsgHandle* AddMsg(const std::shared_ptr<Message>& request, MethodCallback2 callback);
  // Requests a player's details; ignores answers about others.
  static AddTempMsgHandle* AddUserInfoMsg(int usersn, MethodCallback2 callback);

  void Recover();  // cancels the wait: the callback is not called
  void OnDestroy() override;

  static constexpr float kSeconds = 10;

 private:
  static AddTempMsgHandle* Ask(const std::shared_ptr<Message>& request, MethodCallback2 callback);
  static std::vector<AddTempMsgHandle*>& PendingPlayerRequests();
  void Listen();
  bool IsAboutPlayer(const Bytes& stream);
  void OnAnswer(const Bytes& stream);
  void OnTimeOut(Args);
  void Finish(Value answer);

  Qm::MessageSubscription listening;
  EventSubscription newLine, signOut;
  MethodCallback2 callback;
  Frames::Ids ids;
  std::optional<int> player;
  std::optional<double> paidAt;
};
