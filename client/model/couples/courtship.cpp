// Handles the couple's answers and notifications. Those that open a window wait for the end of a round.
#include "client/core/helper.hpp"
#include "client/model/chat/chat_text.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/model/session/notice_msg_mgr.hpp"
#include "client/protocol/messages/blessings.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/quests.hpp"
#include "client/protocol/messages/rewards.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/base/time.hpp"

using namespace Qm;
using enum ret_error_code;

namespace {

// Numbers of language texts. Those shown through ColorNickAndText follow the nick, whereas
// kYouSaidYes and kProposes are format strings that take the nick as an argument.
constexpr int kYouSaidYes = 2417, kTheySaidYes = 2418, kSingleAgain = 2419, kTheyBroke = 2420, kAnswer = 2404,
              kAskedToPart = 2421, kWantsToPart = 2422, kStays = 2423, kOpenedWedding = 2425, kSaysYes = 2428,
              kSaysNotYet = 2429, kEngaged = 2426, kBlessed = 2434, kWords = 3065, kProposes = 3066;

void Say(int text) { TopUI::Instance().ShowTip(text, 0.5f); }

}  // namespace

// Gives the nick and the text a colour each. Nothing separates them, so the text must bring its
// own space: "Ann" and "left" become "[0b7066]Ann[-][2b1322]left[-]".
std::string LoversTreeMgr::ColorNickAndText(const std::string& nick, int text) {
  return Format("[0b7066]{0}[-][2b1322]{1}[-]", nick, Helper::GetLanguage(text));
}

void LoversTreeMgr::OnCoupleInfoRes(const Bytes& ms) { SCRIPTED(LoversTreeMgr, OnCoupleInfoRes, ms); }

// Repeats an acceptance that may have been lost, if the couple's record says that the partner still waits.
void LoversTreeMgr::SayYesAgain(const Bytes& ms) {
  SCRIPTED(LoversTreeMgr, SayYesAgain, ms);
  if (yes != Yes::MayBeLost) return;
  // Cleared before the comparison, so a doubt is settled by the first record that arrives.
  // AnswerProposal sets it to Said again if the acceptance is repeated.
  yes = Yes::NotSaid;
  // The middle test is needed because couplesn() is 0 while the player's record is missing, which
  // would equal an `appmarriagesn` of 0, the value for no open proposal.
  if (coupleInfo && coupleInfo->appmarriagesn && coupleInfo->appmarriagesn == couplesn())
    AnswerProposal(true);
}

void LoversTreeMgr::onConfessionRes(const Bytes& ms) { SCRIPTED(LoversTreeMgr, onConfessionRes, ms); }
void LoversTreeMgr::onCoupleMarriageRes(const Bytes& ms) { SCRIPTED(LoversTreeMgr, onCoupleMarriageRes, ms); }
void LoversTreeMgr::onCoupleModifyRes(const Bytes& ms) { SCRIPTED(LoversTreeMgr, onCoupleModifyRes, ms); }
void LoversTreeMgr::OnCoupleCreateRoomRes(const Bytes& ms) {
  SCRIPTED(LoversTreeMgr, OnCoupleCreateRoomRes, ms);
}
void LoversTreeMgr::onTopRoseClicked(Args pars) { SCRIPTED(LoversTreeMgr, onTopRoseClicked, pars); }
void LoversTreeMgr::cbEff2(Args pars) { SCRIPTED(LoversTreeMgr, cbEff2, pars); }
void LoversTreeMgr::cbEffOver(Args pars) { SCRIPTED(LoversTreeMgr, cbEffOver, pars); }
void LoversTreeMgr::DestroyRose(Node* rose) {
  SCRIPTED(LoversTreeMgr, DestroyRose, rose);
  constexpr float kUnfolds = 2.5f;
  // The node is checked again when the timer fires, as it may be gone before the 2.5 seconds are
  // over.
  TimerManager::Instance().AddTimer(kUnfolds, [rose = Ref(rose)](Args) {
    if (rose) Destroy(rose.get());
  });
}

