/*
 * Wires the tabs, the message board and the info strip, and keeps the board in step with the chat
 * manager's messages. OnInit looks up the nodes; each OnOpen then makes a new board, settles the
 * tab and partner, and selects the tab through the same handler as a tap. TryResetBorad fills the
 * board for one tab and partner, after which OnNewChatReach appends only what came later. Both
 * work on `messages`, whose last idx marks how far the board has got, so its order must stay
 * oldest to newest. Methods that hold nothing but SCRIPTED do their work in the Lua scripts.
 */
#include "client/chat/window/chat_window.hpp"

#include "client/chat/chat_sender.hpp"
#include "client/chat/horns/super_horn.hpp"
#include "client/chat/list/chat_channel_pop.hpp"
#include "client/chat/list/chat_item_managers.hpp"
#include "client/chat/list/chat_list_ui.hpp"
#include "client/chat/skins/chat_goods.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/device/device.hpp"

using namespace Qm;

CLASS(ChatWindow, ListWindow);
FIELDS(ChatWindow, instance, chatItemManager, chatListUI, messages, channelToggle, channelButton,
       prechannelselidx, channelselidx, myfamilyinlineuser, myfamilytotaluser, superHornExtLabel,
       privateChatUserList, privateChatSelectUserId, userOnlineList, animDuration, alphaDuration, isbusy,
       leftdoorstate, reselectBtn, selectchatchannel, editsendcontent, sendsamplearea, sendmultiarea,
       sendmultitxt, sendmultisound, sendsampleInput, sendmultiInput, inputLabaText, sendLabaCount,
       sendsampleNumLabel, leftLabaCount, layerAutoLaba, btnStartAutoLaba, btnStopAutoLaba, labaAutoCount,
       soundRecordTag, multisoundpress);

namespace {

// Ids of language texts with placeholders. SetChatBoardExtUI fills the first with two counts and
// the second with one.
constexpr int kMembersHere = 4123, kPlayersInTown = 9188;
constexpr int kNoLimit = -1;

// One tab: its toggle's path below ChannelList, the channels it shows, and how many lines its
// board may show.
struct TabRow {
  const char* toggle;
  ChatChannelType channels;
  int mostLines = kNoLimit;  // scroll limit
};

using enum ChatChannel;
// The position in this table is the Tab value: row 3 is TogglePrivate and kPrivate is 3.
// Reordering the rows without the enum would mix up tabs, red icons and limits. Area is in no row;
// MessagesAfter adds it.
const TabRow kTabRows[ChatWindow::kTabs] = {
    {"MoveUp/ToggleAll", {Channel, Private, ChatChannel::Room, Guild, Sys, Other, ChatChannel::World}, 20},
    {"MoveUp/ToggleSuperHorn", {ChatChannel::World}},
    {"MoveUp/ToggleChannel", {Channel}, 50},
    {"MoveUp/TogglePrivate", {Private}},
    {"MoveDown/ToggleRoom", {ChatChannel::Room}},
    {"MoveDown/ToggleFamily", {Guild}}};

// Only kStrip ends in a slash. The other two are also used as nodes themselves, so a child's path
// needs its own slash.
const std::string kBoard = "Container/Bottom/ChatArea/ChatBorad",
                  kStrip = "Container/Bottom/ChatArea/ExInfo/",
                  kSkinButton = "Container/Bottom/LeftFloorArea/ButtonChatSetting";

}  // namespace

