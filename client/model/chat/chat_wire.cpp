// The chat manager's network messages.
#include <set>

#include "client/core/emoji.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/chat/chat_text.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/session/awaited_answer.hpp"
#include "client/net/request_number.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/chat_skins.hpp"
#include "client/protocol/messages/couple_house.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/ui/drafts.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/base/calendar.hpp"

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr int kTownNeedsLevel = 4197, kSilencedUntil = 9005, kDateAndTime = 9006, kWelcome = 9008;

void ShowTalkBan(int seconds) {
  // The server tells how long the ban still lasts, not when it ends. The product needs 64 bits: 30
  // days are 2,592,000,000 milliseconds, more than an int holds.
  const Date end = Date::Local(Time::Utc() + std::int64_t{seconds} * 1000);
  TopUI::Instance().ShowTip(
      Format(Helper::GetLanguage(kSilencedUntil), end.Text(Helper::GetLanguage(kDateAndTime))));
}

}  // namespace

void ChatManager::ListenToServer() {
  Listen<CS_PacketChatXiaolabaRes>({this, &ChatManager::onXiaoLaBaRes});
  Listen<CS_PacketChatDalabaRes>({this, &ChatManager::onDaLaBaRes});
  Listen<CS_PacketChatPrivateRes>({this, &ChatManager::onChatPrivateRes});
  Listen<CS_PacketChatRoomRes>({this, &ChatManager::onChatRoomRes});
  Listen<CS_PacketChatGuildRes>({this, &ChatManager::onChatGuildRes});
  Listen<CS_PacketChatLobbyRes>({this, &ChatManager::onLoggyRes});
  Listen<CS_PacketSetPenRes>({this, &ChatManager::onSetPenRes});
  Listen<CS_PacketSetPaoPaoRes>({this, &ChatManager::onSetPaoPaoRes});
  Listen<CS_PacketSystemGonggaoRes>({this, &ChatManager::onSysPubRes});
  Listen<CS_PacketLeaveDalabaRes>({this, &ChatManager::onLeaveDalabaRes});
  Listen<CS_PacketLeaveWordRes>({this, &ChatManager::onLeavePrivateChatRes});
  Listen<CS_PacketBabyRoomTalkRes>({this, &ChatManager::onChatCoupleHouseRes});
  Listen<CS_PacketUserinfoSelfRes>({this, &ChatManager::CheckUnansweredHorns});
  // UpdateName passes over the own number, so the own summary is refreshed here.
  Listen<CS_PacketUserinfoSelfRes>([this](const Bytes&) {
    SummaryOf(RoleManager::Instance().UID());  // updates the own name, which may be new
  });
  Listen<CS_PacketFriendListRes>({this, &ChatManager::UpdateFriendSummaries});
  Listen<CS_PacketRoomSlotlistRes>({this, &ChatManager::UpdateRoommateNames<CS_PacketRoomSlotlistRes>});
  Listen<CS_PacketBabyInRoomRes>({this, &ChatManager::UpdateRoommateNames<CS_PacketBabyInRoomRes>});
  Listen<CS_PacketEnterUserRes>([this](const Bytes& news) {  // also sent when a player's look changes
    const auto player = Message::Read<CS_PacketEnterUserRes>(news)->baseinfo;
    if (player) UpdateName(player->usersn, player->nick);
  });
}

// Updates the names and icons of friends. Only this list is sure to be current: the stored one may be older
// than their last message.
void ChatManager::UpdateFriendSummaries(const Bytes& list) {
  const auto answer = Message::Read<CS_PacketFriendListRes>(list);
  for (auto& each : answer->info)
    if (userSimpleInfo.contains(each->usersn)) Introduce(*each);
}

// Updates the names of players in the same room.
template <class List>
void ChatManager::UpdateRoommateNames(const Bytes& list) {
  const auto answer = Message::Read<List>(list);
  // A slot without baseinfo has no player to name.
  for (auto& slot : answer->userinfo)
    if (slot->baseinfo) UpdateName(slot->baseinfo->usersn, slot->baseinfo->nick);
}

