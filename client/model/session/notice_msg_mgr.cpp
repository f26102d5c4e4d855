/*
 * Holds messages for the player, many of them questions, until the game has room for them, with at
 * most one waiting per kind. `add` stores a message, ExcuteMsg shows it, and Answered or Accepted
 * takes it out once the player has decided. ExcuteMsg doesn't check whether the moment is good:
 * that is what MayAsk tells its callers. After a reconnection, `add` also compares new messages
 * with the last answered ones, so that a repeat doesn't ask the same question twice.
 */
#include "client/model/session/notice_msg_mgr.hpp"

#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/guide/guide_manager.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/base/time.hpp"

CLASS(NoticeMsgMgr, LuaObjectBase);
METHODS(NoticeMsgMgr, NoticeMsgDic, IsAsked);

namespace {

void ShowInvitation(const Args& notice) {
  constexpr double kHolds = 30;  // seconds that an invitation lasts
  auto invitation = notice.Get<std::shared_ptr<Qm::CS_PacketInviteRes>>(1);
  // An invitation that arrived at 100 can be shown until just before 130. If it is too old, no
  // window opens, and ExcuteMsg then removes the notice unless another question is open.
  if (Time::Real() - notice.Get<float>(0) >= kHolds) return;
  Qm::UIManager::OpenWindow("RoomAcceptInviteWindow", {invitation->channelno, invitation->roominfo});
}

// The sender; 0 for the partner, whom blocking does not affect.
int SenderOf(NoticeClassName kind, const Args& notice) {
  using enum NoticeClassName;
  // ExcuteMsg wraps each notice in Args, so the message sits at 0. A room invitation is itself
  // Args of arrival time and message, hence the second step to index 1.
  switch (kind) {
    case CS_PacketInviteRes:
      return notice.Get<Args>(0).Get<std::shared_ptr<Qm::CS_PacketInviteRes>>(1)->roominfo->mastersn;
    case CS_PacketCoupleConfessionRes:
      return notice.Get<std::shared_ptr<Qm::CS_PacketCoupleConfessionRes>>(0)->sourcesn;
    case CS_PacketGuildInviteRes:
      return notice.Get<std::shared_ptr<Qm::CS_PacketGuildInviteRes>>(0)->sourcesn;
    case CS_PacketInviteHidemeRes:
      return notice.Get<std::shared_ptr<Qm::CS_PacketInviteHidemeRes>>(0)->driversn;
    default:
      return 0;
  }
}

// Detects repeats, as from a double tap.
bool IsSameNotice(const Value& one, const Value& other) {
  // Compares the encoded messages. The arrival time of a room invitation is left out, as it would
  // make a repeat look new.
  auto text = [](const Value& notice) {
    const Value last = notice.Is<Args>() ? notice.To<Args>()[1] : notice;
    return last.To<std::shared_ptr<Message>>()->Encode();
  };
  return text(one) == text(other);
}

}  // namespace

NoticeMsgMgr::NoticeMsgMgr() {
  // After reconnecting, the server repeats possibly lost messages.
  Listen(MH_Reconnect, MA_Refresh, [this](Args news) {
    constexpr double kRepeats = 5;  // seconds
    if (news.Get<bool>(1, false)) repeatedUntil = Time::Real() + kRepeats;
  });
  // At the next sign-in the server repeats what is still open.
  Listen(MH_RESET, MA_RESET, [this](Args) {
    noticeMsgDic.clear();
    answered.clear();
  });
}

std::vector<NoticeClassName> NoticeMsgMgr::NoticeMsgDic() const {
  std::vector<NoticeClassName> kinds;
  for (auto& [kind, notice] : noticeMsgDic) kinds.push_back(kind);
  return kinds;
}

void NoticeMsgMgr::add(NoticeClassName kind, Value notice) {
  SCRIPTED(NoticeMsgMgr, add, kind, notice);
  const auto last = answered.find(kind);
  const bool mayBeRepeated = Time::Real() < repeatedUntil && last != answered.end();
  if (mayBeRepeated && IsSameNotice(last->second.content, notice)) return;
  const auto known = noticeMsgDic.find(kind);
  // The same notice keeps `isShown`, so that its open window can still settle it. A different one
  // starts as not shown, and Answered for the old window then leaves it waiting.
  const bool isOnScreen =
      known != noticeMsgDic.end() && known->second.isShown && IsSameNotice(known->second.content, notice);
  noticeMsgDic[kind] = {notice, isOnScreen};
}

