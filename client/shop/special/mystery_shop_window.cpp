/*
 * Shows a set of offers the server has drawn, sells them and asks for a new set against payment.
 * OnOpen prepares the nodes and then requests the offers; the answer fills ShopIds and BuyStatus,
 * two lists matched by index, and UpdateUI draws one cell for each id. A cell carries its offer id
 * as its name, which is how the tap handlers find the offer again. Purchases and redraws share one
 * Payment, which must be ended before an answer's result is used. The two derived shops differ in
 * refresh cost, balance display and analytics texts.
 */
#include "client/shop/special/mystery_shop_window.hpp"

#include "client/config/data_manager.hpp"
#include "client/core/amounts.hpp"
#include "client/core/texts.hpp"
#include "client/model/items/item.hpp"
#include "client/model/items/item_texts.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/pay/riches.hpp"
#include "client/pieces/cost_boxes.hpp"
#include "client/pieces/item_cell.hpp"
#include "client/pieces/item_picture.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/lottery.hpp"
#include "client/shop/shelves/shelf_cell.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/overlay/top_ui.hpp"

using namespace Qm;

CLASS(DrawnShopWindow, UIWindow);
FIELDS(DrawnShopWindow, ShopIds, shownIds, BuyStatus, iLeftRefreshCount, itemGoLst, oriPfbGo, curBuyGo,
       timeLab);
CLASS(MysteryShopWindow, DrawnShopWindow);
FIELDS(MysteryShopWindow, RefreshCost);
CLASS(PartyDanceShopWindow, DrawnShopWindow);

namespace {

constexpr int kMysteryOffers = 9081, kMysteryShop = 9082, kPartyOffers = 9083, kTooFewPartyCoins = 9084,
              kPartyShop = 9085;
constexpr int kReportedRefreshCost = 20;

std::string Path(const char* child) { return Format("Mask/BottomRight/Background/{0}", child); }
// Reads the id that UpdateUI stored as the cell's name; a name that is no number gives 0.
int OfferIdOf(const Node& cell) { return ToNumber<int>(cell.name).value_or(0); }
bool IsFragment(const Item& item) { return item.Type == static_cast<int>(BIGTYPE::BIGTYPE_FRAG); }

// The comparison is strict, so exactly enough is enough: 50 gold for a cost of 50 gives 0, while
// 49 gives the text id for too little gold.
int ShortageText(const ShenmiShopDetail& row) {  // 0 if affordable, or if only the server can tell
  const auto self = RoleManager::Instance().SelfData();
  switch (row.moneytype) {
    case MONEYTYPE::GCASH:
      return self->Gold < row.moneycost ? Texts::kTooLittleGold : 0;
    case MONEYTYPE::MCASH:
      return self->Diamond < row.moneycost ? Texts::kTooFewDiamonds : 0;
    case MONEYTYPE::DCASH:
      return self->PartyDanceCoin < row.moneycost ? kTooFewPartyCoins : 0;
    default:
      return 0;
  }
}

}  // namespace

void DrawnShopWindow::OnInit() {
  SCRIPTED(DrawnShopWindow, OnInit);
  Listen<CS_PacketMysteryShopInfoRes>({this, &DrawnShopWindow::OnMysteryShopInfoRes});
  // Both answers go through payment because it also sends both requests, and each handler closes
  // it with End().
  payment.Watch<CS_PacketMysteryShopBuyRes>(*this, {this, &DrawnShopWindow::OnMysteryShopBuyRes});
  payment.Watch<CS_PacketMysteryShopRefreshRes>(*this, {this, &DrawnShopWindow::OnMysteryShopRefresh});
}

void DrawnShopWindow::OnOpen(Args pars) {
  SCRIPTED(DrawnShopWindow, OnOpen, pars);
  TopUI::Instance().Show({TopName::Tip});
  // Must come before the request below: the answer is drawn with oriPfbGo, which InitElement looks
  // up.
  InitElement();
  AskWhileOpen::EachDay(Root, {this, &DrawnShopWindow::RequestMysteryShopInfo});
}

