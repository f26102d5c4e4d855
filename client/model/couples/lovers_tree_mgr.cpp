/*
 * Holds what the server last sent about the player's couple, love letters, partner's state,
 * ranking and wedding rooms, and sends the requests that renew it. The constructor connects
 * messages to handlers such as those in courtship.cpp, which store the answers in these fields and
 * inform the windows through Tell(). Ages and remaining times are brought up to date when they are
 * read, not by a timer. AppReset clears the data between sessions, while ToSingleDog clears only
 * what belongs to the couple.
 */
#include "client/model/couples/lovers_tree_mgr.hpp"

#include "client/core/helper.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/couples/love_letter.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/model/session/notice_msg_mgr.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/protocol/messages/blessings.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/quests.hpp"
#include "client/protocol/messages/rewards.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/base/nested_names.hpp"
#include "engine/base/time.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"

CLASS(LoversTreeMgr, LuaObjectBase);
FIELDS(LoversTreeMgr, couplewinList, windowisOpen, coupleInfo, coupleRanking, weddingRoomInfoList,
       redPacketGains, currentConfess, weddingRoomFreshTime, weddingMarchTime, campos, camrotation);
MAY_BE_NONE(LoversTreeMgr, coupleInfo);
MAY_BE_NONE(LoversTreeMgr, currentConfess);
METHODS(LoversTreeMgr, hasWeddingRoom, EnterWindow, LeaveWindow);
RECORD(LoversTreeMgr::RedPacketGain);
FIELDS(LoversTreeMgr::RedPacketGain, _name, _mcash);
DISTINCT(UITag);
ALSO_KNOWN_AS(UITag, "LoversTreeMgr.UITag");

using namespace Qm;

namespace {

constexpr int kFirstLetter = 2486, kRing = 907;
constexpr double kRankingStays = 60;

std::shared_ptr<RoleData> Self() { return RoleManager::Instance().SelfData(); }

// Returns whole seconds since `since` and advances it by them, so frequent calls lose no time.
int TakeSecondsSince(double& since) {
  // Drops the fraction but keeps it in `since`: from 100.0 to 102.7 it returns 2 and moves `since`
  // to 102.0, so the remaining 0.7 counts next time.
  const int seconds = static_cast<int>(Time::Real() - since);
  since += seconds;
  return seconds;
}

}  // namespace

// `couplewinList` names the windows that ToSingleDog closes, so a window that makes sense only for
// a couple or a suitor belongs there.
LoversTreeMgr::LoversTreeMgr()
    : couplewinList{"SeparateWindow",         "MyRecvLoveLetter",       "LoversTreeRank",
                    "SeparateLetter",         "CreateWeddinRoomWindow", "RecvConfessionWindow",
                    "CoupleChangeRingWindow", "ProposedTipWindow",      "LoversTreeCloseLimitWindow",
                    "WeddingRoomList",        "CoupleModiyNameWindow",  "ConfessOKJumpWindow"},
      letter(AwaitedAnswer::Deliver<CS_PacketCoupleConfessionRes>),
      blessing(AwaitedAnswer::Deliver<CS_PacketBlessRes>) {
  Listen(MH_RESET, MA_RESET, {this, &LoversTreeMgr::AppReset});
  Listen(MH_Effect, MA_EffectTopRose, {this, &LoversTreeMgr::onTopRoseClicked});
  Listen<CS_PacketCoupleInfoRes>({this, &LoversTreeMgr::OnCoupleInfoRes});
  // Comes after OnCoupleInfoRes because it judges by `coupleInfo`, which should be the new record
  // by then.
  Listen<CS_PacketCoupleInfoRes>({this, &LoversTreeMgr::SayYesAgain});
  Listen<CS_PacketCoupleConfessListRes>({this, &LoversTreeMgr::OnConfessListRes});
  Listen<CS_PacketCoupleConfessionRes>({this, &LoversTreeMgr::onConfessionRes});
  Listen<CS_PacketCoupleConfessionRes>([this](const Bytes& stream) {
    // The notice code marks a letter from somebody else. It must not end the wait for the answer
    // to the player's own letter.
    const auto result = Message::Read<CS_PacketCoupleConfessionRes>(stream)->res;
    if (result != ret_error_code::ERROR_COUPLE_CONFESSION_NOTICE) letter.End();
  });
  Listen<CS_PacketCoupleReplynRes>({this, &LoversTreeMgr::onReplyRes});
  Listen<CS_PacketCoupleBreakRes>({this, &LoversTreeMgr::onBreakRes});
  Listen<CS_PacketCoupleSeprateRes>({this, &LoversTreeMgr::onSeprateRes});
  Listen<CS_PacketCoupleSeprateReplyRes>({this, &LoversTreeMgr::onSeprateReplyRes});
  Listen<CS_PacketGetUserStatusRes>({this, &LoversTreeMgr::onUserStatusRes});
  Listen<CS_PacketRankInfoRes>({this, &LoversTreeMgr::onRankingRes});
  Listen<CS_PacketCoupleMarriageRes>({this, &LoversTreeMgr::onCoupleMarriageRes});
  Listen<CS_PacketCoupleBuyRingRes>({this, &LoversTreeMgr::OnBuyRingRes});
  Listen<CS_PacketCoupleCreateRoomRes>({this, &LoversTreeMgr::OnCoupleCreateRoomRes});
  Listen<CS_PacketUserinfoSelfRes>({this, &LoversTreeMgr::GetSelfUserInfoRes});
  Listen<CS_PacketCoupleModifyRes>({this, &LoversTreeMgr::onCoupleModifyRes});
  Listen<CS_PacketCoupleMarriageReplyRes>({this, &LoversTreeMgr::onCoupleMarriageReplyRes});
  Listen<CS_PacketWeddingRoomlistRes>({this, &LoversTreeMgr::onWeddingListRes});
  Listen<CS_PacketWeddingRoomUpdateRes>({this, &LoversTreeMgr::onWeddingUpdateBroadcast});
  Listen<CS_PacketRoomWeddingStaffRewardRes>({this, &LoversTreeMgr::onWeddingStaffRewardRes});
  // Any answer ends the wait, a refusal included; onCoupleBlessRes then looks at the result.
  Listen<CS_PacketBlessRes>([this](const Bytes&) { blessing.End(); });
  Listen<CS_PacketBlessRes>({this, &LoversTreeMgr::onCoupleBlessRes});
  Listen<CS_PacketBlesscostRes>({this, &LoversTreeMgr::onBlessCostRes});
  auto askAgain = [this](const Bytes&) { SendCoupleInfoReq(); };  // the record includes the babies
  Listen<CS_PacketBabyAdoptRes>(askAgain);
  Listen<CS_PacketBabyCallbackRes>(askAgain);
  Listen<CS_PacketBabyEvolRes>(askAgain);
  Listen<CS_PacketBabyAvatarRes>(askAgain);
  auto listAnew = [this](const Bytes&) { SendCoupleConfessListReq(); };  // the server omits blocked players
  Listen<CS_PacketBlackListAddRes>(listAnew);
  Listen<CS_PacketBlackListDelRes>(listAnew);
}

