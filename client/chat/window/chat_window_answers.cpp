// The chat window's handlers of server messages and events. They run after the chat manager's.
#include "client/chat/list/chat_list_ui.hpp"
#include "client/chat/voice/chat_record.hpp"
#include "client/chat/window/chat_window.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/chat_skins.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/matches.hpp"

using namespace Qm;
using enum ret_error_code;

// Typed answers arrive as raw bytes that the handlers read themselves, while events arrive as
// Args. As the chat manager's handlers have already run, OnNewChatReach finds the new message
// there.
void ChatWindow::ListenForMessages() {
  Listen<CS_PacketChatXiaolabaRes>({this, &ChatWindow::onXiaoLaBaRes});
  Listen<CS_PacketChatDalabaRes>({this, &ChatWindow::onDaLaBaRes});
  Listen<CS_PacketChatGuildRes>({this, &ChatWindow::onChatGuildRes});
  Listen<CS_PacketChatRoomRes>({this, &ChatWindow::onChatRoomRes});
  Listen<CS_PacketBabyRoomTalkRes>({this, &ChatWindow::onChatCoupleHouseRes});
  Listen<CS_PacketChatLobbyRes>({this, &ChatWindow::onLoggyRes});
  Listen<CS_PacketChatPrivateRes>({this, &ChatWindow::onChatPrivateRes});
  Listen<CS_PacketSetPaoPaoRes>({this, &ChatWindow::onSetPaoPaoRes});
  Listen<CS_PacketUserinfoSelfRes>({this, &ChatWindow::OnSelfInfoRes});
  Listen<CS_PacketChatGuildMemberRes>({this, &ChatWindow::OnGuildMemberRes});
  Listen<CS_PacketFriendAddRes>({this, &ChatWindow::onAddFriendRes});
  Listen<CS_PacketUserinfoDetailRes>({this, &ChatWindow::onUserInfoRes});
  Listen<CS_PacketGetUserStatusRes>({this, &ChatWindow::onUserStatusGetRes});
  Listen<CS_PacketGameStartRes>({this, &ChatWindow::StartGameRes});
  Listen<CS_PacketCoupleStartWeddingRes>({this, &ChatWindow::OnStartWeddingRes});
  Listen(MH_Chat, MA_Refresh, {this, &ChatWindow::cusMsgReach});
  Listen(MH_Chat, MA_SetName, {this, &ChatWindow::ShowNewName});
  Listen(MH_Chat, MA_SOUND, {this, &ChatWindow::onSoundNotice});
  Listen(MH_TickBeat, MA_SOUND, {this, &ChatWindow::chatsoundTickBeat});
  Listen(MH_Chat, MA_AutoLaba, {this, &ChatWindow::OnAutoLaba});
  Listen(MH_Chat, MA_AutoLabaStop, {this, &ChatWindow::OnAutoLabaStop});
}

// Skips bans and missing levels, which the chat manager shows.
template <class Answer>
void ChatWindow::HandleMessage(const Bytes& ms, ChatChannel channel, int horn) {
  // `horn` is the item the message costs, or 0 for channels that need none.
  auto answer = Message::Read<Answer>(ms);
  // A chat line has arrived. Its sender must be online, so the state of `sourcesn` is updated
  // without waiting for the next status answer.
  if (answer->res == ERROR_CHAT_NOTICE) {
    OnNewChatReach({});
    setRedIcon(channel);
    UpdateUserStateByChat(answer->sourcesn, true);
  } else if (answer->res == ERROR_NONE) {
    // An accepted horn message uses up a horn, so the count shown has to be refreshed.
    if (horn) CheckLabaNum();
  } else if (answer->res != ERROR_CHAT_BANTALK && answer->res != ERROR_CHAT_NOLEVEL) {
    Helper::CheckServerErrorCode(answer->res);
    // Offers horns only when the bag has none: a refused horn message with 3 left just shows the
    // error, with 0 left it also opens HornWindow for that item.
    if (horn && BagDataManager::Instance().GetItemNum(horn) == 0)
      UIManager::OpenWindow("HornWindow", {horn, true});
  }
}

// Area has no tab, so no red icon changes; the line itself appears on kAll and kBigHorn.
void ChatWindow::onXiaoLaBaRes(const Bytes& ms) {
  SCRIPTED(ChatWindow, onXiaoLaBaRes, ms);
  HandleMessage<CS_PacketChatXiaolabaRes>(ms, ChatChannel::Area, ChatManager::kSmallHorn);
}

void ChatWindow::onDaLaBaRes(const Bytes& ms) {
  SCRIPTED(ChatWindow, onDaLaBaRes, ms);
  HandleMessage<CS_PacketChatDalabaRes>(ms, ChatChannel::World, ChatManager::kBigHorn);
}

void ChatWindow::onChatGuildRes(const Bytes& ms) {
  SCRIPTED(ChatWindow, onChatGuildRes, ms);
  HandleMessage<CS_PacketChatGuildRes>(ms, ChatChannel::Guild);
}

void ChatWindow::onChatRoomRes(const Bytes& ms) {
  SCRIPTED(ChatWindow, onChatRoomRes, ms);
  HandleMessage<CS_PacketChatRoomRes>(ms, ChatChannel::Room);
}

// Talk in the couple's house is treated as room chat and shares the room's tab and red icon.
void ChatWindow::onChatCoupleHouseRes(const Bytes& ms) {
  SCRIPTED(ChatWindow, onChatCoupleHouseRes, ms);
  HandleMessage<CS_PacketBabyRoomTalkRes>(ms, ChatChannel::Room);
}