void DrawnShopWindow::InitElement() {
  SCRIPTED(DrawnShopWindow, InitElement);
  oriPfbGo = GetChild(Path("Board/DragablePanel/Grid/ItemInfo"));
  timeLab = GetChildComponent<Label>(Path("Others/timeSpr/Label"));
  OnTap("Mask/TopLeft/Return", {this, &DrawnShopWindow::OnCloseClick});
  // OnRefresh is virtual, so the button reaches the override of a derived shop, such as the gold
  // check in MysteryShopWindow.
  OnTap(Path("BtnRefresh"), {this, &DrawnShopWindow::OnRefresh});
}

void DrawnShopWindow::OnCloseClick() {
  SCRIPTED(DrawnShopWindow, OnCloseClick);
  UIManager::ReturnOpenWindow();
}

void DrawnShopWindow::ShowRefreshCost(int cost) {
  GetChildComponent<Label>(Path("BtnRefresh/labCost"))->SetText(std::to_string(cost));
}

// The offers

void DrawnShopWindow::RequestMysteryShopInfo() {
  SCRIPTED(DrawnShopWindow, RequestMysteryShopInfo);
  Client::Send<CS_PacketMysteryShopInfoReq>();
}

void DrawnShopWindow::OnMysteryShopInfoRes(const Bytes& ms) {
  SCRIPTED(DrawnShopWindow, OnMysteryShopInfoRes, ms);
  auto answer = Message::Read<CS_PacketMysteryShopInfoRes>(ms);
  iLeftRefreshCount = answer->remaintimes;
  GetChildComponent<Label>(Path("labRefreshCount"))->SetText(std::to_string(iLeftRefreshCount));
  ShopIds = answer->pid;
  BuyStatus.assign(answer->bought.begin(), answer->bought.end());
  // Cuts surplus flags as well, so both lists end up equally long: three ids with flags {false,
  // true} give {false, true, true}. OnMysteryShopBuyRes relies on this when it indexes BuyStatus
  // with a place in ShopIds.
  BuyStatus.resize(ShopIds.size(), true);  // without a flag: not for sale
  SetRefreshCost(answer->gcash);
  UpdateUI();
}

// Null if the table isn't loaded or has no such row, so callers must check before they use the
// result.
Held<ShenmiShopDetail> DrawnShopWindow::GetItemDetailInfoById(int id) {
  SCRIPTED(DrawnShopWindow, GetItemDetailInfoById, id);
  auto& table = DataManager::Instance()._mysteryShopDatas;
  return table && table->ContainsKey(id) ? table->GetUnit(id) : nullptr;
}

void DrawnShopWindow::UpdateUI() {
  SCRIPTED(DrawnShopWindow, UpdateUI);
  FillRows(oriPfbGo.get(), itemGoLst, ShopIds, [this](Node* cell, int id) {
    const auto row = GetItemDetailInfoById(id);
    cell->SetActive(row != nullptr);
    cell->name = row ? std::to_string(row->pid) : std::string();
    if (row) FillShopDetail(cell, row);
  });
}

