/*
 * Shows one of four sections, chosen from the couple's status, the proposer and the time left for
 * the wedding room. OnRefresh does the main work: it reads coupleInfo from LoversTreeMgr, asks
 * ActiveSection for the section, and attaches or detaches the tick that updates the hours. The
 * buttons send an answer or a request, or open another window. Changes come back as
 * MA_CoupleChange, and onCoupleChange then refreshes the panel or returns to the couple panel.
 */
#include "client/couples/tree/courting_window.hpp"

#include "client/core/spans.hpp"
#include "client/couples/tree/couple_avatar.hpp"
#include "client/couples/tree/tree_panels.hpp"
#include "client/pieces/item_cell.hpp"
#include "client/pieces/item_picture.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/ui/ui_manager.hpp"

CLASS(CourtingWindow, MoveInterface);

using namespace Qm;
using enum COUPLE_STATUS;

namespace {

enum Language { kHoursLeft = 2409, kNotEngaged = 2410, kAsksYou = 2485 };
const Vector3 kRingScale{0.8f, 0.8f, 1};
// Each name is both a node below "br" and a possible result of ActiveSection. OnRefresh compares
// the two, so they must match.
constexpr const char* kStates[] = {"wait", "recheck", "create", "enter"};

std::string FullPath(const std::string& path) { return "br/" + path; }

// Returns "" before a proposal, and once married.
const char* ActiveSection(const CoupleInfo& couple, std::uint32_t secondsLeft) {
  // With 600 seconds left an engaged couple sees "enter"; with 0 it sees "create".
  if (couple.couplestatus == COUPLE_STATUS_WEDDING) return secondsLeft ? "enter" : "create";
  if (couple.couplestatus != COUPLE_STATUS_LOVER || !couple.appmarriagesn) return "";
  // appmarriagesn is the number of the one who proposed, or 0 for nobody. The proposer waits, and
  // the other one gets the section with the yes and no buttons.
  return couple.appmarriagesn == RoleManager::Instance().UID() ? "wait" : "recheck";
}

}  // namespace

CourtingWindow::CourtingWindow(Node* go, ChatInfo::ChatWindowUpdate* update)
    : MoveInterface(go, update), host(update) {
  // Hidden from the start, because OnRefresh returns before it touches the sections if there is no
  // couple or no ring.
  for (auto* state : kStates) GetChild(FullPath(state))->SetActive(false);
  OnTap("br/ButtonLeft", {this, &CourtingWindow::onBackClick});
  OnTap("br/create/ButtonCreate", {this, &CourtingWindow::onCreateRoomClick});
  OnTap("br/enter/ButtonEnter", {this, &CourtingWindow::onEnterRoomClick});
  OnTap("br/recheck/ButtonYes", {this, &CourtingWindow::onOKClick});
  OnTap("br/recheck/ButtonNo", {this, &CourtingWindow::onNOClick});
  regionMsg();
}

void CourtingWindow::regionMsg() {
  SCRIPTED(CourtingWindow, regionMsg);
  Listen(MH_LoversTree, MA_CoupleChange, {this, &CourtingWindow::onCoupleChange});
}

void CourtingWindow::unRegionMsg() {
  SCRIPTED(CourtingWindow, unRegionMsg);
  StopListening();
}

void CourtingWindow::Destroy() {
  SCRIPTED(CourtingWindow, Destroy);
  MoveInterface::Destroy();
  // The tick is attached to the host, which comes from the window's root and serves the other
  // panels too, so it has to be taken off when this panel goes.
  if (auto* ticking = host.get()) ticking->DettachUpdate({this, &CourtingWindow::RemainRoomTick});
  unRegionMsg();
}

void CourtingWindow::OnOpen() {
  SCRIPTED(CourtingWindow, OnOpen);
  MoveInterface::OnOpen();
  OnRefresh();
}

void CourtingWindow::OnClose() {
  SCRIPTED(CourtingWindow, OnClose);
  MoveInterface::OnClose();
}

void CourtingWindow::OnRefresh() {
  SCRIPTED(CourtingWindow, OnRefresh);
  MoveInterface::OnRefresh();
  auto couple = LoversTreeMgr::Ins().coupleInfo;
  if (!couple) return;
  // While the panel is busy the couple below the tree is left alone; endMoveWork selects it
  // afterwards.
  if (!isbusy() && CoupleAvatar::getSelectCoupleId() != couple->coupleid) TreePanels::ShowOwnCouple();
  if (couple->ringcode == 0) return;
  GetChildComponent<Label>("br/recheck/LabelReq")
      ->SetText(Format(Helper::GetLanguage(kAsksYou), RoleManager::Instance().SelfData()->Name));
  auto ring = ItemCell::ThingOf(couple->ringcode);
  const std::string shown = ActiveSection(*couple, roomRemainTime());
  for (std::string state : kStates) {
    // Each section has its own ring icon, so the hidden ones are filled too.
    auto icon = GetChildComponent<Image>(FullPath(state + "/ButtonRing/TextureRingIcon"));
    ItemPicture::Show(icon, ring);
    icon->MakePixelPerfect();
    icon->node->SetLocalScale(kRingScale);
    GetChild(FullPath(state))->SetActive(state == shown);
  }
  if (auto* ticking = host.get()) {
    // Detaching first keeps a single tick however often OnRefresh runs. Only "enter" has a time to
    // update.
    ticking->DettachUpdate({this, &CourtingWindow::RemainRoomTick});
    if (shown == "enter") ticking->AttachUpdate({this, &CourtingWindow::RemainRoomTick});
  }
}