void LoversTreeMgr::AppReset(Args pars) {
  SCRIPTED(LoversTreeMgr, AppReset, pars);
  // With `hasLoaded` false, letterContent() reads the file again, which may be another player's
  // after the next login.
  windowisOpen = hasLoaded = false;
  yes = Yes::NotSaid;
  announcedPartner = 0;
  savedLetter.clear();
  coupleInfo = nullptr;
  currentConfess = nullptr;
  letters.clear();
  state = nullptr;
  coupleRanking.clear();
  redPacketGains.clear();
  // A negative time means that no ranking has arrived, so the next request is sent without force.
  rankingSince = -1;
  // Lets GetSelfUserInfoRes request the couple's record after the next login, even if the id is
  // the same as before.
  requestedCouple = 0;
  pair = {};
  weddingRoomInfoList.clear();
  AliCollection::createRoleTag = false;
}

// Queries

int LoversTreeMgr::couplesn() {
  SCRIPTED(LoversTreeMgr, couplesn);
  if (!coupleInfo || !Self()) return 0;
  return coupleInfo->malesn == Self()->ID ? coupleInfo->femalesn : coupleInfo->malesn;
}

std::string LoversTreeMgr::couplename() {
  SCRIPTED(LoversTreeMgr, couplename);
  if (!coupleInfo || !Self()) return "";
  return coupleInfo->malesn == Self()->ID ? coupleInfo->femalenick : coupleInfo->malenick;
}

LoversTreeMgr::Letters LoversTreeMgr::coufessInfo() {
  SCRIPTED(LoversTreeMgr, coufessInfo);
  // The letters are changed in place, so each call adds only the seconds since the call before,
  // not since their arrival.
  const int older = TakeSecondsSince(lettersSince);
  // Adds in 64 bits and then limits the sum, as an int could overflow: 2147483640 plus 10 becomes
  // 2147483647.
  for (auto& letter : letters) letter->sec = ClampToInt(std::int64_t{letter->sec} + older);
  return letters;
}

Held<UserStatusInfo> LoversTreeMgr::coupleState() {
  SCRIPTED(LoversTreeMgr, coupleState);
  using enum USER_STATUS;
  using enum ROOMKIND;
  // Only a partner in a wedding room has a remaining time that runs down. With 30 seconds left, a
  // call 12 seconds later stores 18, and one long after the end stores 0.
  if (state && (state->status == USER_STATUS_GAME || state->status == USER_STATUS_INROOM) &&
      (state->roomkind == ROOMKIND_WEDDING || state->roomkind == ROOMKIND_VIP_WEDDING))
    state->remainsec = std::max(state->remainsec - TakeSecondsSince(stateSince), 0);
  return state;
}