void ChatManager::UpdateName(int usersn, const std::string& name) {
  // Only a player who has a summary can be renamed. The new name goes into a copy, and
  // UpdateUserSimpleInfo puts it into effect.
  if (!userSimpleInfo.contains(usersn) || usersn == RoleManager::Instance().UID()) return;
  auto summary = UserSimpleInfo::CreateByMsg(userSimpleInfo[usersn]->FillData());
  summary->name = name;
  UpdateUserSimpleInfo(summary);
}

// Sending

std::string ChatManager::ValidateText(std::string content) {
  SCRIPTED(ChatManager, ValidateText, content);
  // The last input and its result are kept, so the same text twice in a row is checked once.
  if (content == lastdirystr) return lastgoodstr;
  // Emoji become face codes first, so the check sees them in the form in which they are sent. Line
  // breaks go last.
  const std::string words = Helper::ValidateText(Emoji::ToFaceCodes(content), false);
  lastgoodstr = Replace(Replace(words, "\n", ""), "\r", "");
  lastdirystr = content;
  return lastgoodstr;
}

// Names the input field that a text belongs to. Each private partner has a separate one: partner
// 42 gives "chat 1 42", while the guild gives "chat 2 0" whatever the partner.
std::string ChatManager::DraftOf(ChatChannel channel, int partner) {
  return Format("chat {0} {1}", static_cast<int>(channel), channel == ChatChannel::Private ? partner : 0);
}

// Answers come in the order of the requests. Undelivered text returns to its input field.
void ChatManager::AwaitAnswer(ChatChannel channel, int partner, const std::string& words, bool sent,
                              std::int64_t number) {
  // Even text that could not be sent is registered, with number 0, because RestoreUnansweredDrafts
  // can then return it to its field at once.
  Drafts::Instance().Await(NameOf(channel), DraftOf(channel, partner), words, sent ? number : 0);
  if (!sent) RestoreUnansweredDrafts();
}

void ChatManager::ConfirmOrRestoreDraft(ChatChannel channel, ret_error_code code) {
  // A notice carries someone else's message and answers no request of ours. Counting it would
  // settle the wrong draft.
  if (code == ERROR_CHAT_NOTICE) return;
  const bool hasArrived = code == ERROR_NONE || code == ERROR_CHAT_OFFLINE;  // offline: delivered later
  // Each answer settles one request of its channel, refused or not. Views need a refresh only
  // after a refusal, when the text is back in its field.
  Drafts::Instance().Answer(NameOf(channel), hasArrived);
  if (!hasArrived) ClientMsgDispatcher::Instance().Dispatch(MH_Chat, MA_Refresh, {});
}

void ChatManager::RestoreUnansweredDrafts() {
  if (Drafts::Instance().RestoreUnanswered())
    ClientMsgDispatcher::Instance().Dispatch(MH_Chat, MA_Refresh, {});
}

// Finds out if a horn was used when its answer was lost with the connection, so that nobody pays twice.
void ChatManager::CheckUnansweredHorns(const Bytes& ownRecord) {
  auto& drafts = Drafts::Instance();
  // The own record also arrives when no horn is in doubt, and then nothing may be said. Otherwise
  // its granted requests decide: either text returns to its field and the views refresh, or the
  // player gets a message through AwaitedAnswer.
  if (!drafts.HasUnconfirmed()) return;
  if (!drafts.RestoreUnconfirmed(Message::Read<CS_PacketUserinfoSelfRes>(ownRecord)->granted))
    return AwaitedAnswer::Say(true);
  ClientMsgDispatcher::Instance().Dispatch(MH_Chat, MA_Refresh, {});
}

template <class Request>
void ChatManager::SendLine(const std::string& content, int type, ChatChannel channel) {
  const bool isHorn = channel == ChatChannel::Area || channel == ChatChannel::World;
  // Horns cost an item, so their requests get a number, made before sending. AwaitAnswer stores it
  // with the draft, and CheckUnansweredHorns can look for it after a lost connection. Other
  // channels pass 0.
  std::optional<RequestNumber> paid;
  if (isHorn) paid.emplace();
  const bool sent = Client::Send<Request>([&](auto& request) {
    // The request gets the checked text, but the draft below keeps the words as they were typed.
    // Voice content is JSON and must go out unchanged.
    request.content = type == ChatMessage::kText ? ValidateText(content) : content;
    request.type = type;
  });
  // Text of the automatic horn never returns to the input field: the horn keeps it.
  const bool isWritten = type == ChatMessage::kText &&
                         !(channel == ChatChannel::World && isAutoLaba && content.starts_with(autoLabaText));
  // Voice lines and automatic horns are registered too, with empty words. Answers are matched by
  // order alone, so a request left out here would shift all later ones in its channel.
  AwaitAnswer(channel, 0, isWritten ? content : "", sent, paid ? paid->number : 0);
}

