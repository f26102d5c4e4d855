// A couple's rings: bought, then used to propose or, after the wedding, worn.
#include "client/core/texts.hpp"
#include "client/couples/couple_edits.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/pieces/item_picture.hpp"
#include "client/pieces/prices.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/lists/table_view.hpp"
#include "engine/base/nested_names.hpp"
#include "engine/base/release_later.hpp"

using namespace Qm;

ENUM(RingClick, Buy, Use, Ring);  // Ring: a tap on its picture, to try it on

// Shown beside the couple, to try rings on. Opened with 1 to change rings, or without parameters to propose.
class CoupleChangeRingWindow : public UIWindow {
 public:
  using ClickType = RingClick;
  using elementClick = Callback<void(int, ClickType)>;
  class Element : public TableView::ElementBase {  // list parameters: click callback, window's kind
   public:
    void setObject(Node* o) override;
    void update() override;

   private:
    void Click(ClickType kind);
    Ref<Node> _has, _nohas;
    // Set by update and read by Click, so a row must have been filled before it is tapped.
    Held<Item> _ringinfo;
  };

  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void UpdateUI();
  void OnClickClose();
  void OnRingClick(int ringid, ClickType clickType);
  void OnBuyRingRes(const Bytes& ms);

  int _dlgtype = 0;

 private:
  void TryOn(int ring);
  void Use(int ring);
  void Buy(int ring);
  // Exists from OnOpen to OnClose; UpdateUI, which a change can call at other times, checks for
  // it.
  std::unique_ptr<TableView::TableScrollView<Element>> tableScrollView;
};
CLASS(CoupleChangeRingWindow, UIWindow);
FIELDS(CoupleChangeRingWindow, _dlgtype);
ALSO_KNOWN_AS(RingClick, "CoupleChangeRingWindow.ClickType");
CLASS(CoupleChangeRingWindow::Element, TableView::ElementBase);

// A row for scripts that show rings elsewhere. They fill it and handle its buttons.
class RingItem : public LuaObjectBase {
 public:
  // Finds its parts by name at once. The ring, price and currency keep their defaults until a
  // script sets them.
  explicit RingItem(Node* go);
  void OnClickBuy(Node* go) { SCRIPTED(RingItem, OnClickBuy, go); }
  void OnClickChange(Node* go) { SCRIPTED(RingItem, OnClickChange, go); }

  Ref<Node> m_Root, m_CoinIcon, m_GemIcon, m_BtnBuy;
  Ref<Image> m_Icon;
  Ref<Label> m_LabelName, m_LabelPrice;
  Ref<Button> m_BtnChange;
  int m_Ring = 0, m_Price = 0;
  CostType m_CostType = CostType::Gold;
};
CLASS(RingItem, LuaObjectBase);
CONSTRUCTOR(RingItem, Node*);
FIELDS(RingItem, m_Root, m_CoinIcon, m_GemIcon, m_BtnBuy, m_Icon, m_LabelName, m_LabelPrice, m_BtnChange,
       m_Ring, m_Price, m_CostType);

namespace {

enum Language { kBlessings = 2316, kBuyIt = 2317, kBought = 2318, kOnlyMarried = 9191, kRingShop = 9192 };
// Also the default of _dlgtype, so a window opened without parameters is one for proposing.
constexpr int kToPropose = 0;
constexpr const char* kReport = "buycouplering";
const std::string kView = "Mask/BottomRight/Scroll View";

bool IsMarried(const CoupleInfo& couple) {
  return couple.couplestatus == COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
}

}  // namespace

// A row in the list of rings

void CoupleChangeRingWindow::Element::setObject(Node* o) {
  SCRIPTED(CoupleChangeRingWindow::Element, setObject, o);
  ElementBase::setObject(o);
  _has = o->Need("Has");
  _nohas = o->Need("NoHas");
  auto button = [&](const char* path, ClickType kind) {
    Listener::Get(o->Need(path))->SetClick([row = Ref(this), kind](Node*) { row->Click(kind); });
  };
  button("TextureRingIcon", ClickType::Ring);
  button("NoHas/ButtonBuy", ClickType::Buy);
  // Both buttons under Has send Use; whether that wears the ring or proposes with it is decided in
  // the window's Use.
  button("Has/ButtonUse", ClickType::Use);
  button("Has/ButtonMarriage", ClickType::Use);
}

void CoupleChangeRingWindow::Element::Click(ClickType kind) {
  extParam.Get<elementClick>(0)(_ringinfo->ID, kind);
}

