// The claw machine's ranking, and the value of each toy.
#include "client/config/data_manager.hpp"
#include "client/config/rows/rankings.hpp"
#include "client/core/path_manager.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/model/badges/badge_mgr.hpp"
#include "client/model/items/item.hpp"
#include "client/pieces/item_cell.hpp"
#include "client/pieces/item_picture.hpp"
#include "client/protocol/messages/quests.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/lists/scroll_view_loop.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/overlay/top_ui.hpp"

using namespace Qm;

// Switching a tab sets curRankType and sends a request for it. The answer comes back through
// OnRankInfoRes, which stores the rows and lets FillRankLst hand them to the looping list.
class WaWaJiRankWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void InitElement();
  void OnClickRankTypeSwitch();
  void RequestRankInfo();
  void OnRankInfoRes(const Bytes& ms);
  void FillRankLst();
  void OnRefreshItem(Node* item, Value data);  // implemented in Lua
  void OnClickWawaPreview();
  void OnClickClose();

  Ref<Label> labMyRank, labMyJifen;
  Ref<Toggle> togWeek, togAll;
  Ref<UIScrollViewLoop> loopSV;
  Ref<Node> rankItemPfb;
  RANK_TYPE curRankType{}, preRankType{};  // selected; requested last
  std::vector<std::shared_ptr<PacketRankInfo>> rankLst;
  int myRank = 0;

 private:
  float restingHeight = 0;  // the list's position when scrolled to its top
};
CLASS(WaWaJiRankWindow, UIWindow);
FIELDS(WaWaJiRankWindow, labMyRank, labMyJifen, togWeek, togAll, loopSV, rankItemPfb, curRankType,
       preRankType, rankLst, myRank);

void WaWaJiRankWindow::OnInit() {
  SCRIPTED(WaWaJiRankWindow, OnInit);
  Listen<CS_PacketRankInfoRes>({this, &WaWaJiRankWindow::OnRankInfoRes});
}

// InitElement has to run before the first request, because OnClickRankTypeSwitch reads both
// toggles. Clearing preRankType makes the tab on show count as changed, so it is requested even if
// it was the last one asked for.
void WaWaJiRankWindow::OnOpen(Args pars) {
  SCRIPTED(WaWaJiRankWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  InitElement();
  AskWhileOpen::Now(Root, {this, [this] {
                             preRankType = {};
                             OnClickRankTypeSwitch();
                           }});
}

void WaWaJiRankWindow::InitElement() {
  SCRIPTED(WaWaJiRankWindow, InitElement);
  labMyRank = GetChildComponent<Label>("mask/labMyRank");
  labMyJifen = GetChildComponent<Label>("mask/labMyJiFen");
  togWeek = GetChildComponent<Toggle>("mask/TogRankWeek");
  togAll = GetChildComponent<Toggle>("mask/TogRankAll");
  loopSV = GetChildComponent<UIScrollViewLoop>("mask/Boards/Panel");
  // Read before anything scrolls the list, since FillRankLst takes this value as the top.
  restingHeight = loopSV->node->LocalPosition().y;
  rankItemPfb = PrefabManager::Load(PathManager::Instance().GetUIPrefabPath("WawajiRankItem"), Root.get());
  // The loaded row serves as the pattern passed to loopSV->Init, so it must not show up as a row
  // itself.
  rankItemPfb->SetActive(false);
  OnTap("mask/ButtonClose", {this, &WaWaJiRankWindow::OnClickClose});
  OnTap("mask/btnPreview", {this, &WaWaJiRankWindow::OnClickWawaPreview});
  for (auto& toggle : {togWeek, togAll}) toggle->SetChange({this, &WaWaJiRankWindow::OnClickRankTypeSwitch});
}

// Works from the toggles' values and not from which one was tapped, so both can share this
// handler. If both are on, togAll wins because it is tested last; if neither is, the selection
// stays as it was.
void WaWaJiRankWindow::OnClickRankTypeSwitch() {
  SCRIPTED(WaWaJiRankWindow, OnClickRankTypeSwitch);
  if (togWeek->Value()) curRankType = RANK_TYPE::RANK_TYPE_WAWA_WEEK;
  if (togAll->Value()) curRankType = RANK_TYPE::RANK_TYPE_WAWA;
  // std::exchange stores the new type and returns the old one, so a request goes out only on a
  // change. If both toggles report the same switch, the second call finds the types equal and
  // sends nothing.
  if (std::exchange(preRankType, curRankType) != curRankType) RequestRankInfo();
}

void WaWaJiRankWindow::RequestRankInfo() {
  SCRIPTED(WaWaJiRankWindow, RequestRankInfo);
  Client::Send<CS_PacketRankInfoReq>([&](auto& request) { request.type = curRankType; });
}

// The answer carries its ranking type because requests for both tabs can be under way after a
// quick switch. Without the comparison the slower answer would fill the list under the wrong tab.
void WaWaJiRankWindow::OnRankInfoRes(const Bytes& ms) {
  SCRIPTED(WaWaJiRankWindow, OnRankInfoRes, ms);
  constexpr int kLastPlace = 100, kNotRanked = 2110;
  auto answer = Message::Read<CS_PacketRankInfoRes>(ms);
  if (answer->type != curRankType) return;  // answer for another tab
  rankLst = answer->rankinfo;
  myRank = answer->myrank;
  // The answer holds both scores, whichever ranking was asked for, so the toggle picks the one to
  // show.
  labMyJifen->SetText(std::to_string(togAll->Value() ? answer->mywawapoint : answer->my_week_wawapoint));
  // Places 1 to 100 appear as a number. Anything outside, such as 0 or 101, gives the text
  // kNotRanked.
  labMyRank->SetText(myRank >= 1 && myRank <= kLastPlace ? std::to_string(myRank)
                                                         : Helper::GetLanguage(kNotRanked));
  FillRankLst();
}

void WaWaJiRankWindow::FillRankLst() {
  SCRIPTED(WaWaJiRankWindow, FillRankLst);
  GetChild("mask/Empty")->SetActive(rankLst.empty());
  // Scrolls back to the top by moving the list by the difference to its resting position: resting
  // at 0 and scrolled to 250, it moves by -250. Otherwise a new ranking would open at the place
  // where the previous one was left.
  loopSV->node->Need<ScrollView>()->MoveBy({0, restingHeight - loopSV->node->LocalPosition().y});
  // The rows travel as script values, because OnRefreshItem receives each of them as a Value
  // together with the node to fill.
  loopSV->Init(rankItemPfb.get(), Args(std::vector<Value>(rankLst.begin(), rankLst.end())),
               UIScrollViewLoop::DelegateHandler(this, &WaWaJiRankWindow::OnRefreshItem));
}

void WaWaJiRankWindow::OnRefreshItem(Node* item, Value data) {
  SCRIPTED(WaWaJiRankWindow, OnRefreshItem, item, data);
}

void WaWaJiRankWindow::OnClickWawaPreview() {
  SCRIPTED(WaWaJiRankWindow, OnClickWawaPreview);
  UIManager::OpenWindow("WaWaPreviewWindow");
}

void WaWaJiRankWindow::OnClickClose() {
  SCRIPTED(WaWaJiRankWindow, OnClickClose);
  UIManager::ReturnOpenWindow();
}

// Shows the toys of the claw table with picture, name and value. The content comes from the
// client's own configuration, so the window sends no request and is filled as soon as it opens.
class WaWaPreviewWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void InitElement();
  void FillWaWaPreview();
  void OnClickItem(Node* go);  // for Lua; the cell's name is its badge's id
  void OnCloseClick();

 private:
  std::vector<Ref<Node>> cells;
};
CLASS(WaWaPreviewWindow, UIWindow);