void LoversTreeMgr::OnConfessListRes(const Bytes& ms) {
  SCRIPTED(LoversTreeMgr, OnConfessListRes, ms);
  letters = Message::Read<CS_PacketCoupleConfessListRes>(ms)->confessinfo;
  // The ages in `sec` hold for this moment; coufessInfo() adds the seconds that pass afterwards.
  lettersSince = Time::Real();
  Tell(UITag::Confess);
}

// The same message answers the player's own reply and brings the reply of somebody who got the
// player's letter. The result code tells them apart: zero is the player's own, the notice code the
// other's, and the rest are refusals by the server.
void LoversTreeMgr::onReplyRes(const Bytes& ms) {
  SCRIPTED(LoversTreeMgr, onReplyRes, ms);
  auto answer = Message::Read<CS_PacketCoupleReplynRes>(ms);
  const bool isOwn = answer->res == ret_error_code{};
  if (!isOwn && answer->res != ERROR_COUPLE_CONFESSION_REPLY_NOTICE) {
    Helper::CheckServerErrorCode(answer->res);
    return SendCoupleConfessListReq();  // the letter may be withdrawn
  }
  // An acceptance opens a window, so the other's goes through the notices, and so does the
  // player's own during a round. A rejection opens none and goes straight to ShowReply.
  if (answer->accept && (!isOwn || !UserIsFree()))
    return NoticeMsgMgr::Ins().add(NoticeClassName::CS_PacketCoupleReplynRes, answer);
  ShowReply(answer);
}

// Announces a new couple, whichever side accepted. `announcedPartner` makes a second reply from
// the same partner stop early: with partner 7 the first exchange yields another number and goes
// on, the second yields 7 and returns. ToSingleDog and AppReset set it back to 0, so the same two
// can be announced again after parting.
void LoversTreeMgr::ShowReply(std::shared_ptr<CS_PacketCoupleReplynRes> reply) {
  SCRIPTED(LoversTreeMgr, ShowReply, reply);
  const bool isOwn = reply->res == ret_error_code{};
  if (isOwn) SendCoupleConfessListReq();
  if (!reply->accept) return;
  // Letters may cross: both accept, and both get a reply.
  if (std::exchange(announcedPartner, reply->targetsn) == reply->targetsn) return;
  for (auto* letters : {"RecvConfessionWindow", "MyRecvLoveLetter"}) UIManager::CloseWindow(letters, true);
  // Until the new record arrives, couplesn() gives 0 and couplename() an empty string.
  coupleInfo = nullptr;
  requestedCouple = 0;  // requests the couple's record again, which may have arrived before this message
  SendCoupleRankListReq(true);
  // The answer leads to GetSelfUserInfoRes, which compares the couple's id with `requestedCouple`,
  // now 0, and therefore requests the record.
  GameNetHandler::Instance().GetSelfUserInfoReq();
  UIManager::OpenWindow("ConfessOKJumpWindow",
                        {isOwn ? Format(Helper::GetLanguage(kYouSaidYes), reply->targetnick)
                               : ColorNickAndText(reply->targetnick, kTheySaidYes)});
  NoticeMsgMgr::Ins().Answered(NoticeClassName::CS_PacketCoupleReplynRes);  // the reply needs no answer
}

void LoversTreeMgr::BringRose(std::shared_ptr<CS_PacketCoupleConfessionRes> letter) {
  SCRIPTED(LoversTreeMgr, BringRose, letter);
}