void CoupleChangeRingWindow::Element::update() {
  SCRIPTED(CoupleChangeRingWindow::Element, update);
  auto& couple = LoversTreeMgr::Ins().coupleInfo;
  // UpdateUI counts the same list, so slot fits it; at throws if the list has become shorter
  // since.
  _ringinfo = LoversTreeMgr::Ins().ringShopList().at(static_cast<std::size_t>(slot));
  ItemPicture::Show(root->Need("TextureRingIcon")->Need<Image>(), _ringinfo);
  root->Need("LabelItemName")->Need<Label>()->SetText(_ringinfo->Name);
  root->Need("LabelItemTip")
      ->Need<Label>()
      ->SetText(Format(Helper::GetLanguage(kBlessings), _ringinfo->Value));
  Helper::SetCommomItemQuality(root->Need("SpriteItembg")->Need<Sprite>(), _ringinfo->Quality);

  const bool isOwned = couple && std::ranges::count(couple->ringid, _ringinfo->ID);
  const auto offer = ShopDataManager::Instance().GetItemByItemId(_ringinfo->ID);
  // Without a couple nothing is owned. A ring that is neither owned nor on sale hides both halves
  // of the row.
  _has->SetActive(isOwned);
  _nohas->SetActive(!isOwned && offer->Sale);
  if (isOwned) {
    const bool isMarried = IsMarried(*couple);
    // Picks one of three buttons. Take an unmarried couple that owns rings 11 and 12: with
    // ringcode 0 both rows show ButtonMarriage. With ringcode 11, in a window for proposing, 11
    // shows ButtonUsIng and 12 shows ButtonUse. In a window for changing rings, 11 shows ButtonUse
    // as well, because a ring counts as in use there only after the wedding.
    const char* shown = couple->ringcode || isMarried ? "ButtonUse" : "ButtonMarriage";
    if (couple->ringcode == _ringinfo->ID && (isMarried || extParam.Get<int>(1) == kToPropose))
      shown = "ButtonUsIng";
    _has->Need("ButtonUsIng")
        ->Need<Label>()
        ->SetText(Helper::GetLanguage(isMarried ? "couple_in_use" : "couple_chosen"));
    // A row can be filled again after the couple has changed, so each button is set, on or off.
    for (std::string button : {"ButtonUse", "ButtonUsIng", "ButtonMarriage"})
      _has->Need(button)->SetActive(button == shown);
    return;
  }
  _nohas->Need("LabelPrice")->Need<Label>()->SetText(std::to_string(offer->Cost));
  _nohas->Need("SpriteCoinType")
      ->Need<Sprite>()
      ->SetSprite(offer->CostType == CostType::Diamond ? "gem" : "coin");
}

// The window of rings

void CoupleChangeRingWindow::OnInit() {
  SCRIPTED(CoupleChangeRingWindow, OnInit);
  UIWindow::OnInit();
  Listen<CS_PacketCoupleBuyRingRes>({this, &CoupleChangeRingWindow::OnBuyRingRes});
  // The tag is ignored here, so the Ring tag sent by the form for a proposal also redraws the
  // buttons.
  Listen(MH_LoversTree, MA_CoupleChange, [this](Args) { UpdateUI(); });  // the partner buys rings, too
}

void CoupleChangeRingWindow::OnOpen(Args pars) {
  SCRIPTED(CoupleChangeRingWindow, OnOpen, pars);
  _dlgtype = pars.Get<int>(0, _dlgtype);
  OnTap("Mask/BottomRight/ButtonClose", {this, &CoupleChangeRingWindow::OnClickClose});
  OnTap("Mask/TopLeft/TitleArea/ButtonClose", {this, &CoupleChangeRingWindow::OnClickClose});
  tableScrollView =
      std::make_unique<TableView::TableScrollView<Element>>(GetChild(kView + "/Container/RingElement"));
  tableScrollView->setProgressBar(GetChildComponent<ProgressBar>("Mask/BottomRight/Scroll Bar"));
  UpdateUI();
}

void CoupleChangeRingWindow::UpdateUI() {
  SCRIPTED(CoupleChangeRingWindow, UpdateUI);
  if (!tableScrollView) return;
  // The rows rely on the order of these parameters: Click reads the callback as 0, and update
  // reads the window's kind as 1.
  tableScrollView->Refill(static_cast<int>(LoversTreeMgr::Ins().ringShopList().size()),
                          {elementClick(this, &CoupleChangeRingWindow::OnRingClick), _dlgtype});
}