void DrawnShopWindow::FillShopDetail(Node* cell, std::shared_ptr<ShenmiShopDetail> row) {
  SCRIPTED(DrawnShopWindow, FillShopDetail, cell, row);
  auto write = [&](const std::string& path, const std::string& text) {
    cell->Need(path)->Need<Label>()->SetText(text);
  };
  const auto item = ItemCell::ThingOf(row->itemcode);
  cell->Need("disCountInfo")->SetActive(false);
  write("LabName", item->Name);
  cell->Need("meiliSpr")->SetActive(item->Charm != 0);
  write("meiliSpr/Label", std::to_string(CharmOf(*item, row->itemcnt)));
  Helper::SetShopItemQuality(cell->Need("qualitySpr")->Need<Sprite>(), item->Quality);
  // The counter runs along with the icons, so their order must follow the values of MONEYTYPE: a
  // moneytype of 1 shows DiamondIcon and hides the other two. The cost is written under all three,
  // but just the active icon's label can be seen.
  for (int money = 0; std::string icon : {"CoinIcon", "DiamondIcon", "PartyCoinIcon"}) {
    cell->Need(icon)->SetActive(static_cast<int>(row->moneytype) == money++);
    write(icon + "/labCost", std::to_string(row->moneycost));
  }
  const bool isTimed = item->BagType == static_cast<unsigned>(BagType::TIME);
  // Items that aren't timed show a count of at least one: an itemcnt of 0 is written as ×1.
  write("numLabel", isTimed ? AmountText(*item, row->itemcnt) : Format("×{0}", std::max(row->itemcnt, 1)));
  ItemPicture::Show(cell->Need("Preview")->Need<Image>(), item);
  cell->Need("spr_fragment")->SetActive(IsFragment(*item));
  cell->Need("Owned")->SetActive(ItemCell::Has(item->ID));
  // The place in ShopIds selects the flag: with ids {7, 9, 12}, offer 9 reads BuyStatus[1]. An
  // offer that isn't listed gets place 3, which is past the flags, and shows as sold out.
  const auto place = static_cast<std::size_t>(std::ranges::find(ShopIds, row->pid) - ShopIds.begin());
  cell->Need("sellOver")->SetActive(place >= BuyStatus.size() || BuyStatus[place]);
  Listener::Get(cell->Need("Button"))->onClick.Set({this, &DrawnShopWindow::OnBuyClick});
  Listener::Get(cell)->onClick.Set({this, &DrawnShopWindow::OnShowTips});
}

void DrawnShopWindow::OnShowTips(Node* cell) {
  SCRIPTED(DrawnShopWindow, OnShowTips, cell);
  const auto row = GetItemDetailInfoById(OfferIdOf(*cell));
  if (!row) return;
  const auto item = ItemCell::ThingOf(row->itemcode);
  Helper::OpenRoleDressing(item, [code = item->ID] { ItemCell::ShowTip(code); });
}

// Buying

void DrawnShopWindow::OnBuyClick(Node* button) {
  SCRIPTED(DrawnShopWindow, OnBuyClick, button);
  curBuyGo = button->Parent();
  const auto row = GetItemDetailInfoById(OfferIdOf(*curBuyGo));
  if (!row) return;
  if (const int shortage = ShortageText(*row)) return TopUI::Instance().ShowTip(shortage);
  // These checks stand before the report and the request, so a tap refused here, for instance
  // while another payment is under way, leaves neither behind.
  if (TellIfOwnedForGood(*ItemCell::ThingOf(row->itemcode)) || payment.IsOnItsWay()) return;
  // The report is handed over under the shop's tag, which OnMysteryShopBuyRes pops after a
  // successful purchase. It keeps copies of the text id and the offer id, so it doesn't depend on
  // this window or the row.
  AliCollection::Instance().Push(reports.tag, [place = reports.place, pid = row->pid] {
    AliCollection::consumeForItems(Helper::GetLanguage(place), pid, 1);
  });
  payment.Ask<CS_PacketMysteryShopBuyReq>([&](auto& request) { request.pid = row->pid; });
}

void DrawnShopWindow::OnMysteryShopBuyRes(const Bytes& ms) {
  SCRIPTED(DrawnShopWindow, OnMysteryShopBuyRes, ms);
  auto answer = Message::Read<CS_PacketMysteryShopBuyRes>(ms);
  // End() comes first, so the payment is closed even when the server answers with an error.
  if (!payment.End() || !Helper::CheckServerErrorCode(answer->res)) return;
  for (std::size_t i = 0; i < ShopIds.size(); ++i)
    if (ShopIds[i] == answer->pid) BuyStatus.at(i) = true;
  UpdateUI();
  TopUI::Instance().ShowTip(Texts::kInYourBag);
  AliCollection::Instance().Pop(reports.tag);
}

void DrawnShopWindow::OnRefresh() {
  SCRIPTED(DrawnShopWindow, OnRefresh);
  payment.Ask<CS_PacketMysteryShopRefreshReq>([this](auto& request) { request.pid = shownIds; });
}