void LoversTreeMgr::ShowProposal(std::shared_ptr<CS_PacketCoupleMarriageRes> proposal) {
  SCRIPTED(LoversTreeMgr, ShowProposal, proposal);
  // Runs when the player presses the box's button. It holds the proposal itself, which therefore
  // lives as long as the box needs it.
  auto look = MethodCallback1([proposal] {
    if (!Ins().coupleInfo) return;  // the couple has split up meanwhile
    // Closes the player's own proposal, as the partner proposed first.
    for (auto* own : {"CoupleProposeWindow", "CoupleChangeRingWindow"}) UIManager::CloseWindow(own, true);
    // With a type set, the notice stays unanswered here, because AnswerProposal marks it as
    // answered once the player has decided in that window.
    if (proposal->type) {
      UIManager::OpenWindow("CoupleProposeSelectWindow", {proposal->itemcode});  // the player answers there
      return;
    }
    // No decision follows for this kind of proposal, so having seen it is the answer.
    NoticeMsgMgr::Ins().Answered(NoticeClassName::CS_PacketCoupleMarriageRes);
    Ins().FreeLookLoversReq();
  });
  // A proposal without words of its own gets a standard text; the partner's words pass through
  // ChatText::Line before the box shows them.
  const std::string words =
      proposal->content.empty() ? Helper::GetLanguage(kWords) : ChatText::Line(proposal->content);
  // The button says "Answer", as "OK" would read like a yes.
  Box::Tell(Format(Helper::GetLanguage(kProposes), couplename()), words, look, kAnswer);
  ClientMsgDispatcher::Instance().Dispatch(MH_LoversTree, MA_CoupleChange);
}

void LoversTreeMgr::InviteToWedding() {
  SCRIPTED(LoversTreeMgr, InviteToWedding);
  const auto& room = Room::CurrentRoom();
  if (!coupleInfo || (room && room->IDSlot(couplesn()) >= 0)) return;  // already in the same room
  // The partner's room makes the player's own window for creating one pointless.
  UIManager::CloseWindow("CreateWeddinRoomWindow", true);
  Box::Ask("wedding_open", ColorNickAndText(couplename(), kOpenedWedding), [](bool yes) {
    // Both yes and no settle the notice; only yes enters the room, which is found by the partner's
    // number.
    NoticeMsgMgr::Ins().Answered(NoticeClassName::CS_PacketCoupleCreateRoomRes);
    if (yes) Ins().EnterRoom(Ins().couplesn());
  });
}

void LoversTreeMgr::onBreakRes(const Bytes& ms) {
  SCRIPTED(LoversTreeMgr, onBreakRes, ms);
  const auto res = Message::Read<CS_PacketCoupleBreakRes>(ms)->res;
  // The notice means that the partner broke up. It has to be tested before CheckServerErrorCode,
  // which is meant for answers to the player's own request.
  if (res == ERROR_COUPLE_BREAK_NOTICE) {
    ToSingleDog();
    Say(kTheyBroke);
  } else if (Helper::CheckServerErrorCode(res)) {
    // Reached only if the player's own request succeeded; after a refusal the couple's data stays
    // as it is.
    ToSingleDog();
    Say(kSingleAgain);
    AliCollection::Instance().Pop("qlfenshou");
  }
}

// Only sends the player's choice. The couple's data is cleared later, when onSeprateReplyRes reads
// an acceptance from the server.
void LoversTreeMgr::AskWhetherToPart() {
  SCRIPTED(LoversTreeMgr, AskWhetherToPart);
  Box::Ask(couplename(), ColorNickAndText(couplename(), kWantsToPart),
           [](bool yes) {
             // If the connection loses the answer, the server asks again.
             NoticeMsgMgr::Ins().Forget(NoticeClassName::CS_PacketCoupleSeprateRes);
             Client::Send<CS_PacketCoupleSeprateReplyReq>([&](auto& request) { request.accept = yes; });
           },
           {"couple_break_up", "couple_stay"});
}

void LoversTreeMgr::onSeprateRes(const Bytes& ms) {
  SCRIPTED(LoversTreeMgr, onSeprateRes, ms);
  auto answer = Message::Read<CS_PacketCoupleSeprateRes>(ms);
  // Any code but the notice answers the player's own wish to part, and success merely confirms
  // that the partner was asked. The notice is the partner's wish, which is queued as a question
  // for the player.
  if (answer->res != ERROR_COUPLE_SEPRATE_NOTICE) {
    if (Helper::CheckServerErrorCode(answer->res)) Say(kAskedToPart);
  } else {
    NoticeMsgMgr::Ins().add(NoticeClassName::CS_PacketCoupleSeprateRes, answer);
  }
}

