/*
 * Shows three boards behind tabs: all couples, friends and weddings. The first two fill page by
 * page from Bags, whose requests are answered in onBlessListRes; weddings come from LoversTreeMgr
 * and are polled on the host's updates. Rows pass through Fill to their list, and a clicked row's
 * couple goes to CoupleAvatar. Clicks also save the slot and scroll position outside the panel
 * object, so a new panel can return there until ForgetPlace clears them. Periodic reloads gather
 * pages in a second Bag, renewed, which replaces the list when complete.
 */
#include "client/couples/tree/couple_rank_window.hpp"

#include "client/couples/tree/couple_avatar.hpp"
#include "client/couples/tree/tree_panels.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/protocol/messages/blessings.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/left_windows.hpp"
#include "engine/base/plain_records.hpp"

CLASS(CoupleRankWindow, MoveInterface);
FIELDS(CoupleRankWindow, holdpos, showcouple, showwedding, showfriend, curcouplePos, curfriendPos,
       curweddingPos, _coupleBlessInfos, _friendBlessInfos);
RECORD(CoupleRankWindow::Bag);
KNOWN_AS(CoupleRankWindow::Bag, "AdditiveMediaBag");
RECORD_METHODS(CoupleRankWindow::Bag, SendMsg, NewPageReach, data, isrecvfinish, reset, AddDataToBegin,
               AddDataToEnd);

using namespace Qm;

namespace {

constexpr int kOfFriends = 0, kOfAll = 1;  // request types
constexpr int kSingle = 2482;
const AccountChangeCleanup kPlace(&CoupleRankWindow::ForgetPlace);
// Indexed by Board: ShowBoard compares these positions with its values, so the order has to match
// that enum.
constexpr const char* kBoards[] = {"br/boardzhufu", "br/boardxingfu", "br/boardhaoyou"};

template <class Cell>
std::shared_ptr<TableView::TableScrollView<Cell>> MakeList(ChildWindow& panel, const std::string& board) {
  auto list = std::make_shared<TableView::TableScrollView<Cell>>(
      panel.GetChild(board + "/Scroll View/Container/element"));
  list->setProgressBar(panel.GetChildComponent<ProgressBar>(board + "/Scroll Bar"));
  return list;
}

std::int64_t CoupleIdOf(const CoupleRankWindow::Couple& couple) { return couple->coupleid; }

// Decides whether a reload redraws the list: a change in another field of the record goes
// unnoticed. std::tie holds references, so the compared values aren't copied.
bool HaveSameContent(const CoupleRankWindow::Couple& one, const CoupleRankWindow::Couple& other) {
  auto look = [](const CoupleBlessInfo& line) {
    return std::tie(line.coupleid, line.bless, line.couple->name, line.couple->malelevel,
                    line.couple->femalelevel);
  };
  return look(*one) == look(*other);
}

// Saves a changed selection, for when the panel reopens.
template <class List>
void SaveSelection(List& list, int slot, int& selected, CoupleRankWindow::Place& place) {
  // exchange stores the new slot and returns the old one. Going from 0 to 4 repaints the cells and
  // saves the scroll position; clicking 4 again ends here, which keeps the place from being
  // overwritten when Fill repeats the click.
  if (std::exchange(selected, slot) == slot) return;
  for (auto* cell : list.GetAllElement()) cell->setSelect();
  CoupleRankWindow::holdpos = true;
  place = list.GetProgress();
}

}  // namespace