void ChatWindow::OnInit() {
  SCRIPTED(ChatWindow, OnInit);
  for (auto& row : kTabRows) {
    // For row 3 this gives "Container/Bottom/TableArea/ChannelList/MoveUp/TogglePrivate". The
    // three vectors grow together, so one tab index fits them all.
    const auto path = Format("Container/Bottom/TableArea/ChannelList/{0}", row.toggle);
    channelToggle.push_back(GetChildComponent<Toggle>(path));
    channelButton.push_back(GetChild(path + "/Button"));
    redIcons.push_back(GetChild(path + "/SpriteRed"));
    redIcons.back()->SetActive(false);
    OnTap(path + "/Button", {this, &ChatWindow::OnChannelSwitchButtonClick});
  }
  superHornExtLabel = GetChildComponent<Label>(kStrip + "SuperHorn/LabelUserNum");
  OnTap("Container/Bottom/ButtonClose", {this, &ChatWindow::OnBackButtonClick});
  OnTap("Container/TopLeft/TitleArea/ButtonTest", {this, &ChatWindow::OnTestAddSuper});
  OnTap(kSkinButton, {this, &ChatWindow::OnChatSettinButtonClick});
  OnTap(kStrip + "NoFamily/ButtonAddFamily", {this, &ChatWindow::OnAppFamilyButtonClick});
  BuildPartners();
  BuildInputs();
  // Comes last because the handlers use nodes that the two calls above look up, such as
  // sendLabaCount.
  ListenForMessages();
}

// Makes a new item manager and list for each opening. The four sample lines serve as templates and
// are hidden so that they don't appear as messages themselves.
void ChatWindow::BuildBoard() {
  auto line = [&](const char* kind) {
    auto original = GetChild(kBoard + "/Scroll View/Container/ChatElement" + kind);
    original->SetActive(false);
    return original;
  };
  chatItemManager = std::make_shared<ChatInfo::ChatItemManager>();
  chatItemManager->SetTemplet(line("Left"), line("Right"), line("Sys"), line("Other"));
  chatListUI = std::make_shared<ChatInfo::ChatListUI>(chatItemManager, this);
  chatListUI->Init(GetChild(kBoard));
  // The new board is empty. If the old key stayed, reopening on the same tab and partner would
  // make TryResetBorad return early and leave it so.
  builtFor.reset();
}

void ChatWindow::OnOpen(Args pars) {
  SCRIPTED(ChatWindow, OnOpen, pars);
  instance = this;
  ListWindow::OnOpen(pars);
  if (SuperHorn2::ins) SuperHorn2::ins->Show(false);
  auto& chat = ChatManager::Instance();
  privateChatUserList = chat.GetPrivateUserList();
  chat.SortPrivateUserList(privateChatUserList);
  TrySetDefaultSelectPrivateUser();
  CheckSetting();
  CheckLabaNum();
  BuildBoard();

  // Parameters replace the stored defaults; without them, the tab from RememberTab applies. With
  // [Private, 42] the tab becomes 3, and 42 is selected and moved to the front of the partners.
  if (pars.size() > 0) chat.defaultchannelselidx = {pars.Get<ChatChannel>(0)};
  if (pars.size() > 1) chat.defaultprivateusersn = pars.Get<int>(1);
  int tab = ConvertTochannel(chat.defaultchannelselidx.ToArray());
  // The private tab without a partner and the room tab outside a room would have nothing to show,
  // so the window opens on kAll instead.
  const bool hasNobody = tab == kPrivate ? chat.defaultprivateusersn == 0
                                         : tab == kRoom && !ChatSender::IsMemberOf(ChatChannel::Room);
  if (hasNobody) {
    tab = kAll;
  } else if (tab == kPrivate) {
    privateChatSelectUserId = chat.defaultprivateusersn;
    // Erasing first keeps the partner in the list once, whether known or new: with 42 selected,
    // both [5, 42, 7] and [5, 7] become [42, 5, 7].
    std::erase(privateChatUserList, privateChatSelectUserId);
    privateChatUserList.insert(privateChatUserList.begin(), privateChatSelectUserId);
  }
  // -1 is no tab, so the selection below counts as a change even if the same tab was current at
  // the last closing.
  channelselidx = -1;
  CreatePrivateChatNameList(false);
  InitReSelectBtnValue();
  OnChannelSwitchButtonClick(channelButton.at(tab).get());
  // For private chats, focuses the input; a phone's keyboard would cover the messages.
  if (tab == kPrivate && !Device::IsPhone())
    if (const auto line = GetActiveInput()) line->SetFocus(true);
  AskWhileOpen::Now(Root, {this, &ChatWindow::SendMessage});
}