void ChatManager::SendChatXiaoLaBaReq(std::string content, int type) {
  SCRIPTED(ChatManager, SendChatXiaoLaBaReq, content, type);
  SendLine<CS_PacketChatXiaolabaReq>(content, type, ChatChannel::Area);
}

void ChatManager::SendChatDaLaBaReq(std::string content, int type) {
  SCRIPTED(ChatManager, SendChatDaLaBaReq, content, type);
  SendLine<CS_PacketChatDalabaReq>(content, type, ChatChannel::World);
}

void ChatManager::SendChatRoomReq(std::string content, int type) {
  SCRIPTED(ChatManager, SendChatRoomReq, content, type);
  SendLine<CS_PacketChatRoomReq>(content, type, ChatChannel::Room);
}

void ChatManager::SendChatCoupleHouseReq(std::string content, int type) {
  SCRIPTED(ChatManager, SendChatCoupleHouseReq, content, type);
  SendLine<CS_PacketBabyRoomTalkReq>(content, type, ChatChannel::Room);
}

void ChatManager::SendChatGuildReq(std::string content, int type) {
  SCRIPTED(ChatManager, SendChatGuildReq, content, type);
  SendLine<CS_PacketChatGuildReq>(content, type, ChatChannel::Guild);
}

void ChatManager::SendChatLobbyReq(std::string content, int type) {
  SCRIPTED(ChatManager, SendChatLobbyReq, content, type);
  // Both early exits come before SendLine, so nothing is sent and no answer is awaited.
  if (IsCommond(content)) return;
  if (type == ChatMessage::kText && IsTalkingSelf(content)) return AddLobbyChat(content);
  SendLine<CS_PacketChatLobbyReq>(content, type, ChatChannel::Channel);
}

void ChatManager::SendChatPrivateReq(int sn, std::string content, int type) {
  SCRIPTED(ChatManager, SendChatPrivateReq, sn, content, type);
  // Checked before anything is built from it, so the request, the own message and the draft hold
  // the same text.
  if (type == ChatMessage::kText) content = ValidateText(content);
  const bool sent = Client::Send<CS_PacketChatPrivateReq>([&](auto& request) {
    request.targetsn = sn;
    request.content = content;
    request.type = type;
  });
  curprivatechatid = sn;
  auto own = ChatMessage::CreateBySelf(sn, content, ChatChannel::Private, type);
  // Waits here until onChatPrivateRes gets the answer. An unsent message must stay out: no answer
  // would come for it, and the next one would be credited to it.
  if (sent && own) selfPrivateMessage.push_back(own);
  AwaitAnswer(ChatChannel::Private, sn, type == ChatMessage::kText ? content : "", sent);
}

void ChatManager::SendChatLeaveMsgReq() {
  SCRIPTED(ChatManager, SendChatLeaveMsgReq);
  // The log must be loaded before the answer arrives, because onLeavePrivateChatRes compares the
  // resent messages with it.
  LoadLog();
  selfPrivateMessage.clear();  // answers were lost with the old connection
  RestoreUnansweredDrafts();
  Client::Send<CS_PacketLeaveWordReq>();
}

// Tells the server that this partner's messages have been read, so that it stops resending them.
void ChatManager::SendLeaveWordDelReq(int sn) {
  SCRIPTED(ChatManager, SendLeaveWordDelReq, sn);
  Client::Send<CS_PacketLeaveWordDelReq>([&](auto& request) { request.usersn = sn; });
}

// Former commands for removing a wedding's figures; such text is still not sent to the lobby.
bool ChatManager::IsCommond(std::string str) {
  SCRIPTED(ChatManager, IsCommond, str);
  return str == "cmd:safedele" || str == "cmd:dele";
}

bool ChatManager::IsTalkingSelf(std::string str) {
  SCRIPTED(ChatManager, IsTalkingSelf, str);
  return false;
}