CoupleRankWindow::CoupleRankWindow(Node* go, ChatInfo::ChatWindowUpdate* update)
    : MoveInterface(go, update),
      _coupleBlessInfos(
          std::make_shared<Bag>(OnIntChange(this, &CoupleRankWindow::SendBlessMsg), nullptr, &CoupleIdOf)),
      _friendBlessInfos(
          std::make_shared<Bag>(OnIntChange(this, &CoupleRankWindow::SendFriendMsg), nullptr, &CoupleIdOf)),
      host(update),
      _zhufuselect(GetChildComponent<Toggle>("br/top/Togglezhufu")),
      _xingfuselect(GetChildComponent<Toggle>("br/top/Togglexingfu")),
      _haoyouselect(GetChildComponent<Toggle>("br/top/Togglehaoyou")),
      _blesscells(MakeList<BlessCell>(*this, kBoards[kBlessed])),
      _friendcells(MakeList<FriendCell>(*this, kBoards[kFriends])),
      _weddingRoomcells(MakeList<WeddingRoomCell>(*this, kBoards[kWeddings])) {
  // Rows are known by couple id rather than slot, since a reload can move a couple to another
  // slot.
  _blesscells->KnowEntriesBy({this, [this](int slot) { return updateBlessCell(slot)->coupleid; }});
  _friendcells->KnowEntriesBy({this, [this](int slot) { return updateFriendCell(slot)->coupleid; }});
  _weddingRoomcells->KnowEntriesBy(
      {this, [this](int slot) { return updateWeddingRoomCell(slot)->coupleid; }});
  _blesscells->enterbottomdownEvent = {this, &CoupleRankWindow::BlessBoardEnterBottom};
  _friendcells->enterbottomdownEvent = {this, &CoupleRankWindow::FriendBoardEnterBottom};
  // The handlers test their toggle's value first, so a change to off does nothing.
  _zhufuselect->SetChange({this, &CoupleRankWindow::onBlessSelect});
  _haoyouselect->SetChange({this, &CoupleRankWindow::onFriendSelect});
  _xingfuselect->SetChange({this, &CoupleRankWindow::onWeddingRoomSelect});
  OnTap("br/bottom/ButtonLoveLetter", {this, &CoupleRankWindow::onMyLetterClick});
  OnTap("br/bottom/ButtonConfess", {this, &CoupleRankWindow::onConfessionClick});
  OnTap("br/bottom/ButtonToMyLoveTree", {this, &CoupleRankWindow::onGoMyCoupleClick});
  OnTap("br/bottom/ButtonToMyLoveTree2", {this, &CoupleRankWindow::onGoMyCoupleClick});
  regionMsg();
  for (auto* board : kBoards) GetChild(board)->SetActive(true);
  if (update) update->AttachUpdate({this, &CoupleRankWindow::sendRoomListMsg});
}

CoupleRankWindow::~CoupleRankWindow() = default;

void CoupleRankWindow::regionMsg() {
  SCRIPTED(CoupleRankWindow, regionMsg);
  Listen<CS_PacketBlessListRes>({this, &CoupleRankWindow::onBlessListRes});
  Listen<CS_PacketBlessRes>({this, &CoupleRankWindow::onCoupleBlessRes});
  Listen(MH_LoversTree, MA_CoupleChange, {this, &CoupleRankWindow::onCoupleChange});
  Listen(MH_LoversTree, MA_SetCurrent, {this, &CoupleRankWindow::onSwitchPanel});
}

void CoupleRankWindow::unRegionMsg() {
  SCRIPTED(CoupleRankWindow, unRegionMsg);
  StopListening();
}

void CoupleRankWindow::Destroy() {
  SCRIPTED(CoupleRankWindow, Destroy);
  MoveInterface::Destroy();
  unRegionMsg();
  _blesscells->Destroy();
  _friendcells->Destroy();
  _weddingRoomcells->Destroy();
  // The host can be null by now, hence the check. Detaching names the same object and method as
  // the constructor's AttachUpdate; left attached, the poll would go on calling a destroyed panel.
  if (auto* ticking = host.get()) ticking->DettachUpdate({this, &CoupleRankWindow::sendRoomListMsg});
  for (auto& tab : {_zhufuselect, _xingfuselect, _haoyouselect})
    tab->SetGroup(0);  // leaves the group, which the next panel uses
}

