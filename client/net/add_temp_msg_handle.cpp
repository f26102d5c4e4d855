/*
 * Matches a request to its answer by message ids and reports the result once. Ask registers for
 * the answer, sets a timer and sends; a paid request also watches for a reconnect and for signing
 * out. An answer, a timeout or a reconnect ends in Finish, which destroys the object, so a pointer
 * returned by AddMsg or AddUserInfoMsg is valid only until then.
 */
#include "client/net/add_temp_msg_handle.hpp"

#include "client/core/timer_manager.hpp"
#include "client/net/answers.hpp"
#include "client/net/client.hpp"
#include "client/net/request_number.hpp"
#include "client/protocol/messages/account.hpp"

CLASS(AddTempMsgHandle, Object);

AddTempMsgHandle* AddTempMsgHandle::AddMsg(const std::shared_ptr<Message>& request,
                                           MethodCallback2 callback) {
  SCRIPTED_STATIC(AddTempMsgHandle, AddMsg, request, callback);
  return Ask(request, callback);
}

AddTempMsgHandle* AddTempMsgHandle::AddUserInfoMsg(int usersn, MethodCallback2 callback) {
  SCRIPTED_STATIC(AddTempMsgHandle, AddUserInfoMsg, usersn, callback);
  auto request = Message::New<Qm::CS_PacketUserinfoDetailReq>();
  request->targetsn = usersn;
  auto* wait = Ask(request, callback);
  wait->player = usersn;
  // Appended in sending order, on which IsAboutPlayer relies.
  PendingPlayerRequests().push_back(wait);
  return wait;
}

AddTempMsgHandle* AddTempMsgHandle::Ask(const std::shared_ptr<Message>& request, MethodCallback2 callback) {
  auto* wait = new AddTempMsgHandle;
  wait->callback = std::move(callback);
  wait->ids = Frames::ReadIds(request->Encode());  // the answer has the same ids
  // Registered before sending, so that no answer can arrive unheard.
  wait->Listen();
  TimerManager::Instance().AddTimer(kSeconds, {wait, &AddTempMsgHandle::OnTimeOut});
  // For other requests paidAt stays empty, so their first timeout is final.
  if (RequestNumber::IsNumberWanted()) {
    wait->paidAt = Time::Real();
    wait->newLine = {MH_Reconnect, MA_Refresh,
                     [wait](Args news) {  // no answer comes after a reconnect
                       if (news.Get<bool>(1, false)) wait->Finish({});
                     }};
    wait->signOut = {MH_RESET, MA_RESET, [wait](Args) { wait->Recover(); }};
  }
  Client::Channel().Send(request);
  return wait;
}

std::vector<AddTempMsgHandle*>& AddTempMsgHandle::PendingPlayerRequests() {
  static std::vector<AddTempMsgHandle*> oldestFirst;
  return oldestFirst;
}

// Assigning a new subscription replaces the old one, which moves this handler behind those already
// registered.
void AddTempMsgHandle::Listen() {
  listening = {Client::Dispatcher(),
               static_cast<Qm::PacketID>(ids.id1),
               static_cast<Qm::PacketID2>(ids.id2),
               {this, &AddTempMsgHandle::OnAnswer}};
}

void AddTempMsgHandle::Recover() {
  SCRIPTED(AddTempMsgHandle, Recover);
  callback = nullptr;
  Finish({});
}

void AddTempMsgHandle::OnDestroy() {
  listening = {};
  newLine = {};
  signOut = {};
  // Does nothing for a wait that AddMsg began, as it was never in the list.
  std::erase(PendingPlayerRequests(), this);
  TimerManager::Instance().DelTimer({this, &AddTempMsgHandle::OnTimeOut});
}

void AddTempMsgHandle::OnAnswer(const Bytes& stream) {
  if (!player || IsAboutPlayer(stream)) Finish(stream);
}

// An answer about another player leaves the wait running. If 5, 7 and 9 are pending and an answer
// has no baseinfo, the handler for 5 runs first, re-registers those for 7 and 9, and finishes its
// own wait.
bool AddTempMsgHandle::IsAboutPlayer(const Bytes& stream) {
  auto answer = Message::Read<Qm::CS_PacketUserinfoDetailRes>(stream);
  if (answer->baseinfo) return answer->baseinfo->usersn == player;
  // No such player. Answers come in the order of requests, so this one is for the oldest, whose handler runs
  // first; the others re-register, to get only later ones.
  for (auto* other : PendingPlayerRequests())
    if (other != this) other->Listen();
  return true;
}

void AddTempMsgHandle::OnTimeOut(Args) {
  constexpr float kBetweenLooks = 0.5f;
  // A paid request is looked at again every half second after the first ten, until a later ping
  // has been answered or the connection is gone.
  if (paidAt && Answers::MayStillCome(*paidAt))
    return TimerManager::Instance().AddTimer(kBetweenLooks, {this, &AddTempMsgHandle::OnTimeOut});
  Finish({});
}

// The callback is moved to a local and the answer is passed by value, because no member may be
// used after DestroyNow.
void AddTempMsgHandle::Finish(Value answer) {
  auto then = std::exchange(callback, nullptr);
  DestroyNow(this);
  then(std::move(answer));
}
