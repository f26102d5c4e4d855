/*
 * Shows the weddings that can be visited and the button that leads to them. Both windows read the
 * one list kept by LoversTreeMgr and refresh when a MA_CoupleChange message carries the
 * WeddingRoom tag. A tap on a row's enter button goes from the row through the callback handed
 * over in setUI to OnElementClick, which asks to join the room and registers the way back to the
 * tree. Rows refer to weddings by index, so an index counts only for the list as it stands at that
 * moment.
 */
#include "client/couples/wedding/wedding_room_list.hpp"

#include "client/core/helper.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/protocol/records/couples.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/scene/work_lead.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(WeddingRoomList, ListWindow);
FIELDS(WeddingRoomList, tableScrollView);
CLASS(WeddingRoomList::Element, TableView::ElementBase);
FIELDS(WeddingRoomList::Element, _elementClick, _packetWeddingRoomInfo, _indexLabel, _lockSprite, _nameLabel,
       _enterButton);
CLASS(WeddingRoomListEnter, UIWindow);
FIELDS(WeddingRoomListEnter, _robRedPacket);

using namespace Qm;

namespace {

auto& Weddings() { return LoversTreeMgr::Ins().weddingRoomInfoList; }
// The size is tested first because reading argument 0 needs at least one argument.
bool IsWeddingListUpdate(const Args& pars) {
  return pars.size() > 0 && pars.Get<UITag>(0) == UITag::WeddingRoom;
}

// Returns early if the tree is already open, so that the hover windows are closed only when it
// really has to be opened.
void OpenTree() {
  if (UIManager::GetWindow("LoversTreeWindow")) return;
  UIManager::CloseAllHoverWindow();
  UIManager::OpenWindow("LoversTreeWindow");
}

}  // namespace

void WeddingRoomList::OnInit() {
  SCRIPTED(WeddingRoomList, OnInit);
  Listen(MH_LoversTree, MA_CoupleChange, {this, &WeddingRoomList::onCoupleChange});
}
void WeddingRoomList::OnDestroy() {
  SCRIPTED(WeddingRoomList, OnDestroy);
  StopListening();
}

void WeddingRoomList::OnOpen(Args pars) {
  SCRIPTED(WeddingRoomList, OnOpen, pars);
  ListWindow::OnOpen(pars);
  tableScrollView = std::make_shared<TableView::TableScrollView<Element>>(
      GetChild("Mask/Scroll View/Container/Element"), this);
  tableScrollView->setProgressBar(GetChildComponent<ScrollBar>("Mask/Scroll Bar"));
  // Entries are identified by couple id, since a row number can stand for another wedding after
  // the list changes.
  tableScrollView->KnowEntriesBy([](int slot) { return Weddings().at(slot)->coupleid; });
  OnTap("Mask/ButtonClose", {this, &WeddingRoomList::OnCloseClick});
  setUI();
}

void WeddingRoomList::setUI() {
  SCRIPTED(WeddingRoomList, setUI);
  // The callback given here reaches each row as extParam 0, where Element::update picks it up.
  tableScrollView->Refill(static_cast<int>(Weddings().size()),
                          {elementClick(this, &WeddingRoomList::OnElementClick)});
}

void WeddingRoomList::onCoupleChange(Args pars) {
  SCRIPTED(WeddingRoomList, onCoupleChange, pars);
  // Listening starts in OnInit but the table is made in OnOpen, so a message in between finds no
  // table and is ignored.
  if (IsWeddingListUpdate(pars) && tableScrollView) setUI();
}

void WeddingRoomList::OnCloseClick() {
  SCRIPTED(WeddingRoomList, OnCloseClick);
  UIManager::CloseWindow(Name(), true);
}

void WeddingRoomList::OnElementClick(int slot) {
  SCRIPTED(WeddingRoomList, OnElementClick, slot);
  // The list may have become shorter since the row was drawn, so an index beyond its end is
  // dropped.
  if (slot < 0 || slot >= std::ssize(Weddings())) return;
  // A copy of the entry, not a reference into the list, because the check below uses it later,
  // when the list may have changed.
  const auto wedding = Weddings()[static_cast<std::size_t>(slot)];
  GameNetHandler::Instance().GoToPlayerRoom(std::vector<int>{wedding->creatersn, wedding->couplesn});
  UIManager::CloseWindow(Name(), true);
  // Gives 1 if the current room has this wedding's number and the channel matches too, otherwise
  // -1. The room is tested first, as RoomInfo is read through it.
  WorkLead::StepIsFinish isThere = [wedding] {
    const auto& room = Room::CurrentRoom();
    return room && RoleManager::Instance().Channel == wedding->channelno &&
                   room->RoomInfo->roomno == wedding->roomno
               ? 1
               : -1;
  };
  // Entering the room is paired with the check above, and the later return to the world with
  // OpenTree.
  WorkLead::WorkLeadPack::AddWorkLead(
      {WorkLead::Step::Enter_Room, isThere, WorkLead::Step::Enter_World, MethodCallback1(OpenTree)})
      ->AutoDestroy();
}