// Resets a ring on trial, if the couple is still shown below the tree.
void CoupleChangeRingWindow::OnClose() {
  SCRIPTED(CoupleChangeRingWindow, OnClose);
  if (UIManager::GetWindow("LoversTreeWindow") && UIManager::GetWindow("CoupleBoardWindow"))
    LoversTreeMgr::Ins().setSelfAvatar();
  // A close can begin in a row's own tap: Click calls OnRingClick, which calls Use, which closes
  // the window. The list is therefore handed to ReleaseLater and not destroyed here, under a call
  // that is still running in one of its rows.
  ReleaseLater(tableScrollView);
  UIWindow::OnClose();
}

void CoupleChangeRingWindow::OnClickClose() {
  SCRIPTED(CoupleChangeRingWindow, OnClickClose);
  UIManager::CloseWindow(Name(), true);
}

void CoupleChangeRingWindow::OnRingClick(int ringid, ClickType clickType) {
  SCRIPTED(CoupleChangeRingWindow, OnRingClick, ringid, clickType);
  // Checked once for all three kinds of tap, as TryOn and Use dereference the record.
  if (!LoversTreeMgr::Ins().coupleInfo) return;
  if (clickType == ClickType::Ring) TryOn(ringid);
  if (clickType == ClickType::Use) Use(ringid);
  if (clickType == ClickType::Buy) Buy(ringid);
}

void CoupleChangeRingWindow::TryOn(int ring) {
  // Works on a copy, since writing to the manager's record would make the ring on trial look
  // chosen. The copy is marked as married whatever the real status, and nothing is sent; OnClose
  // brings back the real look.
  auto married = std::make_shared<CoupleInfo>(*LoversTreeMgr::Ins().coupleInfo);
  married->ringcode = ring;
  married->couplestatus = COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
  LoversTreeMgr::Ins().setAvatar(married);
}

void CoupleChangeRingWindow::Use(int ring) {
  auto& couple = *LoversTreeMgr::Ins().coupleInfo;
  // Marriage is tested first, so a married couple wears the ring whichever way the window was
  // opened. Before the wedding the window's kind decides: 0 opens the form for a proposal, 1 only
  // shows a tip.
  if (IsMarried(couple)) {
    CoupleEdits::WearRing(ring);
    OnClickClose();
  } else if (_dlgtype == kToPropose) {
    UIManager::OpenWindow("CoupleProposeWindow", {ring});
  } else {
    TopUI::Instance().ShowTip(kOnlyMarried);
  }
}

void CoupleChangeRingWindow::Buy(int ring) {
  auto item = ItemDataManager::Instance().GetItem(ring);
  auto entry = ShopDataManager::Instance().GetItemByItemId(ring);
  // The color ends with the name: a color of ffcc00 and an item called Rose make [ffcc00]Rose[-].
  const std::string name = Format("[{0}]{1}[-]", Helper::GetShopItemQualityColor(item->Quality), item->Name);
  const std::string money = Prices::CurrencyName(entry->CostType, entry->Cost);
  // The request is sent only from the box's callback, which keeps ring by value because it can run
  // after Buy has returned.
  Box::Ask("couple_rings", Format(Helper::GetLanguage(kBuyIt), entry->Cost, money, name), [ring] {
    AskedOnce::Ask<CS_PacketCoupleBuyRingReq>([&](auto& request) { request.itemcode = ring; });
  });
  // Pushed under the key that OnBuyRingRes pops. The lambda copies the shop's id, as entry is
  // local to Buy.
  AliCollection::Instance().Push(kReport, [shop = entry->ShopID] {
    AliCollection::consumeForItems(Helper::GetLanguage(kRingShop), shop, 1);
  });
}

void CoupleChangeRingWindow::OnBuyRingRes(const Bytes& ms) {
  SCRIPTED(CoupleChangeRingWindow, OnBuyRingRes, ms);
  // An error ends here, so neither the tip nor the Pop of the report follows a failed purchase.
  if (!Helper::CheckServerErrorCode(Message::Read<CS_PacketCoupleBuyRingRes>(ms)->res)) return;
  TopUI::Instance().ShowTip(kBought);
  UpdateUI();
  AliCollection::Instance().Pop(kReport);
}

// The row for scripts

RingItem::RingItem(Node* go)
    : m_Root(go),
      m_CoinIcon(go->Need("CoinIcon")),
      m_GemIcon(go->Need("GemIcon")),
      m_BtnBuy(go->Need("ButtonBuy")),
      m_Icon(go->Need("Icon")->Need<Image>()),
      m_LabelName(go->Need("LabelName")->Need<Label>()),
      m_LabelPrice(go->Need("LabelPrice")->Need<Label>()),
      m_BtnChange(go->Need("ButtonChange")->Need<Button>()) {
  Listener::Get(m_BtnBuy.get())->SetClick({this, &RingItem::OnClickBuy});
  Listener::Get(m_BtnChange->node)->SetClick({this, &RingItem::OnClickChange});
}
