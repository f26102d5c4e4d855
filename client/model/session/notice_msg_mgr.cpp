#include "client/model/session/notice_msg_mgr.hpp"

#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/base/time.hpp"

CLASS(NoticeMsgMgr, LuaObjectBase);
METHODS(NoticeMsgMgr, NoticeMsgDic);

namespace {

void ShowInvitation(const Args& notice) {
  constexpr double kHolds = 30;  // seconds
  if (Time::Real() - notice.Get<float>(0) >= kHolds) return;
  auto invitation = notice.Get<std::shared_ptr<Qm::CS_PacketInviteRes>>(1);
  Qm::UIManager::OpenWindow("RoomAcceptInviteWindow", {invitation->channelno, invitation->roominfo});
}

}  // namespace

std::vector<NoticeClassName> NoticeMsgMgr::NoticeMsgDic() const {
  std::vector<NoticeClassName> kinds;
  for (auto& [kind, notice] : noticeMsgDic) kinds.push_back(kind);
  return kinds;
}

void NoticeMsgMgr::add(NoticeClassName kind, Value notice) {
  SCRIPTED(NoticeMsgMgr, add, kind, notice);
  noticeMsgDic[kind] = {RoleManager::Instance().UID(), notice};
}

void NoticeMsgMgr::ExcuteMsg(NoticeClassName key) {
  SCRIPTED(NoticeMsgMgr, ExcuteMsg, key);
  if (!noticeMsgDic.contains(key)) return;
  const auto [owner, content] = noticeMsgDic[key];
  RemoveMsgByKey(key);
  if (owner != RoleManager::Instance().UID()) return;  // somebody else has signed in meanwhile
  const Args notice{content};
  auto& couples = LoversTreeMgr::Ins();
  using enum NoticeClassName;
  switch (key) {
    case CS_PacketInviteRes:
      return ShowInvitation(notice.Get<Args>(0));
    case CS_PacketCoupleConfessionRes:
      return couples.BringRose(notice.Get<std::shared_ptr<Qm::CS_PacketCoupleConfessionRes>>(0));
    case CS_PacketCoupleReplynRes:
      return couples.ShowReply(notice.Get<std::shared_ptr<Qm::CS_PacketCoupleReplynRes>>(0));
    case CS_PacketCoupleMarriageRes:
      return couples.ShowProposal(notice.Get<std::shared_ptr<Qm::CS_PacketCoupleMarriageRes>>(0));
    case CS_PacketCoupleCreateRoomRes:
      return couples.InviteToWedding();
    case CS_PacketCoupleSeprateRes:
      return couples.AskWhetherToPart();
    case CS_PacketGuildInviteRes:
      return GuildManager::Instance().AskAboutInvitation(
          notice.Get<std::shared_ptr<Qm::CS_PacketGuildInviteRes>>(0));
  }
}

void NoticeMsgMgr::RemoveMsgByKey(NoticeClassName key) {
  SCRIPTED(NoticeMsgMgr, RemoveMsgByKey, key);
  if (!noticeMsgDic.erase(key)) LogError("This notice Msg has already been removed");
}