void ChatWindow::OnClose() {
  SCRIPTED(ChatWindow, OnClose);
  ListWindow::OnClose();
  instance = nullptr;
  // These windows belong to the chat; InputExpression, for one, holds a callback into this window.
  for (auto* helper :
       {"InputExpression", "InviteChatWindow", "ChatSettingWindow", "HornWindow", "BannerWindow"})
    if (UIManager::GetWindow(helper)) UIManager::CloseWindow(helper);
  // Cleared before the events go out, so that their handlers no longer find a current channel.
  ChatManager::Instance().SetCurrentChannel({});
  auto& events = ClientMsgDispatcher::Instance();
  events.Dispatch(MH_Chat, MA_SetIcon, {});
  events.Dispatch(MH_ChatTask, MA_ChatTask, {});
  events.Dispatch(MH_Badge, MA_Refresh, {});
}

// Sends no chat text. It asks for the guild's member counts and for the status of friends, blocked
// players, recent players and private partners; OnGuildMemberRes and onUserStatusGetRes take the
// answers.
void ChatWindow::SendMessage() {
  SCRIPTED(ChatWindow, SendMessage);
  Client::Send<CS_PacketChatGuildMemberReq>();
  Client::Send<CS_PacketGetUserStatusReq>([](auto& request) {
    auto& social = SocialSystemMgr::Ins();
    for (auto& list : {social.FriendList(), social.BlackList(), social.RecentlyList()})
      for (auto& entry : list) request.usersn.push_back(entry->usersn);
    for (int partner : ChatManager::Instance().GetPrivateUserList()) request.usersn.push_back(partner);
  });
}

void ChatWindow::SendFamilyInfoReq() {
  SCRIPTED(ChatWindow, SendFamilyInfoReq);
  if (ChatSender::IsMemberOf(Guild)) Client::Send<CS_PacketChatGuildMemberReq>();
}

// {World} gives 1, while {Area} matches no row and gives 0. A result of kAll can therefore also
// mean "no tab of its own", which setRedIcon relies on.
int ChatWindow::ConvertTochannel(std::vector<ChatChannel> channels) {
  SCRIPTED(ChatWindow, ConvertTochannel, channels);
  for (int tab = 0; tab < kTabs; ++tab)
    if (kTabRows[tab].channels == ChatChannelType(channels)) return tab;
  return kAll;
}

// Turns every int into a valid row: -1, no tab yet, becomes 0, and 7 % 6 becomes 1.
std::vector<ChatChannel> ChatWindow::ReConvertTochannel(int slot) {
  SCRIPTED(ChatWindow, ReConvertTochannel, slot);
  return kTabRows[std::max(slot, 0) % kTabs].channels.ToArray();
}

void ChatWindow::OnChannelSwitchButtonClick(Node* button) {
  SCRIPTED(ChatWindow, OnChannelSwitchButtonClick, button);
}
void ChatWindow::OnTestAddSuper(Node* button) { SCRIPTED(ChatWindow, OnTestAddSuper, button); }

// Not scriptable: lines passed to Lua would live until its next garbage collection.
static ChatMessages MessagesAfter(ChatWindow& window, int slot) {
  // `slot` is the idx of the last message already held; 0 asks from the beginning.
  const bool isPrivate = window.channelselidx == ChatWindow::kPrivate;
  const int partner = isPrivate ? window.privateChatSelectUserId : 0;
  // The other tabs pass partner 0 to the manager, so a private tab without a partner must not ask
  // at all.
  if (isPrivate && !partner) return {};
  auto channels = window.ReConvertTochannel(window.channelselidx);
  // Small horn lines thus appear on both tabs that have World: kAll asks for eight channels and
  // kBigHorn for two.
  if (std::ranges::count(channels, ChatChannel::World)) channels.push_back(Area);  // Area has no own tab
  return ChatManager::Instance().GetAllChatMessageList(slot, partner, channels);
}

void ChatWindow::CopyData() {
  SCRIPTED(ChatWindow, CopyData);
  messages = MessagesAfter(*this, 0);
}