void WeddingRoomList::Element::reset() { SCRIPTED(WeddingRoomList::Element, reset); }

void WeddingRoomList::Element::setObject(Node* o) {
  SCRIPTED(WeddingRoomList::Element, setObject, o);
  ElementBase::setObject(o);
  _indexLabel = Helper::GetElement<Label>(o, "LabelIndex");
  _lockSprite = o->Find("SpriteLock");
  _nameLabel = Helper::GetElement<Label>(o, "LabelName");
  _enterButton = o->Find("ButtonEnter");
  Listener::Get(o)->SetClick([row = Ref(this)](Node*) { row->OnBgClick(); });
  Listener::Get(_enterButton.get())->SetClick([row = Ref(this)](Node*) { row->OnEnterClick(); });
  reset();
}

// Reads the callback and the wedding anew on each call, going by the row's present slot. A slot
// beyond the end of the list makes at() throw.
void WeddingRoomList::Element::update() {
  SCRIPTED(WeddingRoomList::Element, update);
  constexpr int kShownDigits = 1000;
  _elementClick = extParam.Get<elementClick>(0);
  _packetWeddingRoomInfo = Weddings().at(static_cast<std::size_t>(slot));
  const auto& wedding = *_packetWeddingRoomInfo;
  // Shows the last three digits, padded with zeros: room 12045 gives 45 and is shown as 045.
  _indexLabel->SetText(Format("{0:000}", wedding.roomno % kShownDigits));
  _lockSprite->SetActive(wedding.passwd);
  _nameLabel->SetText(Format("{0}\n{1}", wedding.creaternick, wedding.couplenick));
}

void WeddingRoomList::Element::OnBgClick() { SCRIPTED(WeddingRoomList::Element, OnBgClick); }
void WeddingRoomList::Element::OnEnterClick() {
  SCRIPTED(WeddingRoomList::Element, OnEnterClick);
  if (_elementClick) _elementClick(slot);
}

// The button beside the tree

void WeddingRoomListEnter::OnInit() {
  SCRIPTED(WeddingRoomListEnter, OnInit);
  Listen(MH_LoversTree, MA_CoupleChange, {this, &WeddingRoomListEnter::onCoupleChange});
}
void WeddingRoomListEnter::OnDestroy() {
  SCRIPTED(WeddingRoomListEnter, OnDestroy);
  StopListening();
}

void WeddingRoomListEnter::OnOpen(Args pars) {
  SCRIPTED(WeddingRoomListEnter, OnOpen, pars);
  _robRedPacket = GetChild("robRedPacket");
  OnTap("robRedPacket/BottomLeft/Button", {this, &WeddingRoomListEnter::OnRobRedPacketClick});
  // Sets the first state here, because onCoupleChange skips messages that come before the node is
  // known.
  _robRedPacket->SetActive(LoversTreeMgr::Ins().hasWeddingRoom());
}
void WeddingRoomListEnter::OnClose() {
  SCRIPTED(WeddingRoomListEnter, OnClose);
  UIWindow::OnClose();
}

void WeddingRoomListEnter::onCoupleChange(Args pars) {
  SCRIPTED(WeddingRoomListEnter, onCoupleChange, pars);
  if (IsWeddingListUpdate(pars) && _robRedPacket)
    _robRedPacket->SetActive(LoversTreeMgr::Ins().hasWeddingRoom());
}

void WeddingRoomListEnter::OnRobRedPacketClick() {
  SCRIPTED(WeddingRoomListEnter, OnRobRedPacketClick);
  constexpr int kNoWedding = 9177, kBoard = 0, kWeddingPage = 1;
  // Asked again at the tap, since the list may have emptied while the button was still visible.
  if (!LoversTreeMgr::Ins().hasWeddingRoom()) return TopUI::Instance().ShowTip(kNoWedding);
  ClientMsgDispatcher::Instance().Dispatch(MH_LoversTree, MA_Show, {kBoard, kWeddingPage});
}
