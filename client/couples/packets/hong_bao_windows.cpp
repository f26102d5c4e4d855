// The red packets of a wedding garden: the list, the form to send one, and the shares taken of one. The form
// and the shares return to the list.
#include "client/config/data_manager.hpp"
#include "client/config/rows/presentation.hpp"
#include "client/media/media_log.hpp"
#include "client/model/chat/chat_text.hpp"
#include "client/model/couples/hong_bao_mgr.hpp"
#include "client/protocol/messages/blessings.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/lists/table_view.hpp"

using namespace Qm;

namespace {

constexpr const char* kList = "HongBaoListWindow";
const std::string kBoard = "mask/Board/";

HongBaoMgr& Packets() { return HongBaoMgr::Instance(); }

// Returns null when the list no longer holds the id, which the shares' window treats as expired.
HongBaoMgr::Packet FindPacket(int id) {
  const auto packets = Packets().getHongbaoSortInfo();
  const auto found = std::ranges::find(packets, id, &HongbaoInfo::id);
  return found == packets.end() ? nullptr : *found;
}

// Polls while `root` is shown, as other players take shares.
void PollPackets(Ref<Node> root) {
  AskWhileOpen::Often(root, [] { Packets().HongBaoInfoReq(); });
}

// Reopens the list of packets, unless the player has left the garden.
void ReturnToList() {
  // Checks that the party window is open too, since it may exist while closed.
  auto party = UIManager::GetWindow("WeddingWaitingWindow");
  if (party && party->IsOpen()) UIManager::OpenWindow(kList);
}

}  // namespace

// Rows stand for slots of the sorted list, and a tap turns its slot into an id at that moment. The
// window closes itself when it opens the form, which brings it back on closing if the party is
// still open.
class HongBaoListWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void setData(bool savepos);
  void HongBaoRefresh(Args pars);
  void SetElement(TableView::ElementBase* cell);
  void CalcMineGain();
  void onItemDetailClick(Node* go, int slot);
  void onItemGetClick(Node* go, int slot);
  void onOKClick(Node* go);
  void onCloseClick(Node* go);

  Ref<Label> _minegainNumLabel, _noneTipLabel;
  Held<TableView::ScrollList> _boardHongBao;

 private:
  // Looks the slot up in the list as it is now, so no id is remembered from an earlier order; a
  // slot past the end throws.
  int IdOf(int slot) { return Packets().getHongbaoSortInfo().at(static_cast<std::size_t>(slot))->id; }
};
CLASS(HongBaoListWindow, UIWindow);
FIELDS(HongBaoListWindow, _minegainNumLabel, _noneTipLabel, _boardHongBao);

void HongBaoListWindow::OnInit() {
  SCRIPTED(HongBaoListWindow, OnInit);
  UIWindow::OnInit();
  Listen(MH_HongBao, MA_Refresh, {this, &HongBaoListWindow::HongBaoRefresh});
}

void HongBaoListWindow::OnDestroy() {
  SCRIPTED(HongBaoListWindow, OnDestroy);
  UIWindow::OnDestroy();
}