void CoupleRankWindow::OnOpen() {
  SCRIPTED(CoupleRankWindow, OnOpen);
  MoveInterface::OnOpen();
  OnRefresh();
  // Both handlers are called, but each returns unless its own tab is on, so a hidden list isn't
  // asked for.
  AskWhileOpen::Again(m_Root, {this, [this] {  // weddings are polled anyway
                                 onBlessSelect();
                                 onFriendSelect();
                               }});
  AskWhileOpen::Often(m_Root, {this, &CoupleRankWindow::ReloadList});
  // Returning to a saved place uses the same message as a switch from elsewhere, handled by
  // onSwitchPanel. ShowBoard sets one flag and clears the other two, so the order of the tests
  // doesn't matter.
  if (!holdpos || !(showcouple || showwedding || showfriend)) return;
  const int board = showcouple ? kBlessed : showwedding ? kWeddings : kFriends;
  ClientMsgDispatcher::Instance().Dispatch(MH_LoversTree, MA_SetCurrent, {board});
}

void CoupleRankWindow::OnClose() {
  SCRIPTED(CoupleRankWindow, OnClose);
  MoveInterface::OnClose();
}

void CoupleRankWindow::OnRefresh() {
  SCRIPTED(CoupleRankWindow, OnRefresh);
  MoveInterface::OnRefresh();
  setConfessNum();
  // Shows the letter button to singles only, and the page button for couples only.
  const bool isSingle = !RoleManager::Instance().SelfData()->CoupleID;
  GetChild("br/bottom/ButtonConfess")->SetActive(isSingle);
  for (auto* part : {"br/bottom/ButtonToMyLoveTree", "br/bottom/ButtonToMyLoveTree2"})
    GetChild(part)->SetActive(!isSingle);
}

void CoupleRankWindow::beginMoveWork() {
  SCRIPTED(CoupleRankWindow, beginMoveWork);
  MoveInterface::beginMoveWork();
  if (!_isenter) CoupleAvatar::selectCoupleId(0);
}

void CoupleRankWindow::endMoveWork() {
  SCRIPTED(CoupleRankWindow, endMoveWork);
  MoveInterface::endMoveWork();
  if (!_isenter) return;
  // onWeddingRoomSelect refuses while the panel is busy, so a wedding tab chosen earlier is served
  // here. onBlessSelect returns unless its tab is on, which leaves an open friends board
  // untouched.
  if (_xingfuselect->Value())
    onWeddingRoomSelect();
  else
    onBlessSelect();
}

// Resets the slots along with the positions, as a slot above 0 would make the next list request
// pages until that row is in.
void CoupleRankWindow::ForgetPlace() {
  SCRIPTED_STATIC(CoupleRankWindow, ForgetPlace);
  holdpos = false;
  curcouplePos = curfriendPos = curweddingPos = std::nullopt;
  BlessCell::selectslot = FriendCell::friendselectslot = WeddingRoomCell::_selectslot = 0;
}

// The boards

// Scales hidden boards to nothing but keeps them active, for their scroll positions.
void CoupleRankWindow::ShowBoard(Board shown) {
  // Drops a reload in progress: its pages are meant for the board being left, and ReloadList
  // starts nothing while a copy is waiting.
  renewed = std::nullopt;
  for (int board = 0; board < std::ssize(kBoards); ++board)
    GetChild(kBoards[board])->SetLocalScale(Vector3(board == shown ? 1 : 0));
  showcouple = shown == kBlessed;
  showwedding = shown == kWeddings;
  showfriend = shown == kFriends;
}

// Clears the old rows and selection before sending the request. With the avatar at 0,
// ShowReceivedList can pick a couple when the answer comes; with _weddingroomselectid at 0, a
// later wedding update can pick the first wedding again.
void CoupleRankWindow::onBlessSelect() {
  SCRIPTED(CoupleRankWindow, onBlessSelect);
  if (!_zhufuselect->Value()) return;
  ShowBoard(kBlessed);
  _coupleBlessInfos->reset();
  CoupleAvatar::selectCoupleId(0);
  setBlessUI(false);
  _coupleBlessInfos->SendMsg();
  _weddingroomselectid = 0;
}

void CoupleRankWindow::onFriendSelect() {
  SCRIPTED(CoupleRankWindow, onFriendSelect);
  if (!_haoyouselect->Value()) return;
  ShowBoard(kFriends);
  // Hidden until ShowReceivedList finds no rows and no awaited page, so a list that is still
  // loading doesn't look empty.
  GetChild("br/boardhaoyou/no")->SetActive(false);
  _friendBlessInfos->reset();
  CoupleAvatar::selectCoupleId(0);
  setFriendUI(false);
  _friendBlessInfos->SendMsg();
  _weddingroomselectid = 0;
}