void WaWaPreviewWindow::OnOpen(Args pars) {
  SCRIPTED(WaWaPreviewWindow, OnOpen, pars);
  TopUI::Instance().Show({TopName::Riches});
  UIWindow::OnOpen(pars);
  InitElement();
  FillWaWaPreview();
}

void WaWaPreviewWindow::InitElement() {
  SCRIPTED(WaWaPreviewWindow, InitElement);
  OnTap("Mask/btnClose", {this, &WaWaPreviewWindow::OnCloseClick});
}

// The callback fills one cell from one row of the claw table. The row gives only the item's id and
// whether to show it; name, value and picture come from the item itself.
void WaWaPreviewWindow::FillWaWaPreview() {
  SCRIPTED(WaWaPreviewWindow, FillWaWaPreview);
  FillRows(GetChild("Mask/Container/Board/DragablePanel/Grid/Item"), cells,
           DataManager::Instance()._clawListDatas->GetUnits(), [](Node* cell, const auto& row) {
             // Hides the cell and leaves before the item is looked up, so a hidden row needs no
             // valid item.
             if (!row->show) return cell->SetActive(false);
             auto toy = ItemCell::ThingOf(row->item_id);
             cell->Need("LabName")->Need<Label>()->SetText(toy->Name);
             // A value of 0 stands for unknown and appears as a question mark, while 30 appears as
             // "30".
             cell->Need("Label")->Need<Label>()->SetText(toy->Value ? std::to_string(toy->Value) : "?");
             ItemPicture::Show(Helper::GetElement<Image>(cell, "Icon"), toy);
           });
}

// The id is parsed from the node's name, so renaming the cells breaks the lookup. If no badge has
// that id, the tap does nothing.
void WaWaPreviewWindow::OnClickItem(Node* go) {
  SCRIPTED(WaWaPreviewWindow, OnClickItem, go);
  if (auto badge = BadgeMgr::Ins().GetBadgeInfoById(std::atoi(go->name.c_str())))
    UIManager::OpenWindow("ItemTipCenter", {badge->name, badge->tips, false, Value()});
}

void WaWaPreviewWindow::OnCloseClick() {
  SCRIPTED(WaWaPreviewWindow, OnCloseClick);
  UIManager::ReturnOpenWindow();
}
