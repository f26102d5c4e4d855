/*
 * Keeps the latest list of news from the server and tells the interface when it changes.
 * StartMsgRefresh asks for the list and sets a timer that leads back to it; the answer replaces
 * _dylist and raises a local event. SendRedReq marks entries here and reports them to the server.
 * The button listens for the event while enabled and asks the manager for the unread count.
 */
#include "client/ui/overlay/dynamic_activity_mgr.hpp"

#include "client/core/timer_manager.hpp"
#include "client/net/client.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/widgets/interface.hpp"

CLASS(DynamicActivityMgr, LuaObjectBase);
CLASS(DyActivityBtn, LuaBehaviour);
FIELDS(DyActivityBtn, _redPoint);

namespace {
constexpr float kRefreshSeconds = 90;
}

DynamicActivityMgr::DynamicActivityMgr() {
  Listen<Qm::CS_PacketMessageBoxRes>({this, &DynamicActivityMgr::onDynamicListRes});
  Listen<Qm::CS_PacketMessageBoxReadRes>({this, &DynamicActivityMgr::onDynamicReadRes});
  Listen(MH_RESET, MA_RESET, {this, &DynamicActivityMgr::AppReset});
}

void DynamicActivityMgr::StartMsgRefresh() {
  SCRIPTED(DynamicActivityMgr, StartMsgRefresh);
  SendDynamicListReq();
  // Prevents a second timer.
  TimerManager::Instance().DelTimer({this, &DynamicActivityMgr::TimerDelay});
  TimerManager::Instance().AddTimer(kRefreshSeconds, {this, &DynamicActivityMgr::TimerDelay});
}

// Going through StartMsgRefresh sends the request and sets the timer anew, so the cycle goes on
// until AppReset deletes the timer.
void DynamicActivityMgr::TimerDelay(Args) { StartMsgRefresh(); }

void DynamicActivityMgr::SendDynamicListReq() {
  SCRIPTED(DynamicActivityMgr, SendDynamicListReq);
  Client::Send<Qm::CS_PacketMessageBoxReq>();
}

void DynamicActivityMgr::onDynamicListRes(const Bytes& stream) {
  SCRIPTED(DynamicActivityMgr, onDynamicListRes, stream);
  auto answer = Message::Read<Qm::CS_PacketMessageBoxRes>(stream);
  CheckMessageType(answer->messagebox);
  _dylist = answer->messagebox;
  SendLocalMsg();
}

bool DynamicActivityMgr::CheckMessageType(News list) {
  SCRIPTED(DynamicActivityMgr, CheckMessageType, list);
  return false;
}

void DynamicActivityMgr::SendRedReq(Qm::MessageType msgtype, int maxid) {
  SCRIPTED(DynamicActivityMgr, SendRedReq, msgtype, maxid);
  LogInfo(NameOf(msgtype));
  Client::Send<Qm::CS_PacketMessageBoxReadReq>([&](auto& request) {
    request.messagetype = msgtype;
    request.id = maxid;
  });
  // Marked at once, without waiting for the server's answer, so that the dot reacts immediately.
  MarkRead(msgtype, maxid);
}

void DynamicActivityMgr::onDynamicReadRes(const Bytes& stream) {
  SCRIPTED(DynamicActivityMgr, onDynamicReadRes, stream);
  auto answer = Message::Read<Qm::CS_PacketMessageBoxReadRes>(stream);
  MarkRead(answer->messagetype, answer->id);
}

// With unread ids 3, 5 and 8 and a maxid of 5, entries 3 and 5 become read and 8 stays unread. The
// event is raised only if a flag changed, so the answer to SendRedReq is normally silent. If a new
// list arrived in between, that answer marks its entries again.
void DynamicActivityMgr::MarkRead(Qm::MessageType type, int maxid) {
  bool changed = false;
  for (auto& entry : _dylist)
    if (entry->type == type && entry->id <= maxid && !entry->readflag) changed = entry->readflag = true;
  if (changed) SendLocalMsg();
}

int DynamicActivityMgr::GetUnRedMsgNum() {
  SCRIPTED(DynamicActivityMgr, GetUnRedMsgNum);
  return static_cast<int>(
      std::count_if(_dylist.begin(), _dylist.end(), [](auto& entry) { return !entry->readflag; }));
}

int DynamicActivityMgr::GetUnRedMsgNum(Qm::MessageType type) {
  SCRIPTED(DynamicActivityMgr, GetUnRedMsgNum, type);
  return static_cast<int>(std::count_if(
      _dylist.begin(), _dylist.end(), [&](auto& entry) { return entry->type == type && !entry->readflag; }));
}

int DynamicActivityMgr::GetUnRedMsgNum(std::vector<Qm::MessageType> types) {
  SCRIPTED(DynamicActivityMgr, GetUnRedMsgNum, types);
  int sum = 0;
  // A type listed twice is counted twice; an empty list gives 0.
  for (auto type : types) sum += GetUnRedMsgNum(type);
  return sum;
}

// The result shares its entries with _dylist, so a later MarkRead shows in it too, until the next
// answer brings new entries.
DynamicActivityMgr::News DynamicActivityMgr::GetMsg(std::vector<Qm::MessageType> types) {
  SCRIPTED(DynamicActivityMgr, GetMsg, types);
  News found;
  for (auto& entry : _dylist)
    if (std::find(types.begin(), types.end(), entry->type) != types.end()) found.push_back(entry);
  return found;
}

void DynamicActivityMgr::SendLocalMsg() {
  SCRIPTED(DynamicActivityMgr, SendLocalMsg);
  // The event carries no data: listeners ask for it, so _dylist must be up to date before this.
  ClientMsgDispatcher::Instance().Dispatch(MH_DyMsg, MA_Refresh, {});
}

void DynamicActivityMgr::AppReset(Args pars) {
  SCRIPTED(DynamicActivityMgr, AppReset, pars);
  _dylist.clear();
  // Otherwise the next expiry would send a request and set the timer again after the reset.
  TimerManager::Instance().DelTimer({this, &DynamicActivityMgr::TimerDelay});
}

void DyActivityBtn::OnEnable() { Listen(MH_DyMsg, MA_Refresh, {this, &DyActivityBtn::Refresh}); }
void DyActivityBtn::OnDisable() { StopListening(); }

void DyActivityBtn::Start() {
  // The list may have arrived before this button began to listen.
  Refresh({});
  Listener::Get(node)->onClick.Set({this, &DyActivityBtn::OnButton});
}

void DyActivityBtn::Refresh(Args pars) {
  SCRIPTED(DyActivityBtn, Refresh, pars);
  _redPoint->SetActive(DynamicActivityMgr::Instance().GetUnRedMsgNum() > 0);
}

void DyActivityBtn::OnButton(Node* button) {
  SCRIPTED(DyActivityBtn, OnButton, button);
  Qm::UIManager::OpenWindow("DynamicActivityWindow");
}