void CoupleRankWindow::onWeddingRoomSelect() {
  SCRIPTED(CoupleRankWindow, onWeddingRoomSelect);
  // Nothing is lost by returning during a move, as endMoveWork calls this again.
  if (isbusy() || !_xingfuselect->Value()) return;
  ShowBoard(kWeddings);
  auto& weddings = LoversTreeMgr::Ins().weddingRoomInfoList;
  CoupleAvatar::selectCoupleId(weddings.empty() ? 0 : weddings[0]->coupleid);
  setWeddingRoomUI(false);
}

void CoupleRankWindow::SelectInNextFrame(void (CoupleRankWindow::*step)(Value)) {
  // The step runs on a later host update and detaches itself there. Without a host the switch is
  // dropped.
  if (auto* ticking = host.get()) ticking->AttachUpdate({this, step});
}

void CoupleRankWindow::onSwitchPanel(Args pars) {
  SCRIPTED(CoupleRankWindow, onSwitchPanel, pars);
  if (!pars.size()) return;
  const int board = pars.Get<int>(0);
  SelectInNextFrame(board == kBlessed   ? &CoupleRankWindow::setBlessSelect
                    : board == kFriends ? &CoupleRankWindow::setFriendSelect
                                        : &CoupleRankWindow::setWeddingRoomSelect);
}

void CoupleRankWindow::setBlessSelect(Value seconds) {
  SCRIPTED(CoupleRankWindow, setBlessSelect, seconds);
  _zhufuselect->SetValue(true);
  // Without detaching, this would turn the tab back on at each later update.
  if (auto* ticking = host.get()) ticking->DettachUpdate({this, &CoupleRankWindow::setBlessSelect});
}

void CoupleRankWindow::setFriendSelect(Value seconds) {
  SCRIPTED(CoupleRankWindow, setFriendSelect, seconds);
  _haoyouselect->SetValue(true);
  if (auto* ticking = host.get()) ticking->DettachUpdate({this, &CoupleRankWindow::setFriendSelect});
}

void CoupleRankWindow::setWeddingRoomSelect(Value seconds) {
  SCRIPTED(CoupleRankWindow, setWeddingRoomSelect, seconds);
  _xingfuselect->SetValue(true);
  if (auto* ticking = host.get()) ticking->DettachUpdate({this, &CoupleRankWindow::setWeddingRoomSelect});
}

// Selects the row again, since its couple may have changed.
void CoupleRankWindow::Fill(TableView::ScrollList& list, std::size_t rows, Args cells, bool save,
                            const Place& held, int selected, bool isShown) {
  const auto place = list.GetProgress();
  const int count = static_cast<int>(rows);
  list.setData(count, cells);
  // A saved place counts once its row is loaded: slot 12 isn't restored with 10 rows, but is with
  // 20. If save is set, the present scroll position wins.
  const bool comesBack = holdpos && held && selected < count;
  if (save)
    list.SetProgress(place);
  else if (comesBack)
    list.SetProgress(*held);
  // Index 1 must hold the click handler, as all three callers arrange. The slot equals the saved
  // one, so this click updates the avatar without saving the place again. A hidden board must not
  // click, or it would take over the avatar.
  if (comesBack && isShown) cells.Get<OnIntChange>(1)(selected);
}

void CoupleRankWindow::setBlessUI(bool save) {
  SCRIPTED(CoupleRankWindow, setBlessUI, save);
  Fill(*_blesscells, _coupleBlessInfos->data().size(),
       {Callback<Couple(int)>(this, &CoupleRankWindow::updateBlessCell),
        OnIntChange(this, &CoupleRankWindow::BlessClick)},
       save, curcouplePos, BlessCell::selectslot, showcouple);
}

void CoupleRankWindow::setFriendUI(bool save) {
  SCRIPTED(CoupleRankWindow, setFriendUI, save);
  Fill(*_friendcells, _friendBlessInfos->data().size(),
       {Callback<Couple(int)>(this, &CoupleRankWindow::updateFriendCell),
        OnIntChange(this, &CoupleRankWindow::FriendClick)},
       save, curfriendPos, FriendCell::friendselectslot, showfriend);
}

