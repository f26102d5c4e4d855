/*
 * Shows friendship points on three boards, daily tasks, gifts and ranking, of which one at a time
 * is visible. Opening the window asks the server for the quest data and the red dot. The answer is
 * kept in the fields, and the board of the open tab is filled from them, as it is again at a later
 * tab change. Until that answer arrives isKnown keeps the boards hidden, so stale or empty data is
 * not shown.
 */
#include "client/social/friends/friend_ship_window.hpp"

#include "client/model/items/reward_tip.hpp"
#include "client/protocol/messages/invitations.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/overlay/top_ui.hpp"

CLASS(FriendShipWindow, UIWindow);
FIELDS(FriendShipWindow, _perDayTaskIds, _perDayTaskProcess, _giftGotIds, _myFriendShipPoint, rankLst,
       OriPerDayPos, OriGiftPos, OriRankPos);

using namespace Qm;

namespace {
constexpr float kListOffset = 77;  // initial offset of the task and reward panels
}

void FriendShipWindow::OnInit() {
  SCRIPTED(FriendShipWindow, OnInit);
  Listen<CS_PacketFriendQuestInfoRes>({this, &FriendShipWindow::OnGotFriendShipQuestInfoRes});
  Listen<CS_PacketFriendQuestGetRes>({this, &FriendShipWindow::OnGotRewardRes});
  Listen<CS_PacketRedPointRes>({this, &FriendShipWindow::OnRedDotRes});
}

void FriendShipWindow::OnDestroy() {
  SCRIPTED(FriendShipWindow, OnDestroy);
  StopListening();
}

void FriendShipWindow::OnOpen(Args pars) {
  SCRIPTED(FriendShipWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  TopUI::Instance().Show({TopName::Riches, TopName::Tip});
  // Data from an earlier opening may still be in the fields, so the boards stay hidden until a new
  // answer comes.
  isKnown = false;
  InitElement();
  AskWhileOpen::EachDay(Root, {this, &FriendShipWindow::RequestInfo});
  AskWhileOpen::Now(Root, {this, &FriendShipWindow::RequestRedDot});
}

Toggle& FriendShipWindow::Tab(const std::string& name) {
  return *GetChildComponent<Toggle>("mask/left/Grid/" + name);
}

void FriendShipWindow::InitElement() {
  SCRIPTED(FriendShipWindow, InitElement);
  // Read before the tab handlers are attached, because ShowBoard moves the panels back to these
  // places.
  OriPerDayPos = GetChild("mask/Boards/perDay/Panel")->LocalPosition();
  OriGiftPos = GetChild("mask/Boards/Gift/Panel")->LocalPosition();
  OriRankPos = GetChild("mask/Boards/Rank/Panel")->LocalPosition();
  tasks = std::make_shared<FriendShipPerDayTask>(GetChild("mask/Boards/perDay"));
  gifts = std::make_shared<FriendShipGift>(GetChild("mask/Boards/Gift"));
  ranking = std::make_shared<FriendShipRank>(GetChild("mask/Boards/Rank"));
  Tab("perDay").AddChange({this, &FriendShipWindow::onPerDaySel});
  Tab("gift").AddChange({this, &FriendShipWindow::onGiftSel});
  Tab("rank").AddChange({this, &FriendShipWindow::onRankSel});
  OnTap("mask/ButtonClose", {this, &FriendShipWindow::onCloseClick});
}

void FriendShipWindow::RequestInfo() {
  SCRIPTED(FriendShipWindow, RequestInfo);
  Client::Send<CS_PacketFriendQuestInfoReq>();
}

void FriendShipWindow::RequestRedDot() {
  SCRIPTED(FriendShipWindow, RequestRedDot);
  // The answer comes back to OnRedDotRes, which looks for the same point.
  Client::Send<CS_PacketRedPointReq>([](auto& request) { request.point = REDPOINT::REDPOINT_FRIENDPOINT; });
}

void FriendShipWindow::onCloseClick(Node* go) {
  SCRIPTED(FriendShipWindow, onCloseClick, go);
  UIManager::ReturnOpenWindow();
}

// Puts the board's list back at its start, then shows that board and hides the others. Position
// and clip offset are set together, since scrolling moves both and the list would otherwise be cut
// in the wrong place. While isKnown is false even the chosen board stays hidden.
void FriendShipWindow::ShowBoard(ChildWindow& board, Vector3 position, float clipOffset) {
  auto panel = board.GetChildComponent<Panel>("Panel");
  panel->node->SetLocalPosition(position);
  panel->SetClipOffset({0, clipOffset});
  for (auto* each : std::initializer_list<ChildWindow*>{&*tasks, &*gifts, &*ranking})
    each->m_Root->SetActive(isKnown && each == &board);
}

void FriendShipWindow::onPerDaySel() {
  SCRIPTED(FriendShipWindow, onPerDaySel);
  // The handler is also called for tabs that are not open, as after an answer, and must not bring
  // up their boards.
  if (!Tab("perDay").Value()) return;
  ShowBoard(*tasks, OriPerDayPos, kListOffset);
  tasks->SetData(_perDayTaskIds, _perDayTaskProcess, true);
}

void FriendShipWindow::onGiftSel() {
  SCRIPTED(FriendShipWindow, onGiftSel);
  if (!Tab("gift").Value()) return;
  ShowBoard(*gifts, OriGiftPos, kListOffset);
  gifts->SetData(_giftGotIds, _myFriendShipPoint, true);
}

void FriendShipWindow::onRankSel() {
  SCRIPTED(FriendShipWindow, onRankSel);
  if (!Tab("rank").Value()) return;
  ShowBoard(*ranking, OriRankPos, 0);
  ranking->SetData(_myFriendShipPoint, rankLst, true);
}

void FriendShipWindow::OnGotFriendShipQuestInfoRes(const Bytes& stream) {
  SCRIPTED(FriendShipWindow, OnGotFriendShipQuestInfoRes, stream);
  auto info = Message::Read<CS_PacketFriendQuestInfoRes>(stream);
  _perDayTaskProcess = info->process;
  _perDayTaskIds = info->questid;
  _myFriendShipPoint = info->mypoint;
  _giftGotIds = info->gotrewardid;
  rankLst = info->friendinfo;
  // Set before the tab handlers run, as ShowBoard would otherwise hide the board they fill.
  isKnown = true;
  // Listening starts in OnInit but the boards are made in OnOpen, so an answer can come before
  // there is one to fill.
  if (!tasks) return;
  onPerDaySel();  // each returns unless its tab is open
  onGiftSel();
  onRankSel();
}

void FriendShipWindow::OnGotRewardRes(const Bytes& stream) {
  SCRIPTED(FriendShipWindow, OnGotRewardRes, stream);
  auto answer = Message::Read<CS_PacketFriendQuestGetRes>(stream);
  if (!Helper::CheckServerErrorCode(answer->res)) return;
  // The reward is recorded here, so the gift board can be refilled without asking for the quest
  // data again.
  _giftGotIds.push_back(answer->id);
  ShowRewardTip();
  if (gifts) gifts->SetData(_giftGotIds, _myFriendShipPoint, false);
  // The reward just taken may have been the last one waiting, so the server is asked whether the
  // dot stays.
  RequestRedDot();
}

void FriendShipWindow::OnRedDotRes(const Bytes& stream) {
  SCRIPTED(FriendShipWindow, OnRedDotRes, stream);
  auto answer = Message::Read<CS_PacketRedPointRes>(stream);
  if (answer->point == REDPOINT::REDPOINT_FRIENDPOINT)
    GetChild("mask/left/Grid/gift/redDot")->SetActive(answer->bNew);
}
