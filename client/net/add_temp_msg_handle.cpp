#include "client/net/add_temp_msg_handle.hpp"

#include "client/core/timer_manager.hpp"
#include "client/net/client.hpp"
#include "client/net/frames.hpp"
#include "client/protocol/messages/account.hpp"

CLASS(AddTempMsgHandle, Object);

AddTempMsgHandle* AddTempMsgHandle::AddMsg(const std::shared_ptr<Message>& request,
                                           MethodCallback2 callback) {
  SCRIPTED_STATIC(AddTempMsgHandle, AddMsg, request, callback);
  return Ask(request, callback, nullptr);
}

AddTempMsgHandle* AddTempMsgHandle::AddUserInfoMsg(int usersn, MethodCallback2 callback) {
  SCRIPTED_STATIC(AddTempMsgHandle, AddUserInfoMsg, usersn, callback);
  auto request = Message::New<Qm::CS_PacketUserinfoDetailReq>();
  request->targetsn = usersn;
  return Ask(request, callback, [usersn](const Bytes& stream) {
    auto answer = Message::Read<Qm::CS_PacketUserinfoDetailRes>(stream);
    return !answer->baseinfo || answer->baseinfo->usersn == usersn;
  });
}

AddTempMsgHandle* AddTempMsgHandle::Ask(const std::shared_ptr<Message>& request, MethodCallback2 callback,
                                        Test isMeant) {
  auto* wait = new AddTempMsgHandle;
  wait->callback = std::move(callback);
  wait->isMeant = std::move(isMeant);
  // The answer travels under the ids of the request.
  auto ids = Frames::ReadIds(request->Encode());
  wait->listening = {Client::Dispatcher(),
                     static_cast<Qm::PacketID>(ids.id1),
                     static_cast<Qm::PacketID2>(ids.id2),
                     {wait, &AddTempMsgHandle::OnAnswer}};
  TimerManager::Instance().AddTimer(kSeconds, {wait, &AddTempMsgHandle::OnTimeOut});
  Client::Channel().Send(request);
  return wait;
}

void AddTempMsgHandle::Recover() {
  SCRIPTED(AddTempMsgHandle, Recover);
  callback = nullptr;
  Finish({});
}

void AddTempMsgHandle::OnDestroy() {
  listening = {};
  TimerManager::Instance().DelTimer({this, &AddTempMsgHandle::OnTimeOut});
}

void AddTempMsgHandle::OnAnswer(const Bytes& stream) {
  if (!isMeant || isMeant(stream)) Finish(stream);
}

void AddTempMsgHandle::OnTimeOut(Args) { Finish({}); }

void AddTempMsgHandle::Finish(Value answer) {
  auto then = std::exchange(callback, nullptr);
  DestroyNow(this);
  then(std::move(answer));
}