void CoupleRankWindow::setWeddingRoomUI(bool save) {
  SCRIPTED(CoupleRankWindow, setWeddingRoomUI, save);
  const auto rows = LoversTreeMgr::Ins().weddingRoomInfoList.size();
  Fill(*_weddingRoomcells, rows,
       {Callback<Wedding(int)>(this, &CoupleRankWindow::updateWeddingRoomCell),
        OnIntChange(this, &CoupleRankWindow::WeddingRoomClick),
        OnIntChange(this, &CoupleRankWindow::WeddingRoomEnter)},
       save, curweddingPos, WeddingRoomCell::_selectslot, showwedding);
  GetChild("br/boardxingfu/no")->SetActive(rows == 0);
}

CoupleRankWindow::Couple CoupleRankWindow::updateBlessCell(int slot) {
  SCRIPTED(CoupleRankWindow, updateBlessCell, slot);
  // at() throws std::out_of_range for a slot outside the list; a negative slot becomes a huge
  // index and fails the same way.
  return _coupleBlessInfos->data().at(static_cast<std::size_t>(slot));
}

CoupleRankWindow::Couple CoupleRankWindow::updateFriendCell(int slot) {
  SCRIPTED(CoupleRankWindow, updateFriendCell, slot);
  return _friendBlessInfos->data().at(static_cast<std::size_t>(slot));
}

CoupleRankWindow::Wedding CoupleRankWindow::updateWeddingRoomCell(int slot) {
  SCRIPTED(CoupleRankWindow, updateWeddingRoomCell, slot);
  return LoversTreeMgr::Ins().weddingRoomInfoList.at(static_cast<std::size_t>(slot));
}

void CoupleRankWindow::BlessClick(int slot) {
  SCRIPTED(CoupleRankWindow, BlessClick, slot);
  CoupleAvatar::selectCoupleId(updateBlessCell(slot)->coupleid);
  SaveSelection(*_blesscells, slot, BlessCell::selectslot, curcouplePos);
}

void CoupleRankWindow::FriendClick(int slot) {
  SCRIPTED(CoupleRankWindow, FriendClick, slot);
  CoupleAvatar::selectCoupleId(updateFriendCell(slot)->coupleid);
  SaveSelection(*_friendcells, slot, FriendCell::friendselectslot, curfriendPos);
}

void CoupleRankWindow::WeddingRoomClick(int slot) {
  SCRIPTED(CoupleRankWindow, WeddingRoomClick, slot);
  auto wedding = updateWeddingRoomCell(slot);
  // A nonzero room number keeps later list updates from moving the selection to the first wedding.
  _weddingroomselectid = wedding->roomno;
  CoupleAvatar::selectCoupleId(wedding->coupleid);
  SaveSelection(*_weddingRoomcells, slot, WeddingRoomCell::_selectslot, curweddingPos);
}

void CoupleRankWindow::WeddingRoomEnter(int slot) {
  SCRIPTED(CoupleRankWindow, WeddingRoomEnter, slot);
  auto wedding = updateWeddingRoomCell(slot);
  ForgetPlace();
  GameNetHandler::Instance().GoToPlayerRoom(wedding->passwd,
                                            std::vector<int>{wedding->creatersn, wedding->couplesn});
}

// Requests and answers

void CoupleRankWindow::SendBlessMsg(int page) {
  // The Bag calls this with the page it wants. The type matters on return, since onBlessListRes
  // uses it to choose the Bag.
  SCRIPTED(CoupleRankWindow, SendBlessMsg, page);
  Client::Send<CS_PacketBlessListReq>([&](auto& request) {
    request.page = page;
    request.type = kOfAll;
  });
}

void CoupleRankWindow::SendFriendMsg(int page) {
  SCRIPTED(CoupleRankWindow, SendFriendMsg, page);
  Client::Send<CS_PacketBlessListReq>([&](auto& request) {
    request.page = page;
    request.type = kOfFriends;
  });
}