void CourtingWindow::beginMoveWork() {
  SCRIPTED(CourtingWindow, beginMoveWork);
  MoveInterface::beginMoveWork();
  // On the way out no couple is selected; 0 is also what ShowOwnCouple passes when there is none.
  if (!_isenter) CoupleAvatar::selectCoupleId(0);
}

// Handles an answer that came while the panel slid in.
void CourtingWindow::endMoveWork() {
  SCRIPTED(CourtingWindow, endMoveWork);
  MoveInterface::endMoveWork();
  if (!_isenter) return;
  TreePanels::ShowOwnCoupleOrBoard();
  // LoversTreeWindow drops a switch while its panel is busy, so going back during the slide would
  // have no effect. Empty arguments give the tag ALL, which repeats the whole check now.
  onCoupleChange({});
}

std::uint32_t CourtingWindow::roomRemainTime() {
  SCRIPTED(CourtingWindow, roomRemainTime);
  auto& couple = LoversTreeMgr::Ins().coupleInfo;
  const auto now = static_cast<std::uint32_t>(Client::Instance().ServerTime());
  // The result is unsigned, so the comparison has to come first, or a time in the past would wrap
  // to a huge number. With roomtick 1000 and now 400, 600 seconds are left; from 1000 on, 0.
  return couple && now < couple->roomtick ? couple->roomtick - now : 0;
}

void CourtingWindow::RemainRoomTick(Value seconds) {
  SCRIPTED(CourtingWindow, RemainRoomTick, seconds);
  const auto left = roomRemainTime();
  // At 0, OnRefresh moves an engaged couple with a ring from "enter" to "create" and detaches this
  // tick.
  if (left == 0) return OnRefresh();
  // An hour that has begun counts as a whole one: 5400 seconds show as 2, and the last 60 as 1.
  GetChildComponent<Label>("br/enter/LabelTime")
      ->SetText(Format(Helper::GetLanguage(kHoursLeft), left / Spans::kHour + 1));
}

void CourtingWindow::onCoupleChange(Args pars) {
  SCRIPTED(CourtingWindow, onCoupleChange, pars);
  const auto tag = pars.Get<UITag>(0, UITag::ALL);
  auto couple = LoversTreeMgr::Ins().coupleInfo;
  if (!couple) return;
  // Modify concerns only the couple below the tree, so the sections stay as they are.
  if (tag == UITag::Modify && !isbusy()) TreePanels::ShowOwnCouple();
  if (tag != UITag::ALL) return;
  // Lovers without a proposer have no section here, for example after a refusal, so the player
  // returns to the couple panel.
  if (couple->couplestatus == COUPLE_STATUS_LOVER && couple->appmarriagesn == 0)
    onBackClick();
  else
    OnRefresh();
}

void CourtingWindow::onBackClick() {
  SCRIPTED(CourtingWindow, onBackClick);
  TreePanels::Show(TreePanels::kCouple);
}

void CourtingWindow::onCreateRoomClick() {
  SCRIPTED(CourtingWindow, onCreateRoomClick);
  auto& couple = LoversTreeMgr::Ins().coupleInfo;
  if (!couple || couple->couplestatus != COUPLE_STATUS_WEDDING) return TopUI::Instance().ShowTip(kNotEngaged);
  UIManager::OpenWindow("CreateWeddinRoomWindow", {ROOMKIND::ROOMKIND_WEDDING});
}

// Enters the wedding garden if the partner is in it, else reopens the player's own.
void CourtingWindow::onEnterRoomClick() {
  SCRIPTED(CourtingWindow, onEnterRoomClick);
  using enum USER_STATUS;
  using enum ROOMKIND;
  auto& couples = LoversTreeMgr::Ins();
  auto partner = couples.coupleState();
  // All three conditions must hold: the partner is in a room or a game, its kind is one of the two
  // weddings, and at least a second remains. A partner in another kind of room leads on to the
  // request below.
  if (partner && (partner->status == USER_STATUS_INROOM || partner->status == USER_STATUS_GAME) &&
      (partner->roomkind == ROOMKIND_WEDDING || partner->roomkind == ROOMKIND_VIP_WEDDING) &&
      partner->remainsec >= 1)
    return couples.EnterRoom(partner->usersn);
  if (!couples.coupleInfo) return;
  // The kind comes from the couple's data and the price is 0, since this reopens a room; a new one
  // is set up through onCreateRoomClick.
  Client::Send<CS_PacketRoomCreateReq>([&](auto& request) {
    request.roomkind = couples.coupleInfo->roomkind;
    request.price = 0;
  });
}

// Changes nothing in the panel itself. The sections follow when MA_CoupleChange reaches
// onCoupleChange.
void CourtingWindow::onOKClick() {
  SCRIPTED(CourtingWindow, onOKClick);
  LoversTreeMgr::Ins().AnswerProposal(true);
}

void CourtingWindow::onNOClick() {
  SCRIPTED(CourtingWindow, onNOClick);
  LoversTreeMgr::Ins().AnswerProposal(false);
}