void ChatWindow::onLoggyRes(const Bytes& ms) {
  SCRIPTED(ChatWindow, onLoggyRes, ms);
  HandleMessage<CS_PacketChatLobbyRes>(ms, ChatChannel::Channel);
}

// Doesn't use HandleMessage, because here a refused message still has to reach the board and the
// partner list, and each result except a ban also updates a player's online state.
void ChatWindow::onChatPrivateRes(const Bytes& ms) {
  SCRIPTED(ChatWindow, onChatPrivateRes, ms);
  auto answer = Message::Read<CS_PacketChatPrivateRes>(ms);
  if (answer->res == ERROR_CHAT_BANTALK) return;
  OnNewChatReach({});  // even if refused: messages to offline players are stored
  NewPrivateChatRecv();
  if (answer->res == ERROR_CHAT_NOTICE) {
    setPrivateChatRedIcon();
    UpdateUserStateByChat(answer->sourcesn, true);
  } else {
    // For the answer to an own message the partner comes from curprivatechatid, not `sourcesn`,
    // and the result of the error check is taken as the online state.
    UpdateUserStateByChat(ChatManager::Instance().curprivatechatid,
                          Helper::CheckServerErrorCode(answer->res));
  }
}

// Leaves the answer unread and takes the skin from the chat manager, which has handled the message
// before.
void ChatWindow::onSetPaoPaoRes(const Bytes& ms) {
  SCRIPTED(ChatWindow, onSetPaoPaoRes, ms);
  CheckSetting();
}

void ChatWindow::OnSelfInfoRes(const Bytes& ms) {
  SCRIPTED(ChatWindow, OnSelfInfoRes, ms);
  CheckLabaNum();
}

void ChatWindow::OnGuildMemberRes(const Bytes& ms) {
  SCRIPTED(ChatWindow, OnGuildMemberRes, ms);
  auto answer = Message::Read<CS_PacketChatGuildMemberRes>(ms);
  // Stored before the redraw, since SetChatBoardExtUI reads both fields for its label.
  myfamilyinlineuser = answer->onlinecnt;
  myfamilytotaluser = answer->totalcnt;
  SetChatBoardExtUI();
}

// SocialSystemMgr adds the friend.
void ChatWindow::onAddFriendRes(const Bytes& ms) {
  SCRIPTED(ChatWindow, onAddFriendRes, ms);
  auto answer = Message::Read<CS_PacketFriendAddRes>(ms);
  // Without `info` there is no status to go by, and the known state stays. Every status other than
  // offline counts as online.
  if (answer->info)
    UpdateUserStateByChat(answer->usersn, answer->info->status != USER_STATUS::USER_STATUS_OFFLINE);
}

// Closes the chat, which would cover the page that SocialSystemMgr opens.
void ChatWindow::onUserInfoRes(const Bytes& ms) {
  SCRIPTED(ChatWindow, onUserInfoRes, ms);
  auto answer = Message::Read<CS_PacketUserinfoDetailRes>(ms);
  // A `lookedFor` of 0 means that nobody was looked up here. After GoLookUser(42), details of 43
  // leave the chat open and those of 42 close it.
  if (lookedFor && answer->baseinfo && answer->baseinfo->usersn == lookedFor) OnBackButtonClick();
}

// Takes the answer to the status request in SendMessage. A failed request is only logged, so the
// states known so far remain.
void ChatWindow::onUserStatusGetRes(const Bytes& ms) {
  SCRIPTED(ChatWindow, onUserStatusGetRes, ms);
  auto answer = Message::Read<CS_PacketGetUserStatusRes>(ms);
  if (answer->res != ERROR_NONE) return LogInfo("onUserStatusGetRes:" + NameOf(answer->res));
  for (auto& state : answer->info)
    UpdateUserState(state->usersn, state->status != USER_STATUS::USER_STATUS_OFFLINE);
  // Runs once after the loop, when all the new states are in, rather than for each player.
  ReflashPrivateChatGray();
}

// Closing goes through OnBackButtonClick, as with the close button, so OnClose also removes the
// helper windows.
void ChatWindow::StartGameRes(const Bytes& ms) {
  SCRIPTED(ChatWindow, StartGameRes, ms);
  OnBackButtonClick();
}

void ChatWindow::OnStartWeddingRes(const Bytes& ms) {
  SCRIPTED(ChatWindow, OnStartWeddingRes, ms);
  OnBackButtonClick();
}

// The parameters are not used to tell what changed, so the board, the partners, the private tab's
// icon and the input are all refreshed.
void ChatWindow::cusMsgReach(Args pars) {
  SCRIPTED(ChatWindow, cusMsgReach, pars);
  OnNewChatReach({});
  NewPrivateChatRecv();
  setRedIcon();
  InitInputContent();  // restores undelivered text
}

void ChatWindow::ShowNewName(Args player) {
  // The board is made in OnOpen, but the subscription dates from OnInit. Without a board there are
  // no names to replace.
  if (!chatListUI) return;
  // `true` keeps the list's position, so a new name doesn't make the partners jump.
  CreatePrivateChatNameList(true);
  chatListUI->ShowNewName(player.Get<int>(0));
  InitInputContent();  // the hint names the partner
}

void ChatWindow::onSoundNotice(Args pars) {
  SCRIPTED(ChatWindow, onSoundNotice, pars);
  // Other sound events leave the icons as they are.
  if (pars.Get<ChatSoundEventType>(0) == ChatSoundEventType::BeginPlayHost) setPrivateChatRedIcon();
}
