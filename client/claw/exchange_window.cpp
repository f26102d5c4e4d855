/*
 * Lists the rewards for spending and lets the player claim them. Opening requests the server's
 * record; the answer sets the amount spent and the claimed ids, then fills one row per configured
 * reward. A row's name carries its id to the claim request. An accepted claim is added to the
 * claimed ids and the rows are filled again, without another request for the record.
 */
#include "client/config/data_manager.hpp"
#include "client/config/rows/rankings.hpp"

#include "client/model/items/bag_data_manager.hpp"
#include "client/model/items/reward_tip.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/pieces/item_cell.hpp"
#include "client/protocol/messages/claw_machine.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/lists/short_list.hpp"

using namespace Qm;

// Rewards for spending at the claw machine.
class WaWaExchangeWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void InitElement();
  void RequestInfo();
  void OnGotExchangeInfo(const Bytes& ms);
  void FillContent();
  void FillItemInfo(Node* item, std::shared_ptr<WawaRewardInfo> info);  // implemented in Lua
  void FillRewardItemInfo(int code, int count, Node* cell);             // a tap shows the item
  void FillRewardItemInfo(BagData reward, Node* cell);
  void OnClickShowTips(Node* cell);
  void OnGetRewardExchange(Node* go);
  void OnGotRewardRes(const Bytes& ms);
  void OnClickClose();

  // Process is the spending last reported by the server; curGotId is the reward last asked for.
  int Process = 0, curGotId = 0;
  // Ids of claimed rewards: replaced by each info answer, extended by each accepted claim.
  std::vector<int> GotLst;
  Ref<Grid> grid;
  Ref<Node> itemPfb;
  std::vector<Ref<Node>> itemGos;

 private:
  std::map<Node*, int> dict;  // item code by cell
};
CLASS(WaWaExchangeWindow, UIWindow);
FIELDS(WaWaExchangeWindow, Process, curGotId, GotLst, grid, itemPfb, itemGos);

void WaWaExchangeWindow::OnInit() {
  SCRIPTED(WaWaExchangeWindow, OnInit);
  Listen<CS_PacketWawaRewardInfoRes>({this, &WaWaExchangeWindow::OnGotExchangeInfo});
  Listen<CS_PacketWawaRewardGetRes>({this, &WaWaExchangeWindow::OnGotRewardRes});
}

// The elements are looked up before the request, because the answer fills rows from itemPfb.
void WaWaExchangeWindow::OnOpen(Args pars) {
  SCRIPTED(WaWaExchangeWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  InitElement();
  AskWhileOpen::Now(Root, {this, &WaWaExchangeWindow::RequestInfo});
}

void WaWaExchangeWindow::InitElement() {
  SCRIPTED(WaWaExchangeWindow, InitElement);
  grid = GetChildComponent<Grid>("mask/Boards/Panel/Grid");
  itemPfb = GetChild("mask/Boards/Panel/Grid/Item");
  OnTap("mask/ButtonClose", {this, &WaWaExchangeWindow::OnClickClose});
}

void WaWaExchangeWindow::RequestInfo() {
  SCRIPTED(WaWaExchangeWindow, RequestInfo);
  Client::Send<CS_PacketWawaRewardInfoReq>();
}

void WaWaExchangeWindow::OnGotExchangeInfo(const Bytes& ms) {
  SCRIPTED(WaWaExchangeWindow, OnGotExchangeInfo, ms);
  auto answer = Message::Read<CS_PacketWawaRewardInfoRes>(ms);
  Process = answer->dcashconsumed;
  GotLst = answer->getid;
  FillContent();
}

// Can be called repeatedly: itemGos holds the rows between calls. The rewards come from the
// configuration, not from the server's answer.
void WaWaExchangeWindow::FillContent() {
  SCRIPTED(WaWaExchangeWindow, FillContent);
  FillRows(itemPfb.get(), itemGos, DataManager::Instance()._wawaExchange->GetUnits(),
           [this](Node* row, const auto& entry) {
             // OnGetRewardExchange reads the reward's id back from this name, so it must stay a
             // plain number: wcash 500 names the row 500, and the claim sends 500.
             row->name = std::to_string(entry.row->wcash);
             FillItemInfo(row, entry.row);
           });
}

void WaWaExchangeWindow::FillItemInfo(Node* item, std::shared_ptr<WawaRewardInfo> info) {
  SCRIPTED(WaWaExchangeWindow, FillItemInfo, item, info);
}

// Shows the item and remembers its code for the tap. Filling the same cell again overwrites the
// code, so the tip matches what the cell shows now.
void WaWaExchangeWindow::FillRewardItemInfo(int code, int count, Node* cell) {
  SCRIPTED(WaWaExchangeWindow, FillRewardItemInfo, code, count, cell);
  ItemCell::Show(cell, code, count);
  dict[cell] = code;
  Listener::Get(cell)->onClick.Set({this, &WaWaExchangeWindow::OnClickShowTips});
}

// Unpacks a bag entry for the overload above; the amount is narrowed to int.
void WaWaExchangeWindow::FillRewardItemInfo(BagData reward, Node* cell) {
  SCRIPTED(WaWaExchangeWindow, FillRewardItemInfo, reward, cell);
  FillRewardItemInfo(reward.ID, static_cast<int>(reward.Number), cell);
}

void WaWaExchangeWindow::OnClickShowTips(Node* cell) {
  SCRIPTED(WaWaExchangeWindow, OnClickShowTips, cell);
  // The check keeps dict[cell] from adding an entry with code 0 for a cell that was never filled.
  if (!dict.contains(cell)) return;
  const int code = dict[cell];
  // The code is captured by value, so the callback doesn't depend on this call's locals or on a
  // later refill of the cell.
  Helper::OpenRoleDressing(ItemCell::ThingOf(code), [code] { ItemCell::ShowTip(code); });
}

// Expects the tapped node to be a direct child of the row, since the id is its parent's name. atoi
// gives 0 for a name that doesn't start with a number.
void WaWaExchangeWindow::OnGetRewardExchange(Node* go) {
  SCRIPTED(WaWaExchangeWindow, OnGetRewardExchange, go);
  AskedOnce::Ask<CS_PacketWawaRewardGetReq>(
      [&](auto& request) { request.getid = curGotId = std::atoi(go->Parent()->name.c_str()); });
}

void WaWaExchangeWindow::OnGotRewardRes(const Bytes& ms) {
  SCRIPTED(WaWaExchangeWindow, OnGotRewardRes, ms);
  auto answer = Message::Read<CS_PacketWawaRewardGetRes>(ms);
  // A refused claim leaves GotLst and the rows as they were.
  if (!Helper::CheckServerErrorCode(answer->res)) return;
  ShowRewardTip();
  // Takes the id from the answer, not from curGotId, which holds only the latest request.
  GotLst.push_back(answer->getid);
  FillContent();
}

void WaWaExchangeWindow::OnClickClose() {
  SCRIPTED(WaWaExchangeWindow, OnClickClose);
  UIManager::ReturnOpenWindow();
}