// Ignores `o` and fetches what follows the last idx held: after 57, only later messages. If the
// news belongs to another tab, the list is empty and AddLines returns at once.
void ChatWindow::OnNewChatReach(Value o) {
  SCRIPTED(ChatWindow, OnNewChatReach, o);
  AddLines(MessagesAfter(*this, CalcCurChatMaxIdx()));
}

void ChatWindow::TryResetBorad() {
  SCRIPTED(ChatWindow, TryResetBorad);
  // The partner counts only on the private tab. Going from 42 to 43 there refills the board, while
  // on kAll the key stays (0, 0) whichever partner is selected.
  const std::pair wanted(channelselidx, channelselidx == kPrivate ? privateChatSelectUserId : 0);
  if (builtFor == wanted) return;
  builtFor = wanted;
  CopyData();
  chatListUI->SwitchChatChannel(messages);
  chatListUI->SetShowNumLimit(getChatChannelShowNumLimit(ReConvertTochannel(channelselidx)));
  UpdateEmptyHint();
  MarkPrivateRead();
}

// Marks private messages as read when the tab of all channels shows them.
void ChatWindow::MarkPrivateRead() {
  if (channelselidx != kAll) return;
  // Only lines within the tab's limit of 20 count as seen: of 35 messages the last 20, of 8 all 8.
  // The minimum also keeps last() within the span.
  const auto shown =
      std::min<std::size_t>(messages.size(), static_cast<std::size_t>(kTabRows[kAll].mostLines));
  for (auto& line : std::span(messages).last(shown))
    if (line->channel == Private && ChatManager::Instance().IsChatUnRead(Private, line->GetSlotSn()))
      ChatManager::Instance().SetChatRead(Private, line->GetSlotSn());
}

void ChatWindow::AddLines(ChatMessages lines) {
  SCRIPTED(ChatWindow, AddLines, lines);
  if (lines.empty()) return;
  messages.insert(messages.end(), lines.begin(), lines.end());
  // Trims in batches instead of at each message. If kKeptLines were 100, 200 lines would stay and
  // 201 would be cut to the newest 100. The last line survives, so CalcCurChatMaxIdx still gives
  // the right idx.
  if (std::ssize(messages) > 2 * ChatManager::kKeptLines)
    messages.erase(messages.begin(), messages.end() - ChatManager::kKeptLines);
  chatListUI->AddChatItem(lines);
  UpdateEmptyHint();
  MarkPrivateRead();
}

// Must run after each change of `messages`, as the hint shows only while they are empty. The text
// tells a missing partner or room from a channel without messages.
void ChatWindow::UpdateEmptyHint() {
  const char* why = "chat_window_empty";
  if (channelselidx == kPrivate && !privateChatSelectUserId)
    why = partners.node->IsActive() ? "chat_window_no_partner" : "chat_window_partners_hidden";
  if (channelselidx == kRoom && !ChatSender::IsMemberOf(ChatChannel::Room)) why = "chat_window_no_room";
  const bool lacksGuild = channelselidx == kGuild && !ChatSender::IsMemberOf(Guild);  // NoFamily shows this
  const bool empty = messages.empty() && !lacksGuild;
  GetChild("Container/Bottom/ChatArea/Empty")->SetActive(empty);
  if (empty)
    GetChildComponent<Label>("Container/Bottom/ChatArea/Empty/Label")->SetText(Helper::GetLanguage(why));
}

// Matches like ConvertTochannel but doesn't fall back to kAll: {Channel} gives 50, and an unknown
// set gives kNoLimit rather than 20.
int ChatWindow::getChatChannelShowNumLimit(std::vector<ChatChannel> channels) {
  SCRIPTED(ChatWindow, getChatChannelShowNumLimit, channels);
  for (auto& row : kTabRows)
    if (row.channels == ChatChannelType(channels)) return row.mostLines;
  return kNoLimit;
}