void CoupleRankWindow::BlessBoardEnterBottom() {
  SCRIPTED(CoupleRankWindow, BlessBoardEnterBottom);
  _coupleBlessInfos->SendMsg();
}

void CoupleRankWindow::FriendBoardEnterBottom() {
  SCRIPTED(CoupleRankWindow, FriendBoardEnterBottom);
  _friendBlessInfos->SendMsg();
}

void CoupleRankWindow::sendRoomListMsg(Value seconds) {
  SCRIPTED(CoupleRankWindow, sendRoomListMsg, seconds);
  // This runs on the host's updates, so the clock limits the requests: after one at 100 s, a fresh
  // time of 5 s would hold back the next until 105 s.
  if (Time::Real() < _nextsendtime) return;
  LoversTreeMgr::Ins().SendWeddingRoomListReq();
  _nextsendtime = Time::Real() + LoversTreeMgr::weddingRoomFreshTime;
}

// Reloads the list, as other couples change. Replaces it only once its pages have arrived, however slow the
// connection is.
void CoupleRankWindow::ReloadList() {
  // Weddings are left out, as they have their own poll. The copy keeps the Bag's request callback,
  // so its pages also arrive in onBlessListRes, which tells them apart by the awaited page.
  if (renewed || isbusy() || !(showcouple || showfriend)) return;
  renewed = showcouple ? *_coupleBlessInfos : *_friendBlessInfos;
  renewed->reset();
  renewed->SendMsg();
}

// Replaces the list once its pages have arrived, and selects the same couple again.
void CoupleRankWindow::AddReloadedPage(Bag& bag, const CS_PacketBlessListRes& answer, int& selected) {
  renewed->NewPageReach(answer.couplebless, answer.page);
  // Waits until the copy is as long as the list on screen. With 40 rows shown and 20 to a page,
  // the first page asks for a second, and the second lets the lists be swapped. If SendMsg has
  // nothing more to ask for, a shorter copy is taken.
  if (renewed->data().size() < bag.data().size() && renewed->SendMsg()) return;
  // One step empties renewed, puts the copy in the Bag and keeps the old rows for comparison.
  // Equal lists need no redraw and no new selection.
  const auto before = std::exchange(bag, *std::exchange(renewed, std::nullopt)).data();
  if (std::ranges::equal(before, bag.data(), HaveSameContent)) return;
  // Slots may have shifted: if the selected couple moved from 3 to 5, selected becomes 5 and goes
  // on pointing at it. A vanished couple clears the avatar, which lets another be chosen.
  const auto chosen =
      std::ranges::find(bag.data(), CoupleAvatar::getSelectCoupleId(), &CoupleBlessInfo::coupleid);
  if (chosen == bag.data().end())
    CoupleAvatar::selectCoupleId(0);
  else
    selected = static_cast<int>(chosen - bag.data().begin());
  ShowReceivedList(answer.type == kOfAll, true);
}

// To return to a saved row, a board requests pages until it is there. Otherwise selects the first couple.
void CoupleRankWindow::onBlessListRes(const Bytes& ms) {
  SCRIPTED(CoupleRankWindow, onBlessListRes, ms);
  auto answer = Message::Read<CS_PacketBlessListRes>(ms);
  const bool isOfAll = answer->type == kOfAll;
  auto& bag = isOfAll ? *_coupleBlessInfos : *_friendBlessInfos;
  int& selected = isOfAll ? BlessCell::selectslot : FriendCell::friendselectslot;
  // A page belongs to the reload if its board is showing and the copy awaits that page number;
  // otherwise it goes to the list itself.
  if (renewed && (isOfAll ? showcouple : showfriend) && renewed->Awaited() == answer->page)
    return AddReloadedPage(bag, *answer, selected);
  // Taken before the page is added, since it tells whether the row was there already. For slot 25
  // with 20 rows a page, the second page brings it, so this is false and Fill jumps to the saved
  // place; at the third it is true and the player's scrolling is kept.
  const bool wasThere = selected < std::ssize(bag.data());
  bag.NewPageReach(answer->couplebless, answer->page);
  ShowReceivedList(isOfAll, wasThere);
}

