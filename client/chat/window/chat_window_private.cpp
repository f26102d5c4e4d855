// The chat window's partner list, which slides in over the tabs.
#include "client/chat/list/user_info_item.hpp"
#include "client/chat/window/chat_window.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/records/friends.hpp"

namespace {

// The paths build on one another and are initialized from left to right, so kTabList and kPanel
// have to stay ahead of the strings made from them.
const std::string kTabList = "Container/Bottom/TableArea/ChannelList",
                  kPanel = "Container/Bottom/TableArea/ChannelPrivate", kAdd = kPanel + "/ButtonAddPrivate",
                  kHeader = kPanel + "/PanelMoveUp/MoveSmallUp",
                  kView = kPanel + "/PanelMoveUp/MoveUp/SpritePrivateList/Container/Scroll View",
                  kRow = kView + "/Grid/ChatInviteUserInfo";

}  // namespace

// Records the nodes that slide, each with the place where it rests while the partner list is
// closed (begin) and while it is open (end). It reads the nodes' current positions as rest
// positions, so it has to run before any slide has moved them.
void ChatWindow::BuildPartners() {
  auto placeOf = [&](const std::string& path) { return GetChild(path)->LocalPosition(); };
  upperTabs = {GetChild(kTabList + "/MoveUp"), placeOf(kTabList + "/MoveUp"),
               placeOf(kTabList + "/MoveUpTargetPos")};
  lowerTabs = {GetChild(kTabList + "/MoveDown"), placeOf(kTabList + "/MoveDown"),
               placeOf(kTabList + "/MoveDownTargetPos")};
  const auto moving = kPanel + "/PanelMoveUp/MoveUp";
  // The tabs are laid out where they stand while the list is closed, but this panel is laid out at
  // its open place. So its own position is the end, and the BeginPos marker gives the start.
  partners = {GetChild(moving), placeOf(moving + "BeginPos"), placeOf(moving)};
  // The row is only a template. Its copies are switched on one by one in
  // CreatePrivateChatNameList.
  GetChild(kRow)->SetActive(false);
  GetChild(kPanel)->SetActive(false);
  OnTap(kAdd, {this, &ChatWindow::OnAddUserButtonClick});
  OnTap(kHeader + "/ButtonPrivateBackOut", {this, &ChatWindow::OnPrivateBackOutButtonClick});
}

// Makes the rows match privateChatUserList by index. Rows are added when partners outnumber them
// and are never destroyed, only hidden. Pass true for savepos to keep the scroll position when a
// partner is added to a list in use; opening, closing and deleting go back to the start.
void ChatWindow::CreatePrivateChatNameList(bool savepos) {
  SCRIPTED(ChatWindow, CreatePrivateChatNameList, savepos);
  while (curUserInfoItem.size() < privateChatUserList.size())
    curUserInfoItem.push_back(std::make_shared<ChatInfo::UserInfoItem>(GetChild(kRow)->Copy()));
  for (std::size_t i = 0; i < curUserInfoItem.size(); ++i) {
    auto& row = *curUserInfoItem[i];
    // With five rows and three partners, rows 3 and 4 are hidden. They keep their former partner's
    // data and stay in curUserInfoItem, so the loops over it still visit them.
    row.root->SetActive(i < privateChatUserList.size());
    if (i >= privateChatUserList.size()) continue;
    const int partner = privateChatUserList[i];
    row.SetData(partner, {this, &ChatWindow::OnSelectPrivateUser}, {this, &ChatWindow::OnDelPrivateUser},
                partner == privateChatSelectUserId);
    // The selected row's name gives up 32 units of width for the bin beside it.
    constexpr int kName = 122, kNameBesideBin = 90;
    row.nameLabel->SetWidth(partner == privateChatSelectUserId ? kNameBesideBin : kName);
    row.setRedIcon();
  }
  GetChildComponent<Grid>(kView + "/Grid")->Reposition();
  auto view = GetChildComponent<ScrollView>(kView);
  constexpr std::size_t kRowsInView = 5;
  // Five partners fit without the scroll bar; the sixth brings it up.
  view->verticalBar->node->SetActive(privateChatUserList.size() > kRowsInView);
  if (!savepos) view->ResetPosition();
  ReflashPrivateChatGray();
}

// Repaints only the online state of existing rows, without a rebuild. Rows with no positive user
// number are skipped.
void ChatWindow::ReflashPrivateChatGray() {
  SCRIPTED(ChatWindow, ReflashPrivateChatGray);
  for (auto& row : curUserInfoItem)
    if (row->usersn() > 0) row->setOnline(GetUserState(row->usersn()));
}