std::vector<std::shared_ptr<Item>> LoversTreeMgr::ringShopList() {
  SCRIPTED(LoversTreeMgr, ringShopList);
  return ItemDataManager::Instance().GetItems(0, kRing);
}

std::string LoversTreeMgr::refusedMailTitle() {
  SCRIPTED(LoversTreeMgr, refusedMailTitle);
  return "";
}
std::string LoversTreeMgr::refusedMailContent() {
  SCRIPTED(LoversTreeMgr, refusedMailContent);
  return "";
}
std::string LoversTreeMgr::GetRandCoupleName() {
  SCRIPTED(LoversTreeMgr, GetRandCoupleName);
  return "";
}

// Decides in onReplyRes whether an acceptance can be shown now or has to wait for the end of the
// round.
bool LoversTreeMgr::UserIsFree() {
  SCRIPTED(LoversTreeMgr, UserIsFree);
  return !Room::IsGaming();
}

// The love letter

std::string LoversTreeMgr::letterContent() {
  SCRIPTED(LoversTreeMgr, letterContent);
  if (!hasLoaded) Loadcfg();
  // The standard letter is only a fallback and is not saved, so an empty or missing file keeps
  // giving it.
  return savedLetter.empty() ? Helper::GetLanguage(kFirstLetter) : savedLetter;
}

void LoversTreeMgr::SetLetterContent(std::string text) {
  SCRIPTED(LoversTreeMgr, SetLetterContent, text);
  // Marks the letter as loaded, so that letterContent() does not replace the new text with the one
  // on disk.
  hasLoaded = true;
  savedLetter = text;
  Savecfg();
}

std::string LoversTreeMgr::cfgName() {
  SCRIPTED_STATIC(LoversTreeMgr, cfgName);
  // The player's number in the name keeps the letters of several players on one device apart.
  return Format("{0}LoversTree.bytes", RoleManager::Instance().UID());
}

std::string LoversTreeMgr::GetFilePath() {
  SCRIPTED_STATIC(LoversTreeMgr, GetFilePath);
  return RoleData::StandFilePath(Format("{0}/cfg/{1}", Device::persistentPath, cfgName()));
}

void LoversTreeMgr::Loadcfg() {
  SCRIPTED(LoversTreeMgr, Loadcfg);
  // Set before reading, so a missing or damaged file is tried once and not again at each call of
  // letterContent().
  hasLoaded = true;
  try {
    if (auto bytes = Files::Read(GetFilePath()))
      savedLetter = Message::Read<ClientCoupleConfig>(*bytes)->lettercontent;
  } catch (const std::exception& error) {
    LogError(error.what());
  }
}

void LoversTreeMgr::Savecfg() {
  SCRIPTED(LoversTreeMgr, Savecfg);
  ClientCoupleConfig config;
  config.lettercontent = savedLetter;
  try {
    Files::Write(GetFilePath(), config.Encode());
  } catch (const std::exception& error) {
    // A failed write is only logged. `savedLetter` still has the text, so it lasts until AppReset
    // but not beyond.
    LogError(error.what());
  }
}

// Requests

void LoversTreeMgr::Init() {
  SCRIPTED(LoversTreeMgr, Init);
  Loadcfg();
  SendCoupleInfoReq();
  SendCoupleConfessListReq();
}

void LoversTreeMgr::GameEnterForward() {
  SCRIPTED(LoversTreeMgr, GameEnterForward);
  // An acceptance that the server has not answered by now may be lost. The mark is set before
  // Init() requests the couple's record, whose arrival makes SayYesAgain check it.
  if (yes == Yes::Said) yes = Yes::MayBeLost;
  Init();
}

void LoversTreeMgr::SendCoupleInfoReq() {
  SCRIPTED(LoversTreeMgr, SendCoupleInfoReq);
  // Does nothing for a single player, so callers need not check for a couple themselves.
  if (Self() && Self()->CoupleID)
    Client::Send<CS_PacketCoupleInfoReq>(
        [](auto& request) { request.coupleid = static_cast<int>(Self()->CoupleID); });
}

void LoversTreeMgr::SendCoupleConfessListReq() {
  SCRIPTED(LoversTreeMgr, SendCoupleConfessListReq);
  Client::Send<CS_PacketCoupleConfessListReq>();
}

// Sends nothing yet; it opens a window that asks for confirmation.
void LoversTreeMgr::SendConfession(int usersn) {
  SCRIPTED(LoversTreeMgr, SendConfession, usersn);
  UIManager::OpenWindow("ConfessReCheckWindow", {usersn});
}