void CoupleRankWindow::ShowReceivedList(bool isOfAll, bool keepsPlace) {
  if (isOfAll)
    setBlessUI(keepsPlace);
  else
    setFriendUI(keepsPlace);
  auto& bag = isOfAll ? *_coupleBlessInfos : *_friendBlessInfos;
  const int selected = isOfAll ? BlessCell::selectslot : FriendCell::friendselectslot;
  const auto rows = std::ssize(bag.data());
  if (!isOfAll) GetChild("br/boardhaoyou/no")->SetActive(!rows && !bag.Awaited());
  // Stops here while the saved row is still on its way; the next answer comes through again. Once
  // there are no more pages to ask for, the first couple stands in.
  if (selected >= rows && bag.SendMsg()) return;
  // The avatar is set here if it shows nobody, so a later page doesn't undo the player's choice.
  if (rows && (isOfAll ? showcouple : showfriend) && !isbusy() && CoupleAvatar::getSelectCoupleId() == 0)
    CoupleAvatar::selectCoupleId(
        bag.data()[static_cast<std::size_t>(selected < rows ? selected : 0)]->coupleid);
}

void CoupleRankWindow::onCoupleBlessRes(const Bytes& ms) {
  SCRIPTED(CoupleRankWindow, onCoupleBlessRes, ms);
  auto answer = Message::Read<CS_PacketBlessRes>(ms);
  if (answer->res != ret_error_code{}) return;
  // Adds the blessing to the loaded rows instead of asking for the lists again. The couple may be
  // in both lists, so both are searched, and a list without it stays as it is. With BLESS_GOT at
  // 10, 100 becomes 110.
  auto grow = [&](const Bag& bag) {
    auto blessed = std::ranges::find(bag.data(), answer->coupleid, &CoupleBlessInfo::coupleid);
    if (blessed != bag.data().end()) (*blessed)->bless += Helper::GetGlobalConfig("BLESS_GOT");
  };
  grow(*_coupleBlessInfos);
  if (_zhufuselect->Value()) setBlessUI(true);
  grow(*_friendBlessInfos);
  if (_haoyouselect->Value()) setFriendUI(true);
  AliCollection::Instance().Pop("bless");
}

void CoupleRankWindow::onCoupleChange(Args pars) {
  SCRIPTED(CoupleRankWindow, onCoupleChange, pars);
  // Without a tag the event counts as ALL. A wedding update is ignored while its tab is off, since
  // opening the tab draws the list from LoversTreeMgr anyway.
  const auto tag = pars.Get<UITag>(0, UITag::ALL);
  if (tag == UITag::Confess) return setConfessNum();
  if (tag == UITag::ALL) return OnRefresh();
  if (tag != UITag::WeddingRoom || !_xingfuselect->Value()) return;
  setWeddingRoomUI(true);
  auto& weddings = LoversTreeMgr::Ins().weddingRoomInfoList;
  // With no wedding clicked yet, the selection follows whichever comes first.
  if (!isbusy() && !weddings.empty() && _weddingroomselectid == 0)
    CoupleAvatar::selectCoupleId(weddings[0]->coupleid);
}

// The bar below the lists

void CoupleRankWindow::setConfessNum() {
  SCRIPTED(CoupleRankWindow, setConfessNum);
  TreePanels::ShowLetters(GetChildComponent<Label>("br/bottom/ButtonLoveLetter/LabelNum"));
}

void CoupleRankWindow::onMyLetterClick() {
  SCRIPTED(CoupleRankWindow, onMyLetterClick);
  TreePanels::OpenLetters();
}

void CoupleRankWindow::onConfessionClick() {
  SCRIPTED(CoupleRankWindow, onConfessionClick);
  // The saved row is given up here, so the ranking next opens without returning to it.
  ForgetPlace();
  UIManager::OpenWindow("SocialSystemWindow");
}

void CoupleRankWindow::onGoMyCoupleClick() {
  SCRIPTED(CoupleRankWindow, onGoMyCoupleClick);
  if (!LoversTreeMgr::Ins().coupleInfo) return TopUI::Instance().ShowTip(kSingle);
  TreePanels::Show(TreePanels::kCouple);
}