void NoticeMsgMgr::ExcuteMsg(NoticeClassName key) {
  SCRIPTED(NoticeMsgMgr, ExcuteMsg, key);
  const auto found = noticeMsgDic.find(key);
  if (found == noticeMsgDic.end()) return;
  // Set before Show, because Answered ignores notices that were not shown.
  found->second.isShown = true;
  // Works on a copy, so that the notice survives if its entry is removed during Show. For the same
  // reason `found` isn't used afterwards.
  RunGuarded("a notice", [&, notice = Args{found->second.content}] { Show(key, notice); });
  if (!IsAsked()) Answered(key);  // not a question, or obsolete
}

void NoticeMsgMgr::Show(NoticeClassName key, const Args& notice) {
  if (SocialSystemMgr::Ins().IsBlack(SenderOf(key, notice))) return;  // blocked since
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
    case CS_PacketInviteHidemeRes:
      return OfferRide(notice.Get<std::shared_ptr<Qm::CS_PacketInviteHidemeRes>>(0));
  }
}

void NoticeMsgMgr::OfferRide(std::shared_ptr<Qm::CS_PacketInviteHidemeRes> offer) {
  SCRIPTED(NoticeMsgMgr, OfferRide, offer);
}

void NoticeMsgMgr::Answered(NoticeClassName key) {
  SCRIPTED(NoticeMsgMgr, Answered, key);
  const auto found = noticeMsgDic.find(key);
  if (found == noticeMsgDic.end() || !found->second.isShown) return;
  // The server may repeat these after a "no". Repeats of the others are intended.
  using enum NoticeClassName;
  // Has to copy the entry before the erase below, which invalidates `found`.
  if (key == CS_PacketInviteRes || key == CS_PacketGuildInviteRes || key == CS_PacketCoupleCreateRoomRes)
    answered[key] = found->second;
  noticeMsgDic.erase(found);
}

void NoticeMsgMgr::Accepted(NoticeClassName key) {
  SCRIPTED(NoticeMsgMgr, Accepted, key);
  // Answered may have just remembered the notice; erasing it afterwards lets an identical message
  // through even right after a reconnection.
  Answered(key);
  answered.erase(key);
}

void NoticeMsgMgr::Forget(NoticeClassName key) {
  SCRIPTED(NoticeMsgMgr, Forget, key);
  // Unlike Answered, this also removes a notice that wasn't shown yet.
  noticeMsgDic.erase(key);
  answered.erase(key);
}

void NoticeMsgMgr::RemoveMsgByKey(NoticeClassName key) {
  SCRIPTED(NoticeMsgMgr, RemoveMsgByKey, key);
  if (!noticeMsgDic.erase(key)) LogError("This notice Msg has already been removed");
}

bool NoticeMsgMgr::MayAsk() {
  SCRIPTED(NoticeMsgMgr, MayAsk);
  return LoversTreeMgr::Ins().UserIsFree() && !GuideManager::Instance().IsForceGuiding() && !IsAsked();
}

bool NoticeMsgMgr::IsAsked() {
  // A window that asks such a question must be listed here. ExcuteMsg takes a notice as settled if
  // no question is open after Show, and MayAsk would let another one open on top.
  constexpr std::array kQuestions{
      "MessageBoxWindow",       "MessageBoxWindow2",    "MessageBoxCountDownWindow",
      "RecvConfessionWindow",   "ConfessReCheckWindow", "CoupleProposeSelectWindow",
      "RoomAcceptInviteWindow", "ProposedTipWindow",    "LadderOKMask",
      "ConfessOKJumpWindow"};
  // A rose counts as a question even while none of the windows above is open.
  const bool isRoseThere = LoversTreeMgr::Ins().currentConfess != nullptr;
  return isRoseThere || std::ranges::any_of(kQuestions, [](const char* question) {
           const auto window = Qm::UIManager::GetWindow(question);
           return window && window->IsOpen();
         });
}