void LoversTreeMgr::onSeprateReplyRes(const Bytes& ms) {
  SCRIPTED(LoversTreeMgr, onSeprateReplyRes, ms);
  auto answer = Message::Read<CS_PacketCoupleSeprateReplyRes>(ms);
  const bool isNotice = answer->res == ERROR_COUPLE_SEPRATE_REPLY_NOTICE;
  // A refused reply of the player's changes nothing. A notice skips this check, as its code is not
  // an error but marks the partner's decision.
  if (!isNotice && !Helper::CheckServerErrorCode(answer->res)) return;
  // Acceptance parts the couple whoever gave it. A wish to stay is reported only if it was the
  // partner's, since the player knows their own choice.
  if (answer->accept) {
    ToSingleDog();
    Say(kSingleAgain);
  } else if (isNotice) {
    Say(kStays);
  }
}

// Ignores answers about other players, whose states other features request.
void LoversTreeMgr::onUserStatusRes(const Bytes& ms) {
  SCRIPTED(LoversTreeMgr, onUserStatusRes, ms);
  auto answer = Message::Read<CS_PacketGetUserStatusRes>(ms);
  // The size is tested before `info[0]` is read, and an answer that lists several players is never
  // the one that CheckCoupleState requested.
  if (answer->res != ret_error_code{} || answer->info.size() != 1 || !coupleInfo ||
      answer->info[0]->usersn != couplesn())
    return;
  state = answer->info[0];
  // Belongs to `state`: coupleState() subtracts the time since this moment from the remaining
  // seconds.
  stateSince = Time::Real();
  Tell(UITag::Room);
}

void LoversTreeMgr::onRankingRes(const Bytes& ms) {
  SCRIPTED(LoversTreeMgr, onRankingRes, ms);
  auto answer = Message::Read<CS_PacketRankInfoRes>(ms);
  if (answer->type != RANK_TYPE::RANK_TYPE_COUPLE) return;
  coupleRanking = answer->rankinfo;
  // Starts the period in which SendCoupleRankListReq sends no new request. Rankings of other types
  // have returned above and must not restart it.
  rankingSince = Time::Real();
}

void LoversTreeMgr::OnBuyRingRes(const Bytes& ms) {
  SCRIPTED(LoversTreeMgr, OnBuyRingRes, ms);
  auto answer = Message::Read<CS_PacketCoupleBuyRingRes>(ms);
  if (answer->res != ret_error_code{} || !coupleInfo) return;
  // Added at once, so the ring is known before the requested record arrives.
  coupleInfo->ringid.push_back(answer->itemcode);
  SendCoupleInfoReq();  // buying a ring adds blessings
}

// Runs after the session's own handler, which stores the record.
void LoversTreeMgr::GetSelfUserInfoRes(const Bytes& ms) {
  SCRIPTED(LoversTreeMgr, GetSelfUserInfoRes, ms);
  auto self = RoleManager::Instance().SelfData();
  if (!self) return;
  if (!self->CoupleID && coupleInfo) {  // the partner split up while the player was offline
    ToSingleDog();
    // `requestedCouple` still holds the old id here. ToSingleDog requests the player's record
    // again, and as `coupleInfo` is null by then, that answer gets past this branch and sets the
    // id to 0.
    return Say(kSingleAgain);
  }
  // Requests the couple's record only when the id changes: 0 to 5 sends a request, 5 to 5 does
  // not. A change to 0 sends nothing either, because SendCoupleInfoReq needs an id.
  if (std::exchange(requestedCouple, self->CoupleID) != self->CoupleID) SendCoupleInfoReq();
}