void HongBaoListWindow::OnOpen(Args pars) {
  SCRIPTED(HongBaoListWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  _minegainNumLabel = GetChildComponent<Label>("mask/LabelNum");
  _noneTipLabel = GetChildComponent<Label>(kBoard + "LabelTip");
  OnTap("mask/ButtonClose", {this, &HongBaoListWindow::onCloseClick});
  OnTap("mask/ButtonOK", {this, &HongBaoListWindow::onOKClick});
  _boardHongBao = std::make_shared<TableView::ScrollList>(GetChild(kBoard + "Scroll View/Container/Element"));
  // Ids stay with a packet when polling changes the order or the number of rows.
  _boardHongBao->KnowEntriesBy({this, [this](int slot) { return IdOf(slot); }});
  setData(false);
  CalcMineGain();
  PollPackets(Root);
}

void HongBaoListWindow::OnClose() {
  SCRIPTED(HongBaoListWindow, OnClose);
  // Tells the manager that no packet is selected for its shares any more.
  Packets().OpenHongbaoDetail(HongBaoMgr::kNone);
  UIWindow::OnClose();
  // Refreshes can still arrive after closing, and HongBaoRefresh returns early on null.
  _boardHongBao = nullptr;
}

void HongBaoListWindow::setData(bool savepos) {
  SCRIPTED(HongBaoListWindow, setData, savepos);
  const int rows = static_cast<int>(Packets().getHongbaoSortInfo().size());
  // Refill also runs on each refresh, where savepos is true so that the player's scroll position
  // is kept.
  _boardHongBao->Refill(rows, {TableView::ElementBase::Action(this, &HongBaoListWindow::SetElement)},
                        savepos);
  _noneTipLabel->node->SetActive(rows == 0);
}

void HongBaoListWindow::HongBaoRefresh(Args pars) {
  SCRIPTED(HongBaoListWindow, HongBaoRefresh, pars);
  if (!_boardHongBao) return;
  setData(true);
  CalcMineGain();
}

void HongBaoListWindow::SetElement(TableView::ElementBase* cell) {
  SCRIPTED(HongBaoListWindow, SetElement, cell);
}
void HongBaoListWindow::CalcMineGain() { SCRIPTED(HongBaoListWindow, CalcMineGain); }

void HongBaoListWindow::onItemDetailClick(Node* go, int slot) {
  SCRIPTED(HongBaoListWindow, onItemDetailClick, go, slot);
  Packets().OpenHongbaoDetail(IdOf(slot));
}

void HongBaoListWindow::onItemGetClick(Node* go, int slot) {
  SCRIPTED(HongBaoListWindow, onItemGetClick, go, slot);
  Packets().HongBaoGetReq(IdOf(slot));
}

void HongBaoListWindow::onOKClick(Node* go) {
  SCRIPTED(HongBaoListWindow, onOKClick, go);
  // Outside kIdle the tap is ignored here without a tip. HongBaoSendWindow checks again on
  // sending, as the step may change in between, and does show one.
  if (Packets()._hongbaostep != HongBaoMgr::kIdle) return;
  UIManager::OpenWindow("HongBaoSendWindow");
  UIManager::CloseWindow(Name(), true);
}

void HongBaoListWindow::onCloseClick(Node* go) {
  SCRIPTED(HongBaoListWindow, onCloseClick, go);
  UIManager::CloseWindow(Name(), true);
}

// Lists the shares of a red packet. Opened with its id. Empty packets have a footer with the sender.
class HongBaoDetailWindow : public UIWindow {
 public:
  class HongBaoRecord : public MediaLogWindow::PraiseRecord {};  // a share in the list

  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void setData(bool savepos);
  void updateCell(int slot, MediaLogWindow::PraiseRecord* cell);
  std::string getContent(int slot);
  int GetCellHeight(int slot);
  void onOKClick(Node* go);

  Held<TableView::ScrollList> _tableUI;
  Held<MediaLogWindow::CalcHeight> _calcCellHeight;
  Ref<Node> _bottom;
  Ref<Label> _tipLabel, _NumLabel;
  int _detailid = 0;
  // Null when the packet was already gone at opening.
  Held<HongbaoInfo> _HongbaoInfo;
  // True once the shares add up to the whole amount.
  bool _empty = false;

 private:
  void ShowShares(bool keepsPlace);
  void ListShares(const std::string& view);
  void Refresh(Args pars);
  const HongbaoRecv& ShareAt(int slot) { return *_HongbaoInfo->recv.at(static_cast<std::size_t>(slot)); }
};
CLASS(HongBaoDetailWindow, UIWindow);
FIELDS(HongBaoDetailWindow, _tableUI, _calcCellHeight, _bottom, _tipLabel, _NumLabel, _detailid, _HongbaoInfo,
       _empty);
MAY_BE_NONE(HongBaoDetailWindow, _HongbaoInfo);
CLASS(HongBaoDetailWindow::HongBaoRecord, MediaLogWindow::PraiseRecord);

void HongBaoDetailWindow::OnInit() {
  SCRIPTED(HongBaoDetailWindow, OnInit);
  UIWindow::OnInit();
  Listen(MH_HongBao, MA_Refresh, {this, &HongBaoDetailWindow::Refresh});
}
void HongBaoDetailWindow::OnDestroy() {
  SCRIPTED(HongBaoDetailWindow, OnDestroy);
  UIWindow::OnDestroy();
}

void HongBaoDetailWindow::OnOpen(Args pars) {
  SCRIPTED(HongBaoDetailWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  _detailid = pars.Get<int>(0);
  OnTap("mask/ButtonOK", {this, &HongBaoDetailWindow::onOKClick});
  _HongbaoInfo = FindPacket(_detailid);
  ShowShares(false);
  PollPackets(Root);
}

void HongBaoDetailWindow::Refresh(Args) {
  const auto now = FindPacket(_detailid);
  // Redraws only if the number of shares has changed. A packet that has meanwhile left the list
  // keeps its last shares on screen, and one that was missing at opening is left to the pending
  // close.
  if (!IsOpen() || !now || !_HongbaoInfo || now->recv.size() == _HongbaoInfo->recv.size()) return;
  _HongbaoInfo = now;
  ShowShares(true);
}

void HongBaoDetailWindow::ShowShares(bool keepsPlace) {
  constexpr int kWasFrom = 2480;
  // Adds up in 64 bits, so many large shares do not overflow an int. Of a packet of 100, shares of
  // 30, 50 and 20 make 100 and it is empty; with only the first two, 80 are taken and it is not.
  const std::int64_t taken =
      !_HongbaoInfo ? 0
                    : std::accumulate(_HongbaoInfo->recv.begin(), _HongbaoInfo->recv.end(), std::int64_t{0},
                                      [](std::int64_t sum, auto& share) { return sum + share->mcash; });
  // Keeps the former state beside the new one, for the choice of view below. A missing packet
  // counts as not empty.
  const bool wasEmpty = std::exchange(_empty, _HongbaoInfo && taken == _HongbaoInfo->mcash);
  GetChild(kBoard + "pinglun")->SetActive(!_empty);
  GetChild(kBoard + "pinglun2")->SetActive(_empty);
  _bottom = GetChild(kBoard + "bottom");
  _bottom->SetActive(_empty);
  // Expired: returns to the list once this window has finished opening.
  if (!_HongbaoInfo)
    return TimerManager::Instance().AddFarmeTimer(0, [self = Ref(this)](Args) {
      // The window can be gone by the time the timer fires, so the reference is tested first.
      if (self) self->onOKClick(nullptr);
    });
  _tipLabel = GetChildComponent<Label>(kBoard + "bottom/Labeltip");
  _tipLabel->SetText(Format(Helper::GetLanguage(kWasFrom), _HongbaoInfo->nick));
  _NumLabel = GetChildComponent<Label>(kBoard + "bottom/LabelNum");
  _NumLabel->SetText(std::to_string(_HongbaoInfo->mcash));
  GetChild(kBoard + "pinglun/Empty")->SetActive(_HongbaoInfo->recv.empty());
  // The two states have separate views, so the list is built on the first pass and again when the
  // last share is taken. Otherwise the existing list is refilled, which can keep its place.
  if (!_tableUI || wasEmpty != _empty) ListShares(kBoard + (_empty ? "pinglun2" : "pinglun") + "/pinglun");
  setData(keepsPlace);
}

void HongBaoDetailWindow::ListShares(const std::string& view) {
  const auto element = GetChildComponent<Widget>(view + "/board/element");
  _tableUI = std::make_shared<TableView::TableScrollView<HongBaoRecord>>(element->node);
  // Rows differ in height with the length of their text, so the list gets the height of a slot
  // from GetCellHeight.
  _tableUI->setCellType(TableView::CellType::DiffHeight, {this, &HongBaoDetailWindow::GetCellHeight});
  _tableUI->KnowEntriesBy({this, [this](int slot) { return ShareAt(slot).usersn; }});
  // GetCellHeight uses this, so it must exist before setData fills the list.
  _calcCellHeight = std::make_shared<MediaLogWindow::CalcHeight>(element);
}

void HongBaoDetailWindow::OnClose() {
  SCRIPTED(HongBaoDetailWindow, OnClose);
  UIWindow::OnClose();
  // Makes ShowShares build a new list at the next opening, whatever state the last packet was in.
  _tableUI = nullptr;
  // Closing by the button and by expiry both end here, so neither needs a way back of its own.
  ReturnToList();
}

void HongBaoDetailWindow::setData(bool savepos) {
  SCRIPTED(HongBaoDetailWindow, setData, savepos);
  // ShowShares calls this only with a packet and a list at hand; both are used here without a
  // test.
  _tableUI->Refill(static_cast<int>(_HongbaoInfo->recv.size()),
                   {MediaLogWindow::PraiseRecord::Fill(this, &HongBaoDetailWindow::updateCell)}, savepos);
}

void HongBaoDetailWindow::updateCell(int slot, MediaLogWindow::PraiseRecord* cell) {
  SCRIPTED(HongBaoDetailWindow, updateCell, slot, cell);
  cell->_name->SetText(Format("[12F9F9FF]{0}[-]", ChatText::Nick(ShareAt(slot).nick)));
  cell->_content->SetText(getContent(slot));
  cell->reset();
}

std::string HongBaoDetailWindow::getContent(int slot) {
  SCRIPTED(HongBaoDetailWindow, getContent, slot);
  constexpr int kHasCaught = 9209;
  auto& share = ShareAt(slot);
  // Both updateCell and GetCellHeight take their text from here, so the measured height fits what
  // is shown.
  return Format(Helper::GetLanguage(kHasCaught), ChatText::Nick(share.nick), share.mcash,
                MediaLogWindow::GetTimeText(share.sec));
}

int HongBaoDetailWindow::GetCellHeight(int slot) {
  SCRIPTED(HongBaoDetailWindow, GetCellHeight, slot);
  return _calcCellHeight->getHeight(getContent(slot));
}

void HongBaoDetailWindow::onOKClick(Node* go) {
  SCRIPTED(HongBaoDetailWindow, onOKClick, go);
  UIManager::CloseWindow(Name(), true);
}
// ShowShares closes an expired packet's window without a tapped node.
MAY_BE_NONE(HongBaoDetailWindow, onOKClick, go);

// Selects a red packet to send, and its number of shares.
class HongBaoSendWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  int GetCurDefaultNum();
  void setData();
  void setAllItemInfo(int line, Node* go);
  void setItemInfo(int index, Node* go);
  void SetNumUI();
  void onItemClick(Node* go);
  void onDelClick(Node* go);
  void onAddClick(Node* go);
  void onSendClick(Node* go);
  void onCloseClick(Node* go);
  void onHongBaoSendRes(const Bytes& stream);

  Held<TableUISet> _alllineUI;
  Ref<Label> _numLabel, _peopleNumLabel;
  std::vector<std::shared_ptr<RedBag>> _RedBags;
  // The slot indexes _RedBags; the number is -1 when no packet can be chosen.
  int _selectslot = 0, _selectnum = -1;

 private:
  // Cells in a line of the grid; setData and setAllItemInfo both count with it and must agree.
  static constexpr int kInLine = 3;
  RedBag* Chosen();
};
CLASS(HongBaoSendWindow, UIWindow);
FIELDS(HongBaoSendWindow, _alllineUI, _numLabel, _peopleNumLabel, _RedBags, _selectslot, _selectnum);

void HongBaoSendWindow::OnInit() {
  SCRIPTED(HongBaoSendWindow, OnInit);
  UIWindow::OnInit();
  Listen<CS_PacketHongbaoSendRes>({this, &HongBaoSendWindow::onHongBaoSendRes});
}

void HongBaoSendWindow::OnDestroy() {
  SCRIPTED(HongBaoSendWindow, OnDestroy);
  UIWindow::OnDestroy();
}

void HongBaoSendWindow::OnOpen(Args pars) {
  SCRIPTED(HongBaoSendWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  // Works on two levels: the grid's cells are lines, and setAllItemInfo fills each line with its
  // packets.
  _alllineUI = std::make_shared<TableUISet>(
      GetChild("mask/Grid"), TableUISet::FillCellCallback{this, &HongBaoSendWindow::setAllItemInfo});
  _numLabel = GetChildComponent<Label>("mask/Num");
  _peopleNumLabel = GetChildComponent<Label>("mask/PeopleNum");
  OnTap("mask/ButtonClose", {this, &HongBaoSendWindow::onCloseClick});
  OnTap("mask/ButtonOK", {this, &HongBaoSendWindow::onSendClick});
  OnTap("mask/ButtonDel", {this, &HongBaoSendWindow::onDelClick});
  OnTap("mask/ButtonAdd", {this, &HongBaoSendWindow::onAddClick});
  // The window may be opened again, and the choices would otherwise pile up.
  _RedBags.clear();
  for (const auto& choice : DataManager::Instance()._RedBag_info->GetUnits()) _RedBags.push_back(choice);
  _selectslot = 0;
  // Depends on the choices and the slot set above, and has to be known before SetNumUI writes it.
  _selectnum = GetCurDefaultNum();
  setData();
  SetNumUI();
}

void HongBaoSendWindow::OnClose() {
  SCRIPTED(HongBaoSendWindow, OnClose);
  UIWindow::OnClose();
  ReturnToList();
}

RedBag* HongBaoSendWindow::Chosen() {
  // Also covers an empty table of choices, where even slot 0 does not exist.
  const bool isThere = _selectslot >= 0 && _selectslot < std::ssize(_RedBags);
  return isThere ? _RedBags[static_cast<std::size_t>(_selectslot)].get() : nullptr;
}

int HongBaoSendWindow::GetCurDefaultNum() {
  SCRIPTED(HongBaoSendWindow, GetCurDefaultNum);
  return Chosen() ? Chosen()->num : -1;
}

void HongBaoSendWindow::setData() {
  SCRIPTED(HongBaoSendWindow, setData);
  // Rounds up to full lines: 7 packets give 6 / 3 + 1 = 3, and 6 give 5 / 3 + 1 = 2. With none, -1
  // / 3 is 0 and one line remains, which gets no cells.
  _alllineUI->setData((static_cast<int>(_RedBags.size()) - 1) / kInLine + 1);
}

void HongBaoSendWindow::setAllItemInfo(int line, Node* go) {
  SCRIPTED(HongBaoSendWindow, setAllItemInfo, line, go);
  go->name = std::to_string(line);
  TableUISet cells(go, {this, &HongBaoSendWindow::setItemInfo});
  cells.setData(std::min(static_cast<int>(_RedBags.size()) - kInLine * line, kInLine));
}

void HongBaoSendWindow::setItemInfo(int index, Node* go) {
  SCRIPTED(HongBaoSendWindow, setItemInfo, index, go);
}

void HongBaoSendWindow::SetNumUI() {
  SCRIPTED(HongBaoSendWindow, SetNumUI);
  for (auto& label : {_numLabel, _peopleNumLabel}) label->SetText(std::to_string(_selectnum));
}

void HongBaoSendWindow::onItemClick(Node* go) {
  SCRIPTED(HongBaoSendWindow, onItemClick, go);
  // The node's name carries the slot. A name that is no number counts as the current slot, so the
  // tap changes nothing.
  const int slot = ToNumber<int>(go->name).value_or(_selectslot);
  if (slot == _selectslot) return;
  _selectslot = slot;
  // Each packet has its own bounds, so the old number may not fit the new one.
  _selectnum = GetCurDefaultNum();
  SetNumUI();
  setData();
}

void HongBaoSendWindow::onDelClick(Node* go) {
  SCRIPTED(HongBaoSendWindow, onDelClick, go);
  // The packet's own minimum ends the count: with a min of 5, 6 becomes 5 and stays there.
  if (!Chosen() || Chosen()->min >= _selectnum) return;
  --_selectnum;
  SetNumUI();
}

void HongBaoSendWindow::onAddClick(Node* go) {
  SCRIPTED(HongBaoSendWindow, onAddClick, go);
  if (!Chosen() || _selectnum >= Chosen()->max) return;
  ++_selectnum;
  SetNumUI();
}

void HongBaoSendWindow::onSendClick(Node* go) {
  SCRIPTED(HongBaoSendWindow, onSendClick, go);
  if (!Chosen()) return;
  if (Packets()._hongbaostep != HongBaoMgr::kIdle)
    return TopUI::Instance().ShowTip(Helper::GetLanguage("box_late"));
  // The form stays open with its choice until onHongBaoSendRes brings the result.
  Packets().handedOut.Ask([this] { Packets().HongBaoSendReq(Chosen()->value, _selectnum); });
}

void HongBaoSendWindow::onCloseClick(Node* go) {
  SCRIPTED(HongBaoSendWindow, onCloseClick, go);
  UIManager::CloseWindow(Name(), true);
}
MAY_BE_NONE(HongBaoSendWindow, onCloseClick, go);

void HongBaoSendWindow::onHongBaoSendRes(const Bytes& stream) {
  SCRIPTED(HongBaoSendWindow, onHongBaoSendRes, stream);
  // A refusal leaves the form open with the choice as it was, for another try.
  if (Message::Read<CS_PacketHongbaoSendRes>(stream)->res == ret_error_code::ERROR_NONE)
    onCloseClick(nullptr);
}