// The player always counts as online. Somebody whose state was never reported counts as offline,
// and the contains check keeps at() from throwing for them.
bool ChatWindow::GetUserState(int sn) {
  SCRIPTED(ChatWindow, GetUserState, sn);
  return sn == RoleManager::Instance().UID() || (userOnlineList.contains(sn) && userOnlineList.at(sn));
}

// Only stores the state. A caller who wants the rows to show it must call ReflashPrivateChatGray
// afterwards; UpdateUserStateByChat does so itself.
void ChatWindow::UpdateUserState(int sn, bool online) {
  SCRIPTED(ChatWindow, UpdateUserState, sn, online);
  userOnlineList[sn] = online;
}

void ChatWindow::UpdateUserStateByChat(int sn, bool state) {
  SCRIPTED(ChatWindow, UpdateUserStateByChat, sn, state);
  // A number not yet in the map starts as false, so a first report of offline repaints nothing
  // while a first report of online does. The player's own number is turned away before the
  // exchange and gets no entry.
  if (sn != RoleManager::Instance().UID() && std::exchange(userOnlineList[sn], state) != state)
    ReflashPrivateChatGray();
}

// Use the number passed in, not privateChatSelectUserId: NewPrivateChatRecv calls this without
// having set that field.
void ChatWindow::OnSelectPrivateUser(Value sn) { SCRIPTED(ChatWindow, OnSelectPrivateUser, sn); }

void ChatWindow::OnAddUserButtonClick(Node* button) {
  SCRIPTED(ChatWindow, OnAddUserButtonClick, button);
  Qm::UIManager::OpenWindow("InviteChatWindow",
                            {MethodCallback2(this, &ChatWindow::AddNewPrivateChatCallBack)});
}

void ChatWindow::AddNewPrivateChatCallBack(Value player) {
  SCRIPTED(ChatWindow, AddNewPrivateChatCallBack, player);
  // The callback takes a general Value, so anything but a friend record is dropped before the
  // conversion.
  if (!player.Is<std::shared_ptr<Qm::FriendInfo>>()) return;
  auto chosen = player.To<Held<Qm::FriendInfo>>();
  // The partner list holds bare numbers, so the full record goes to ChatManager before the number
  // is listed.
  ChatManager::Instance().Introduce(*chosen);
  AddTempPrivateChatData(chosen->usersn);
}

// Selects the partner and puts a new one in front; one already listed keeps its place. With 7, 9
// listed, adding 4 gives 4, 7, 9, while adding 9 changes only the selection. The selection is set
// before the rebuild because the rows compare themselves with it.
void ChatWindow::AddTempPrivateChatData(int sn) {
  SCRIPTED(ChatWindow, AddTempPrivateChatData, sn);
  privateChatSelectUserId = sn;
  if (!std::ranges::count(privateChatUserList, sn))
    privateChatUserList.insert(privateChatUserList.begin(), sn);
  CreatePrivateChatNameList(true);
  OnSelectPrivateUser(sn);
}

// The order matters: the default is chosen after the erase, so it can't be the deleted partner,
// and before the rebuild, which marks the selected row. Deleting 7 from 4, 7, 9 selects 4.
void ChatWindow::OnDelPrivateUser(Value sn) {
  SCRIPTED(ChatWindow, OnDelPrivateUser, sn);
  if (!DelPrivateChatData(sn.To<int>())) return;
  TrySetDefaultSelectPrivateUser();
  CreatePrivateChatNameList(false);
  OnSelectPrivateUser(privateChatSelectUserId);
  setRedIcon();
}

bool ChatWindow::DelPrivateChatData(int sn) {
  SCRIPTED(ChatWindow, DelPrivateChatData, sn);
  ChatManager::Instance().DelPrivateChatBySn(sn);
  std::erase(privateChatUserList, sn);
  return true;
}

// Takes the front partner, or 0 for an empty list. NewPrivateChatRecv reads that 0 as nobody
// selected.
void ChatWindow::TrySetDefaultSelectPrivateUser() {
  SCRIPTED(ChatWindow, TrySetDefaultSelectPrivateUser);
  privateChatSelectUserId = privateChatUserList.empty() ? 0 : privateChatUserList.front();
}

// Enters the private channel from another one with this partner selected. It does nothing if that
// channel is already shown. Selection and rows are prepared first, then the channel button's
// handler is run as if it had been tapped.
void ChatWindow::ForwardPrivateChat(int sn) {
  SCRIPTED(ChatWindow, ForwardPrivateChat, sn);
  if (channelselidx == kPrivate) return;
  privateChatSelectUserId = sn;
  if (!std::ranges::count(privateChatUserList, sn))
    privateChatUserList.insert(privateChatUserList.begin(), sn);
  CreatePrivateChatNameList(false);
  OnChannelSwitchButtonClick(channelButton.at(kPrivate).get());
}

