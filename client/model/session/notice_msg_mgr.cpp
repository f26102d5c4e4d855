#include "client/model/session/notice_msg_mgr.hpp"

#include "client/core/debugger.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/base/time.hpp"

CLASS(NoticeMsgMgr, LuaObjectBase);

namespace {

void ShowInvitation(const Args& notice) {
  constexpr double kHolds = 30;  // seconds
  if (Time::Real() - notice.Get<float>(0) >= kHolds) return;
  auto invitation = notice.Get<std::shared_ptr<Qm::CS_PacketInviteRes>>(1);
  Qm::UIManager::OpenWindow("RoomAcceptInviteWindow", {invitation->channelno, invitation->roominfo});
}

}  // namespace

void NoticeMsgMgr::add(NoticeClassName kind, Value notice) {
  SCRIPTED(NoticeMsgMgr, add, kind, notice);
  noticeMsgDic[kind] = notice;
}

void NoticeMsgMgr::ExcuteMsg(NoticeClassName key) {
  SCRIPTED(NoticeMsgMgr, ExcuteMsg, key);
  if (!noticeMsgDic.contains(key)) return;
  const Value notice = noticeMsgDic[key];
  RemoveMsgByKey(key);
  if (key == NoticeClassName::CS_PacketInviteRes) ShowInvitation(notice.To<Args>());
}

void NoticeMsgMgr::RemoveMsgByKey(NoticeClassName key) {
  SCRIPTED(NoticeMsgMgr, RemoveMsgByKey, key);
  if (!noticeMsgDic.erase(key)) Debugger::LogError("This notice Msg has already been removed");
}