void ChatManager::AddLobbyChat(std::string str) {
  SCRIPTED(ChatManager, AddLobbyChat, str);
  // This line never passes through the server, so it is cleaned here and gets the player's own pen
  // and bubble. CreateOtherMsg takes no sender, which is why the number is set afterwards.
  auto line = ChatMessage::CreateOtherMsg(ChatText::Line(str), ChatChannel::Channel, PencilID(), SkinID());
  if (!line) return;
  line->sendusersn = RoleManager::Instance().SelfData()->ID;
  line->SetVoiceRead();
  Announce(line);
}

// Answers

template <class Answer>
void ChatManager::ReceiveMessage(const std::shared_ptr<Answer>& answer, ChatChannel channel) {
  // Comes before every early return, since a refusal or an answer without a message settles a
  // request as well.
  ConfirmOrRestoreDraft(channel, answer->res);
  if (answer->res == ERROR_CHAT_BANTALK) return ShowTalkBan(answer->remainsec);
  auto line = ChatMessage::CreateByMsg(answer);
  if (!line || (line->channel != ChatChannel::World && SocialSystemMgr::Ins().IsBlack(line->GetSlotSn())))
    return;
  // A line is read at once only if its channel is on view and, for private ones, its conversation
  // is open. With partner 7 open, a line from 9 stays unread. This is settled before Keep and
  // SaveLog, so the log gets the right state.
  const bool otherPartner = line->channel == ChatChannel::Private && line->GetSlotSn() != curPrivateChatSn;
  if (std::ranges::count(curChannelList, line->channel) && !otherPartner) line->SetRead();
  Keep(line);
  SaveLog();
}

void ChatManager::onXiaoLaBaRes(const Bytes& ms) {
  SCRIPTED(ChatManager, onXiaoLaBaRes, ms);
  auto answer = Message::Read<CS_PacketChatXiaolabaRes>(ms);
  // Only the answer to an own horn has ERROR_NONE; horns of others come as notices and must not
  // reduce the bag.
  if (answer->res == ERROR_NONE) BagDataManager::Instance().UseItem(kSmallHorn, 1);
  ReceiveMessage(answer, ChatChannel::Area);
}

void ChatManager::onDaLaBaRes(const Bytes& ms) {
  SCRIPTED(ChatManager, onDaLaBaRes, ms);
  auto answer = Message::Read<CS_PacketChatDalabaRes>(ms);
  // Notices touch neither the bag nor the automatic horn. Any other failure concerns an own horn
  // and ends the automatic one, so that it does not go on after a refusal.
  if (answer->res == ERROR_NONE)
    BagDataManager::Instance().UseItem(kBigHorn, 1);
  else if (answer->res != ERROR_CHAT_NOTICE && isAutoLaba)
    StopAutoLaba();
  ReceiveMessage(answer, ChatChannel::World);
}

void ChatManager::onChatRoomRes(const Bytes& ms) {
  SCRIPTED(ChatManager, onChatRoomRes, ms);
  ReceiveMessage(Message::Read<CS_PacketChatRoomRes>(ms), ChatChannel::Room);
}

// The couple house shares the Room channel. SendChatCoupleHouseReq awaits its answer under Room,
// so the answer must be settled there, too.
void ChatManager::onChatCoupleHouseRes(const Bytes& ms) {
  SCRIPTED(ChatManager, onChatCoupleHouseRes, ms);
  ReceiveMessage(Message::Read<CS_PacketBabyRoomTalkRes>(ms), ChatChannel::Room);
}

void ChatManager::onChatGuildRes(const Bytes& ms) {
  SCRIPTED(ChatManager, onChatGuildRes, ms);
  ReceiveMessage(Message::Read<CS_PacketChatGuildRes>(ms), ChatChannel::Guild);
}

void ChatManager::onLoggyRes(const Bytes& ms) {
  SCRIPTED(ChatManager, onLoggyRes, ms);
  auto answer = Message::Read<CS_PacketChatLobbyRes>(ms);
  // The tip only adds the reason. ReceiveMessage still has to run, as it returns the refused text
  // to the input field.
  if (answer->res == ERROR_CHAT_NOLEVEL)
    TopUI::Instance().ShowTip(Format(Helper::GetLanguage(kTownNeedsLevel), answer->needlevel));
  ReceiveMessage(answer, ChatChannel::Channel);
}