// Merges ChatManager's partners into the list. Each new one goes to the front, so the last of them
// ends up first: 5, 6 merged into 4 gives 6, 5, 4.
void ChatWindow::NewPrivateChatRecv() {
  SCRIPTED(ChatWindow, NewPrivateChatRecv);
  const auto before = privateChatUserList.size();
  for (int partner : ChatManager::Instance().GetPrivateUserList())
    if (!std::ranges::count(privateChatUserList, partner))
      privateChatUserList.insert(privateChatUserList.begin(), partner);
  // The loop only inserts, so an equal size means that nothing changed.
  if (privateChatUserList.size() == before) return;
  if (!privateChatSelectUserId) return OnSelectPrivateUser(privateChatUserList.front());
  CreatePrivateChatNameList(true);
}

void ChatWindow::setPrivateChatRedIcon() {
  SCRIPTED(ChatWindow, setPrivateChatRedIcon);
  setRedIcon();
  for (auto& row : curUserInfoItem) row->setRedIcon();
}

// Flips between tabs and partner list. A leftdoorstate of 0 means the tabs are in place, 1 that
// the partners are. Both slides of a pair start together and last animDuration; only the
// channelList one changes leftdoorstate.
void ChatWindow::SetUI() {
  SCRIPTED(ChatWindow, SetUI);
  if (channelselidx != kPrivate) return;
  if (leftdoorstate == 0)
    channelListOpen(), privateUserListOpen();
  else
    channelListClose(), privateUserListClose();
}

void ChatWindow::OnPrivateBackOutButtonClick(Node* button) {
  SCRIPTED(ChatWindow, OnPrivateBackOutButtonClick, button);
  // Taps during a slide are ignored, because leftdoorstate still has its old value until the slide
  // arrives and SetUI would start the same slide again.
  if (isbusy) return;
  prechannelselidx = channelselidx = kPrivate;
  SetUI();
}

// Despite its name, this moves the tabs away to make room for the partners: the upper ones slide,
// the lower ones slide and fade out. channelListClose brings them back.
void ChatWindow::channelListOpen() {
  SCRIPTED(ChatWindow, channelListOpen);
  isbusy = true;
  Tween::Fade(lowerTabs.node.get(), 0, alphaDuration);
  Tween::Move(upperTabs.node.get(), upperTabs.end, animDuration);
  const auto arrive = [this] { isbusy = false, leftdoorstate = 1; };
  Tween::Move(lowerTabs.node.get(), lowerTabs.end, animDuration).Then({this, arrive});
}

void ChatWindow::channelListClose() {
  SCRIPTED(ChatWindow, channelListClose);
  isbusy = true;
  Tween::Fade(lowerTabs.node.get(), 1, alphaDuration);
  Tween::Move(upperTabs.node.get(), upperTabs.begin, animDuration);
  const auto arrive = [this] { isbusy = false, leftdoorstate = 0; };
  Tween::Move(lowerTabs.node.get(), lowerTabs.begin, animDuration).Then({this, arrive});
}

void ChatWindow::privateUserListOpen() {
  SCRIPTED(ChatWindow, privateUserListOpen);
  isbusy = true;
  GetChild(kPanel)->SetActive(true);
  UpdateEmptyHint();  // hints at how to add a partner
  // The add button and the header stay hidden during the slide and return on arrival.
  for (auto& path : {kAdd, kHeader}) GetChild(path)->SetActive(false);
  CreatePrivateChatNameList(false);
  // Start place and alpha are set outright, since the panel is laid out at its end and would
  // otherwise have no way to travel on the first opening.
  partners.node->SetLocalPosition(partners.begin);
  partners.node->Need<Widget>()->SetAlpha(0);
  Tween::Fade(partners.node.get(), 1, alphaDuration);
  const auto arrive = [this] {
    for (auto& path : {kAdd, kHeader}) GetChild(path)->SetActive(true);
    isbusy = false;
  };
  Tween::Move(partners.node.get(), partners.end, animDuration).Then({this, arrive});
}

// The reverse of privateUserListOpen. The panel stays active until the slide arrives, or the
// movement would not be seen.
void ChatWindow::privateUserListClose() {
  SCRIPTED(ChatWindow, privateUserListClose);
  CreatePrivateChatNameList(false);
  isbusy = true;
  for (auto& path : {kAdd, kHeader}) GetChild(path)->SetActive(false);
  Tween::Fade(partners.node.get(), 0, alphaDuration);
  const auto arrive = [this] {
    GetChild(kPanel)->SetActive(false);
    UpdateEmptyHint();
    isbusy = false;
  };
  Tween::Move(partners.node.get(), partners.begin, animDuration).Then({this, arrive});
}