void LoversTreeMgr::SendConfessionReq(int usersn, int type, std::string content) {
  SCRIPTED(LoversTreeMgr, SendConfessionReq, usersn, type, content);
  // Words given here become the saved letter, which letterContent() then returns below. With empty
  // words, the letter saved earlier or the standard one is sent.
  if (!content.empty()) SetLetterContent(content);
  Client::Send<CS_PacketCoupleConfessionReq>([&](auto& request) {
    request.targetsn = usersn;
    request.content = letterContent();
    request.type = type;
  });
}

void LoversTreeMgr::CheckCoupleState() {
  SCRIPTED(LoversTreeMgr, CheckCoupleState);
  // Requests exactly one player, which onUserStatusRes relies on to recognise the answer.
  if (coupleInfo)
    Client::Send<CS_PacketGetUserStatusReq>([&](auto& request) { request.usersn = {couplesn()}; });
}

void LoversTreeMgr::SendCoupleRankListReq(bool force) {
  SCRIPTED(LoversTreeMgr, SendCoupleRankListReq, force);
  // A ranking that arrived 59 seconds ago is kept, one of 60 seconds is requested anew. `force` is
  // for changes that make even a recent one wrong.
  if (force || rankingSince < 0 || Time::Real() - rankingSince >= kRankingStays)
    Client::Send<CS_PacketRankInfoReq>([](auto& request) { request.type = RANK_TYPE::RANK_TYPE_COUPLE; });
}

void LoversTreeMgr::AnswerProposal(bool accept) {
  SCRIPTED(LoversTreeMgr, AnswerProposal, accept);
  // Only an acceptance is remembered for repeating. A rejection also clears an earlier one, so
  // SayYesAgain cannot contradict it.
  yes = accept ? Yes::Said : Yes::NotSaid;
  NoticeMsgMgr::Ins().Answered(NoticeClassName::CS_PacketCoupleMarriageRes);
  Client::Send<CS_PacketCoupleMarriageReplyReq>([&](auto& request) { request.accept = accept; });
}

void LoversTreeMgr::SendWeddingRoomListReq() {
  SCRIPTED(LoversTreeMgr, SendWeddingRoomListReq);
  Client::Send<CS_PacketWeddingRoomlistReq>();
}

// First step of a blessing: it requests the price and notes the couple and the open window.
// onBlessCostRes then opens the window for sending, using both notes, so a second call before the
// answer replaces them.
void LoversTreeMgr::SendCoupleBless(int coupleid) {
  SCRIPTED(LoversTreeMgr, SendCoupleBless, coupleid);
  coupleToBless = coupleid;
  blessingWindow = UIManager::Instance().CurOpenWindow();
  Client::Send<CS_PacketBlesscostReq>();
}

void LoversTreeMgr::RecvRedPacket(std::string sourcename, int mcash) {
  SCRIPTED(LoversTreeMgr, RecvRedPacket, sourcename, mcash);
  // Gains add up until AppReset clears them.
  redPacketGains.push_back(std::make_shared<RedPacketGain>(RedPacketGain{sourcename, mcash}));
  Tell(UITag::RedPacket);
}

// The one event serves all parts of the feature; the tag tells listeners which part has changed.
void LoversTreeMgr::Tell(UITag tag) {
  ClientMsgDispatcher::Instance().Dispatch(MH_LoversTree, MA_CoupleChange, {tag});
}

void LoversTreeMgr::ToSingleDog() {
  SCRIPTED(LoversTreeMgr, ToSingleDog);
  // Cleared first, as handlers and open boxes test `coupleInfo` to see whether the couple still
  // exists.
  coupleInfo = nullptr;
  state = nullptr;
  yes = Yes::NotSaid;
  announcedPartner = 0;
  // Set here without waiting for the server's record, so SendCoupleInfoReq stops asking for the
  // old couple at once.
  if (Self()) Self()->CoupleID = 0;
  GameNetHandler::Instance().GetSelfUserInfoReq();
  SendCoupleRankListReq(true);  // the ranking still shows the couple
  using enum NoticeClassName;
  for (auto ofPartner : {CS_PacketCoupleReplynRes, CS_PacketCoupleMarriageRes, CS_PacketCoupleCreateRoomRes,
                         CS_PacketCoupleSeprateRes})
    NoticeMsgMgr::Ins().Forget(ofPartner);
  for (auto& window : couplewinList)
    if (UIManager::GetWindow(window)) UIManager::CloseWindow(window, true);
  if (UIManager::GetWindow("LoversTreeWindow")) closeAvatar();
  // Comes last, so windows that redraw in response find the couple's data already cleared.
  Tell(UITag::ALL);
}