void ChatManager::onChatPrivateRes(const Bytes& ms) {
  SCRIPTED(ChatManager, onChatPrivateRes, ms);
  auto answer = Message::Read<CS_PacketChatPrivateRes>(ms);
  ReceiveMessage(answer, ChatChannel::Private);
  const bool isNotice = answer->res == ERROR_CHAT_NOTICE;
  const bool isReading = std::ranges::count(curChannelList, ChatChannel::Private);
  // The message was read on arrival, so the server is told at once; otherwise it would come again
  // after the next sign-in.
  if (isNotice && isReading && answer->sourcesn == curPrivateChatSn) SendLeaveWordDelReq(curPrivateChatSn);
  if (isNotice || selfPrivateMessage.empty()) return;
  // The oldest waiting message belongs to this answer. It leaves the queue even if it was refused,
  // or each later answer would be matched with the message before its own.
  const auto own = selfPrivateMessage.front();
  selfPrivateMessage.erase(selfPrivateMessage.begin());
  // The player may have written to someone else since, which changed this number.
  curprivatechatid = own->recvusersn;
  if (answer->res != ERROR_NONE && answer->res != ERROR_CHAT_OFFLINE) return;  // offline: delivered later
  if (auto partner = GetUserSimpleInfoBySn(own->recvusersn)) UpdateUserSimpleInfo(partner);
  // The place in the conversation is fixed on confirmation, not on sending. If the next index is 5
  // and the partner's line arrives first, that line gets 5 and this one 6.
  own->SetIdx();
  Keep(own);
  SaveLog();
}

// Messages are resent until they are read, so the log may contain them already.
void ChatManager::onLeavePrivateChatRes(const Bytes& ms) {
  SCRIPTED(ChatManager, onLeavePrivateChatRes, ms);
  std::set<std::pair<int, std::string>> known;  // a server restored from a backup reuses numbers
  for (auto& line : GetPrivateChatMessageList(0, 0)) known.emplace(line->number, line->content);
  const auto answer = Message::Read<CS_PacketLeaveWordRes>(ms);
  for (auto& left : answer->leaveword) {
    auto line = ChatMessage::CreateByMsg(left);
    // Number and content must both match for a message to count as known. If number 3 with "hi" is
    // in the log, the same pair is skipped, but number 3 with "bye" is kept.
    if (line && !SocialSystemMgr::Ins().IsBlack(line->sendusersn) &&
        !known.contains({line->number, line->content}))
      Keep(line);
  }
  if (!answer->leaveword.empty()) SaveLog();
  if (std::ranges::count(curChannelList, ChatChannel::Private) && curPrivateChatSn)
    SetChatRead(ChatChannel::Private, curPrivateChatSn);  // reconnected while this conversation is open
  // Sent after SetChatRead, so that views and icon do not count the open conversation as unread.
  ClientMsgDispatcher::Instance().Dispatch(MH_Chat, MA_Refresh, {});
  ClientMsgDispatcher::Instance().Dispatch(MH_Chat, MA_SetIcon, {});
}

void ChatManager::onLeaveDalabaRes(const Bytes& ms) {
  SCRIPTED(ChatManager, onLeaveDalabaRes, ms);
  const auto answer = Message::Read<CS_PacketLeaveDalabaRes>(ms);
  for (auto& horn : answer->dalaba) {
    // ReceiveMessage would take anything but a notice for the answer to an own horn and settle a
    // draft with it, so the loop ends there.
    if (horn->res != ERROR_CHAT_NOTICE) return;
    ReceiveMessage(horn, ChatChannel::World);
  }
}

// An announcement answers no request and comes from no player, so it skips the drafts and the
// blacklist of ReceiveMessage.
void ChatManager::onSysPubRes(const Bytes& ms) {
  SCRIPTED(ChatManager, onSysPubRes, ms);
  Announce(ChatMessage::CreateByMsg(Message::Read<CS_PacketSystemGonggaoRes>(ms)));
}

// Builds an announcement locally and shows it in the same way as onSysPubRes, without the server.
void ChatManager::test() {
  SCRIPTED(ChatManager, test);
  auto announcement = Message::New<CS_PacketSystemGonggaoRes>();
  announcement->str = Helper::GetLanguage(kWelcome);
  Announce(ChatMessage::CreateByMsg(announcement));
}
