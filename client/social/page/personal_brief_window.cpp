/*
 * Shows a player's card and lets the viewer follow or unfollow that player. Opening stores the
 * player's number, makes the card transparent, requests the details and starts a timer. If _info
 * is still empty when the timer fires, a tip appears and the card closes. The follow buttons send
 * their request and change the card at once, while the server's answers go to handlers that
 * consist of their SCRIPTED line.
 */
#include "client/social/page/personal_brief_window.hpp"

#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/overlay/top_ui.hpp"

CLASS(PersonalBriefWindow, UIWindow);
FIELDS(PersonalBriefWindow, _attentionButton, _unattentionButton, _nameLabel, _cityLabel, _birthdayLabel,
       _constellLabel, _nocoupleLabel, _couplenameLabel, _levelLabel, _renqiLabel, _meiliLabel, _caifuLabel,
       _tipLabel, _headIconTex, _sn, _info);

using namespace Qm;

namespace {
constexpr int kCannotBeFound = 9108;
constexpr float kLongestWait = 10;
}  // namespace

void PersonalBriefWindow::OnInit() {
  SCRIPTED(PersonalBriefWindow, OnInit);
  UIWindow::OnInit();
  Listen<CS_PacketUserinfoDetailRes>({this, &PersonalBriefWindow::onUserInfoRes});
  Listen<CS_PacketFriendAddRes>({this, &PersonalBriefWindow::onFriendRes});
  Listen<CS_PacketFriendDelRes>({this, &PersonalBriefWindow::onFriendRes});
}

void PersonalBriefWindow::OnDestroy() {
  SCRIPTED(PersonalBriefWindow, OnDestroy);
  UIWindow::OnDestroy();
}

void PersonalBriefWindow::OnOpen(Args pars) {
  SCRIPTED(PersonalBriefWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  // Opened without an argument, the card keeps the number it had before. This must come before the
  // request, since sendMsg reads _sn.
  _sn = pars.Get(0, _sn);
  // Forgets the previous player's answer; otherwise onMsgTimeOut would take it for the new one,
  // and ShowFollowed would count on the old player's fans.
  _info = nullptr;
  auto label = [&](const std::string& name) { return GetChildComponent<Label>("mask/Label" + name); };
  _nameLabel = label("Name");
  _cityLabel = label("City");
  _birthdayLabel = label("Birthday");
  _constellLabel = label("Constell");
  _nocoupleLabel = label("NoCouple");
  _couplenameLabel = label("CoupleName");
  _levelLabel = label("Level");
  _renqiLabel = label("renqi");
  _meiliLabel = label("meili");
  _caifuLabel = label("caifu");
  _tipLabel = label("Tip");
  _headIconTex = GetChildComponent<Image>("mask/TextureHeadIcon");
  _attentionButton = GetChildComponent<Button>("mask/ButtonAttention");
  _unattentionButton = GetChildComponent<Button>("mask/ButtonUnAttention");
  OnTap("mask/ButtonAttention", {this, &PersonalBriefWindow::AddFriend});
  OnTap("mask/ButtonUnAttention", {this, &PersonalBriefWindow::DelFriend});
  OnTap("mask/ButtonClose", {this, &PersonalBriefWindow::onCloseClick});
  AskWhileOpen::Now(Root, {this, &PersonalBriefWindow::sendMsg});
  TimerManager::Instance().AddTimer(kLongestWait, {this, &PersonalBriefWindow::onMsgTimeOut});
  setShow(false);
  // Needs the two buttons looked up above. It relies on known relations only, so it does not have
  // to wait for the answer.
  setAttentionType();
}

void PersonalBriefWindow::OnClose() {
  SCRIPTED(PersonalBriefWindow, OnClose);
  // Has to name the same object and method as AddTimer did. A timer left running would call into a
  // card that is already closed, or cut short the wait of the next opening.
  TimerManager::Instance().DelTimer({this, &PersonalBriefWindow::onMsgTimeOut});
  UIWindow::OnClose();
}

void PersonalBriefWindow::sendMsg() {
  SCRIPTED(PersonalBriefWindow, sendMsg);
  Client::Send<CS_PacketUserinfoDetailReq>([&](auto& request) { request.targetsn = _sn; });
}

void PersonalBriefWindow::setShow(bool show) {
  SCRIPTED(PersonalBriefWindow, setShow, show);
  // Only the transparency changes and the node stays active, so its components go on working while
  // the card waits for its answer.
  Root->Need<Panel>()->SetAlpha(show ? 1 : 0);
}

void PersonalBriefWindow::setAttentionType() {
  SCRIPTED(PersonalBriefWindow, setAttentionType);
  auto& relations = SocialSystemMgr::Ins();
  // Neither oneself nor a blacklisted player can be followed, and then both buttons are hidden. In
  // all other cases exactly one shows, depending on IsFriend.
  const bool mayFollow = _sn != RoleManager::Instance().UID() && !relations.IsBlack(_sn);
  _attentionButton->node->SetActive(mayFollow && !relations.IsFriend(_sn));
  _unattentionButton->node->SetActive(mayFollow && relations.IsFriend(_sn));
}

// Shows the change without waiting for the answer.
void PersonalBriefWindow::ShowFollowed(bool followed) {
  // The buttons follow the argument instead of asking SocialSystemMgr, whose list may not have
  // changed yet. They switch even before the details have come; only the fan count needs them.
  _attentionButton->node->SetActive(!followed);
  _unattentionButton->node->SetActive(followed);
  if (!_info || !_info->baseinfo) return;
  // A reference into the stored answer, so repeated taps build on each other: 41 fans become 42
  // after following and 41 again after unfollowing. The sum is made in 64 bits and then clamped,
  // so a count at the int limit does not overflow.
  int& fans = _info->baseinfo->myfan_cnt;
  fans = ClampToInt(std::int64_t{fans} + (followed ? 1 : -1));
  GetChildComponent<Label>("mask/other/LabelFansNum")->SetText(std::to_string(fans));
}

void PersonalBriefWindow::AddFriend() {
  SCRIPTED(PersonalBriefWindow, AddFriend);
  SocialSystemMgr::Ins().SendAddFriendtReq(_sn);
  ShowFollowed(true);
}

void PersonalBriefWindow::DelFriend() {
  SCRIPTED(PersonalBriefWindow, DelFriend);
  SocialSystemMgr::Ins().SendDelFriendtReq(_sn);
  ShowFollowed(false);
}

void PersonalBriefWindow::onCloseClick(Node* game) {
  SCRIPTED(PersonalBriefWindow, onCloseClick, game);
  UIManager::CloseWindow(Name());
}

void PersonalBriefWindow::onMsgTimeOut(Args pars) {
  SCRIPTED(PersonalBriefWindow, onMsgTimeOut, pars);
  // An answer that came in time makes the timer harmless: the card stays open.
  if (_info) return;
  TopUI::Instance().ShowTip(kCannotBeFound);
  UIManager::CloseWindow(Name());
}

// There is no C++ step that stores the answer. The script has to set _info before the timer fires,
// or onMsgTimeOut closes the card although the player was found.
void PersonalBriefWindow::onUserInfoRes(const Bytes& stream) {
  SCRIPTED(PersonalBriefWindow, onUserInfoRes, stream);
}
void PersonalBriefWindow::onFriendRes(const Bytes& stream) {
  SCRIPTED(PersonalBriefWindow, onFriendRes, stream);
}