// Returns null if the server refused the reply.
Held<CS_PacketCoupleMarriageReplyRes> LoversTreeMgr::ReadProposalReply(const Bytes& ms, int saysYes,
                                                                       int notYet) {
  auto answer = Message::Read<CS_PacketCoupleMarriageReplyRes>(ms);
  const bool isNotice = answer->res == ERROR_COUPLE_MARRIAGEREPLY_ACCEPT;
  // The server has dealt with the player's own answer, even if it refused it, so SayYesAgain has
  // nothing to repeat. A notice is about the partner's answer and leaves `yes` alone.
  if (!isNotice) yes = Yes::NotSaid;
  if (!isNotice && !Helper::CheckServerErrorCode(answer->res)) return nullptr;
  if (coupleInfo) {
    // The proposal is settled either way. Acceptance moves the couple on to the wedding, while a
    // rejection drops the ring that was proposed.
    coupleInfo->appmarriagesn = 0;
    if (answer->accept)
      coupleInfo->couplestatus = COUPLE_STATUS::COUPLE_STATUS_WEDDING;
    else
      coupleInfo->ringcode = 0;
  }
  // Only the partner's decision is worded here; for the player's own, the caller chooses what to
  // say.
  if (isNotice) Say(answer->accept ? saysYes : notYet);
  return answer;
}

void LoversTreeMgr::onCoupleMarriageReplyRes(const Bytes& ms) {
  SCRIPTED(LoversTreeMgr, onCoupleMarriageReplyRes, ms);
  auto answer = ReadProposalReply(ms, kSaysYes, kSaysNotYet);
  if (!answer) return;
  if (answer->accept) {
    if (answer->res != ERROR_COUPLE_MARRIAGEREPLY_ACCEPT) Say(kEngaged);  // the player has accepted
    // After an acceptance by either side, the player's own record is fetched anew.
    GameNetHandler::Instance().GetSelfUserInfoReq();
  }
  ClientMsgDispatcher::Instance().Dispatch(MH_LoversTree, MA_CoupleChange);
}

// Reads the reply like onCoupleMarriageReplyRes, but with other texts, without fetching the
// player's record, and with the event sent only while the tree's window exists.
void LoversTreeMgr::OnMerriageRes(const Bytes& ms) {
  SCRIPTED(LoversTreeMgr, OnMerriageRes, ms);
  constexpr int kNotYet = 2427;
  if (ReadProposalReply(ms, kEngaged, kNotYet) && UIManager::GetWindow("LoversTreeWindow"))
    ClientMsgDispatcher::Instance().Dispatch(MH_LoversTree, MA_CoupleChange);
}

void LoversTreeMgr::onWeddingListRes(const Bytes& ms) {
  SCRIPTED(LoversTreeMgr, onWeddingListRes, ms);
  weddingRoomInfoList = Message::Read<CS_PacketWeddingRoomlistRes>(ms)->roominfo;
  Tell(UITag::WeddingRoom);
}

void LoversTreeMgr::onWeddingUpdateBroadcast(const Bytes& ms) {
  SCRIPTED(LoversTreeMgr, onWeddingUpdateBroadcast, ms);
  // The broadcast itself is not read. It only prompts a new request, and only while a window that
  // concerns the rooms is open.
  const bool isTreeOpen = windowisOpen && UIManager::GetWindow("LoversTreeWindow");
  if (isTreeOpen || UIManager::GetWindow("WeddingRoomList")) SendWeddingRoomListReq();
}

void LoversTreeMgr::onCoupleBlessRes(const Bytes& ms) {
  SCRIPTED(LoversTreeMgr, onCoupleBlessRes, ms);
  if (Helper::CheckServerErrorCode(Message::Read<CS_PacketBlessRes>(ms)->res)) Say(kBlessed);
}

void LoversTreeMgr::onBlessCostRes(const Bytes& ms) {
  SCRIPTED(LoversTreeMgr, onBlessCostRes, ms);
  // SendCoupleBless noted the window that was open when the price was requested. If another is
  // open now, the answer comes too late to show.
  if (UIManager::Instance().CurOpenWindow() != blessingWindow) return;  // the player has moved on
  // The couple's id is the one kept by SendCoupleBless; only the price comes from this message.
  UIManager::OpenWindow("SendCoupleBlessWindow",
                        {coupleToBless, Message::Read<CS_PacketBlesscostRes>(ms)->blesscost});
}