void DrawnShopWindow::OnMysteryShopRefresh(const Bytes& ms) {
  SCRIPTED(DrawnShopWindow, OnMysteryShopRefresh, ms);
  auto answer = Message::Read<CS_PacketMysteryShopRefreshRes>(ms);
  if (!payment.End() || !Helper::CheckServerErrorCode(answer->res)) return;
  RequestMysteryShopInfo();
  AliCollection::consumeCoins(Helper::GetLanguage(reports.refresh), Helper::GetLanguage(reports.coins),
                              kReportedRefreshCost);
  if (answer->nextgcash) SetRefreshCost(answer->nextgcash);  // otherwise the cost comes with the offers
}

// The mystery shop

MysteryShopWindow::MysteryShopWindow()
    : DrawnShopWindow({"shenmishop", kMysteryShop, kMysteryOffers, Texts::kGold}) {}

void MysteryShopWindow::InitElement() {
  SCRIPTED(MysteryShopWindow, InitElement);
  DrawnShopWindow::InitElement();
  ShowRefreshCost(RefreshCost);
  TopUI::Instance().Show({TopName::Riches, TopName::Tip});
}

// Keeps the cost as well as showing it, because OnRefresh compares the player's gold with it.
void MysteryShopWindow::SetRefreshCost(int cost) { ShowRefreshCost(RefreshCost = cost); }

void MysteryShopWindow::OnRefresh() {
  SCRIPTED(MysteryShopWindow, OnRefresh);
  // With 30 gold and a cost of 50, the exchange window is offered and no redraw is requested.
  if (RoleManager::Instance().SelfData()->Gold < RefreshCost)
    return MoneyExchangeWindow::Offer(Texts::kTooLittleGold, nullptr);
  DrawnShopWindow::OnRefresh();
}

// The party's shop

PartyDanceShopWindow::PartyDanceShopWindow()
    : DrawnShopWindow({"paiduishop", kPartyShop, kPartyOffers, Texts::kDiamonds}) {}

void PartyDanceShopWindow::InitElement() {
  SCRIPTED(PartyDanceShopWindow, InitElement);
  DrawnShopWindow::InitElement();
  // This shop's cost comes from the global config; the one in the server's answers isn't used, as
  // SetRefreshCost isn't overridden here.
  ShowRefreshCost(Helper::GetGlobalConfig("REFRESH_COST"));
  OnTap("Mask/Riches/Riches/Diamonds/Button", {this, &PartyDanceShopWindow::OnCharge});
  OnTap("Mask/Riches/Riches/Gold/Button", [] {
    if (const auto bar = Riches::Instance()) bar->OnGoldClick();
  });
  OnTap("Mask/Riches/Riches/PartyCoin/Button", {this, &PartyDanceShopWindow::OnPartyCoin});
  // The balance is redrawn after either a server packet or a local refresh message; the default
  // argument of ShowBalance serves the calls without a packet.
  Listen<CS_PacketUserinfoSelfRes>({this, &PartyDanceShopWindow::ShowBalance});
  Listen(MH_RoleInfo, MA_Refresh, [this](Args) { ShowBalance(); });
  ShowBalance();
}

void PartyDanceShopWindow::ShowBalance(const Bytes&) {
  const auto self = RoleManager::Instance().SelfData();
  for (auto [label, amount] : {std::pair("Mask/Riches/Riches/PartyCoin/Label", self->PartyDanceCoin),
                               {"Mask/Riches/Riches/Gold/Label", self->Gold},
                               {"Mask/Riches/Riches/Diamonds/Label", self->Diamond}})
    GetChildComponent<Label>(label)->SetText(Amounts::Short(amount));
}

void PartyDanceShopWindow::OnCharge() {
  SCRIPTED(PartyDanceShopWindow, OnCharge);
  Riches::TopUp();
}

void PartyDanceShopWindow::OnPartyCoin() { SCRIPTED(PartyDanceShopWindow, OnPartyCoin); }