int ChatWindow::CalcCurChatMaxIdx() {
  SCRIPTED(ChatWindow, CalcCurChatMaxIdx);
  return messages.empty() ? 0 : messages.back()->idx;
}

void ChatWindow::setRedIcon(ChatChannel channel) {
  SCRIPTED(ChatWindow, setRedIcon, channel);
  // Also switches the icon off once the channel is read. Area, Sys and Other have no tab of their
  // own and change nothing.
  if (int tab = ConvertTochannel({channel}); tab != kAll)
    redIcons.at(tab)->SetActive(ChatManager::Instance().IsChatUnRead(channel, 0));
}

void ChatWindow::setRedIcon() {
  SCRIPTED(ChatWindow, setRedIcon);
  setRedIcon(Private);
}

void ChatWindow::CheckSetting() {
  SCRIPTED(ChatWindow, CheckSetting);
  SetSkin(ChatManager::Instance().SkinID());
}

// Ignores the skin's text colour, unreadable on the label's dark pad.
void ChatWindow::SetSkin(int id) {
  SCRIPTED(ChatWindow, SetSkin, id);
  auto row = ChatManager::GetChatSettingInfoByID(id);
  // An unknown id leaves the previous skin on the button.
  if (!row) return;
  ChatGoods::ShowIcon(GetChildComponent<Sprite>(kSkinButton + "/TextureSkin"), *row);
  GetChildComponent<Label>(kSkinButton + "/LabelSkinName")->SetText(row->name);
}

void ChatWindow::SetChatBoardExtUI() {
  SCRIPTED(ChatWindow, SetChatBoardExtUI);
  // One of the three parts shows at a time: on the guild tab NoFamily or HaveFamily, on the others
  // SuperHorn. The labels are filled even while hidden, with guild counts of 0 until the first
  // OnGuildMemberRes.
  const bool onGuild = channelselidx == kGuild, hasGuild = ChatSender::IsMemberOf(Guild);
  GetChild(kStrip + "NoFamily")->SetActive(onGuild && !hasGuild);
  GetChild(kStrip + "HaveFamily")->SetActive(onGuild && hasGuild);
  GetChild(kStrip + "SuperHorn")->SetActive(!onGuild);
  GetChildComponent<Label>(kStrip + "HaveFamily/LabelUserNum")
      ->SetText(Format(Helper::GetLanguage(kMembersHere), myfamilyinlineuser, myfamilytotaluser));
  superHornExtLabel->SetText(
      Format(Helper::GetLanguage(kPlayersInTown), ChatManager::Instance().getStrangeChannelUserNum()));
}

void ChatWindow::OnBackButtonClick() {
  SCRIPTED(ChatWindow, OnBackButtonClick);
  UIManager::CloseWindow(Name());
}

void ChatWindow::OnChatSettinButtonClick(Node* button) {
  SCRIPTED(ChatWindow, OnChatSettinButtonClick, button);
  UIManager::OpenWindow("ChatSettingWindow");
}

void ChatWindow::OnAppFamilyButtonClick(Node* button) {
  SCRIPTED(ChatWindow, OnAppFamilyButtonClick, button);
  OnBackButtonClick();
  UIManager::OpenWindow("GuildWindow");
}

void ChatWindow::GoLookUser(int sn) {
  SCRIPTED(ChatWindow, GoLookUser, sn);
  // Lets onUserInfoRes tell the answer to this request from details of other players.
  lookedFor = sn;
  SocialSystemMgr::Ins().GoLookPlayer(sn);
}

void ChatWindow::RememberTab() {
  SCRIPTED(ChatWindow, RememberTab);
  // Forgets the private tab: else a later public message could go to its partner.
  const int tab = channelselidx == kPrivate ? kAll : channelselidx;
  // OnOpen turns the channels back into the tab: kGuild is stored as {Guild}, which gives 5 again.
  // The partner is kept as well, for an opening with [Private] alone.
  ChatManager::Instance().defaultchannelselidx = ChatChannelType(ReConvertTochannel(tab));
  ChatManager::Instance().defaultprivateusersn = privateChatSelectUserId;
}
