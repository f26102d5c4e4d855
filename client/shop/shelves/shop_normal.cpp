/*
 * Fills the shelves of a shop window from two rows of tabs, a search and the chosen gender. A tab
 * handler turns the selected toggles into a ShopClassification in UpdateShopItems, ShowCategory
 * asks ShopDataManager for the matching entries, and one of two page methods hands them to a
 * looping list through Fill. The list then calls OnRefreshItem for its cells. The search takes the
 * same path but starts at ShowCategory, which keeps the class and changes the filters. OnAwake has
 * to run before a page is shown, because it creates the second row of tabs and loads the cell
 * templates.
 */
#include "client/shop/shelves/shop_normal.hpp"

#include <numeric>
#include <ranges>

#include "client/core/path_manager.hpp"
#include "client/shop/shelves/shop_item_info.hpp"
#include "client/shop/shelves/shop_window.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/templates/template.hpp"

using enum ShopClassification;

CLASS(ShopNormal, LuaBehaviour);
FIELDS(ShopNormal, male, female, refresh, search, firstClassification, scrollView, secondClassificationScroll,
       fineGrid, secondClassificationGrid, shopItemsRoot, fineShopItemsRoot, secondClassificationPfb,
       loopSrollView, scrollAdjust, panelRect);
FIELDS(ShopNormal, secondClassification, _SecondClassificationNum, _SecondClassificationIndex,
       _SecondClassificationName, _SelectFrist, _SelectSecond, _SearchList, _ShopItem, _ShopFineItem,
       _ShopItemInfos, _ShopFineItemInfos);
FIELDS(ShopNormal, m_Shop, ShopType, _Gender, searchkey, moneytype, ordertype, tagtype, ssc, _isSelfGender);

namespace {

constexpr int kNothingLikeThat = 270;
constexpr int kSecondTabs = 10;

// Returns -1 if no tab is on. The switch handlers ignore that, as well as a tab that is already
// shown, so several change events from one tap load the page at most once.
int FirstSelectedTab(const std::vector<Ref<Toggle>>& tabs) {
  auto found = std::ranges::find_if(tabs, [](auto& tab) { return tab->Value(); });
  return found == tabs.end() ? -1 : static_cast<int>(found - tabs.begin());
}

}  // namespace

// Listed in the order of the tabs and their subtabs. With the counts 5, 4, 3, 0 the groups start
// at 0, 5 and 9, and the last tab, which has no subtabs, still takes one entry, SC_Lovers at 12.
ShopNormal::ShopNormal()
    : _SecondClassificationIndex{SC_Hair, SC_Coat,      SC_Pant, SC_Suit, SC_Shoes, SC_Package, SC_Function,
                                 SC_Gift, SC_SKINCOLOR, SC_Wing, SC_Body, SC_Face,  SC_Lovers} {}

void ShopNormal::Wake() {
  LuaBehaviour::Wake();
  ShopType = ShopItem::kNormalShop;
  OnAwake();
}

void ShopNormal::OnAwake() {
  SCRIPTED(ShopNormal, OnAwake);
  // The tabs are made once and reused for whichever first tab is chosen, so no entry of
  // _SecondClassificationNum may exceed kSecondTabs.
  for (int i = 0; i < kSecondTabs; ++i) {
    Node* tab = Widget::AddChild(secondClassificationGrid->node, secondClassificationPfb.get());
    tab->name = Format("item_{0:00}", i);
    tab->SetActive(false);
    secondClassification.emplace_back(tab->Get<Toggle>())
        ->onChange.Set({this, &ShopNormal::OnSwitchSecondClassification});
  }
  for (auto& tab : firstClassification) tab->onChange.Set({this, &ShopNormal::OnSwitchFistClassification});
  male->onClick.Set({this, &ShopNormal::OnMale});
  female->onClick.Set({this, &ShopNormal::OnFemale});
  refresh->onClick.Set({this, &ShopNormal::OnRefresh});
  search->onClick.Set({this, &ShopNormal::OnSearch});
  auto load = [&](const char* name) {
    auto cell = Assets::Load<Template>(PathManager::Instance().GetUITemplatePath(name) + ".tmpl");
    // Holds on to the template for as long as the shelves exist, since _ShopItem and _ShopFineItem
    // point to its root node. A template that fails to load leaves a null root.
    cellTemplates.push_back(cell);
    return cell ? cell->root : nullptr;
  };
  _ShopItem = load("ShopItemInfo");
  _ShopFineItem = load("ShopFineItem");
}

void ShopNormal::Start() {
  if (m_Shop) _Gender = m_Shop->_Gender;
}

// These four have no C++ behaviour of their own; SCRIPTED passes the call to the Lua
// implementation.
void ShopNormal::OnRefreshItem(Node* go, Value data) { SCRIPTED(ShopNormal, OnRefreshItem, go, data); }
void ShopNormal::OnMale() { SCRIPTED(ShopNormal, OnMale); }
void ShopNormal::OnFemale() { SCRIPTED(ShopNormal, OnFemale); }
void ShopNormal::OnRefresh() { SCRIPTED(ShopNormal, OnRefresh); }

// Tabs

void ShopNormal::DoChangePage(TraceWindowType inittype) {
  // Selects the tabs a link leads to. Types that are not in the map leave the shelves as they are.
  SCRIPTED(ShopNormal, DoChangePage, inittype);
  using enum TraceWindowType;
  // Leaves the second row to OnSwitchFistClassification: a new first tab opens at its first
  // subtab, and the current one keeps its subtab.
  constexpr int kAsItIs = -1;
  static const std::map<TraceWindowType, std::pair<int, int>> pages{
      {Shop_Suit_HairStyle, {0, 0}}, {Shop_Suit_Coat, {0, 1}},    {Shop_Suit_Pants, {0, 2}},
      {Shop_Suit_Ones, {0, 3}},      {Shop_Suit_Shoes, {0, 4}},   {Shop_Suit_Wing, {2, 0}},
      {Shop_Suit_Body, {2, 1}},      {Shop_Suit_Face, {2, 2}},    {Shop_Mount, {1, 1}},
      {GotoJPShop1, {0, kAsItIs}},   {GotoJPShop2, {1, kAsItIs}}, {GotoJPShop3, {2, kAsItIs}}};
  LogInfo(NameOf(inittype));
  if (!pages.contains(inittype)) return;
  auto choose = [](auto& tabs, int chosen) {
    for (int i = 0; auto& tab : tabs) tab->SetSilently(i++ == chosen);
  };
  const auto [first, second] = pages.at(inittype);
  // The toggles are set silently and the handler is called by hand, so it runs once, after the
  // whole row is consistent. The first row must go first, as its handler resets the subtab to 0.
  // For {2, 1} the page of subtab 0 is loaded and then replaced by that of subtab 1.
  choose(firstClassification, first);
  OnSwitchFistClassification();
  if (second == kAsItIs) return;
  choose(secondClassification, second);
  OnSwitchSecondClassification();
}

void ShopNormal::OnSwitchFistClassification() {
  SCRIPTED(ShopNormal, OnSwitchFistClassification);
  const int chosen = FirstSelectedTab(firstClassification);
  if (chosen < 0 || chosen == _SelectFrist) return;
  _SelectFrist = chosen;
  // Set together with the silent selection of tab 0 below, so the field and the toggles agree when
  // UpdateShopItems reads them.
  _SelectSecond = 0;
  // Names are stored without a gap for tabs that have no subtabs, so the plain counts are summed
  // here. Tab 2 starts at 5 + 4 = 9 and takes the names 9 to 11.
  const auto counts = _SecondClassificationNum.begin();
  const int used = _SecondClassificationNum.at(chosen), first = std::accumulate(counts, counts + chosen, 0);
  for (int i = 0; auto& tab : secondClassification) {
    tab->SetSilently(i == 0);
    tab->node->SetActive(i < used);
    if (i < used)
      for (auto* label : {"Checkmark/Label_lv", "Background/Label_fen"})
        tab->node->Need(label)->Need<Label>()->SetText(
            Helper::GetLanguage(_SecondClassificationName.at(first + i)));
    ++i;
  }
  secondClassificationGrid->Reposition();
  if (secondClassificationScroll) secondClassificationScroll->ResetPosition();
  if (scrollAdjust) scrollAdjust->Repos();
  UpdateShopItems(true);
}

void ShopNormal::OnSwitchSecondClassification() {
  SCRIPTED(ShopNormal, OnSwitchSecondClassification);
  const int chosen = FirstSelectedTab(secondClassification);
  if (chosen < 0 || chosen == _SelectSecond) return;
  _SelectSecond = chosen;
  UpdateShopItems(true);
}

// Pages

void ShopNormal::UpdateShopItems(bool repos) {
  SCRIPTED(ShopNormal, UpdateShopItems, repos);
  _SearchList.clear();
  if (_SelectFrist < 0 || _SelectSecond < 0) return;
  int index = _SelectSecond;
  // A tab without subtabs still owns one class, hence at least 1 per tab. Tab 2 with subtab 1
  // gives 1 + 5 + 4 = 10, SC_Body; tab 3 with subtab 0 gives 0 + 5 + 4 + 3 = 12, SC_Lovers.
  for (int count : _SecondClassificationNum | std::views::take(_SelectFrist)) index += std::max(count, 1);
  ssc = _SecondClassificationIndex.at(static_cast<std::size_t>(index));
  // A new page drops the search text but keeps the money, order and tag filters, which is why the
  // dot on the search button can stay lit.
  searchkey.clear();
  ShowCategory(repos);
}

// Needs m_Shop, whose gender picks the list. The entries are returned so that a search can tell
// whether it found something.
ShopNormal::Entries ShopNormal::ShowCategory(bool repos) {
  auto list = ShopDataManager::Instance().GetClassifications(ShopType, m_Shop->_Gender, ssc, _isSelfGender,
                                                             moneytype, ordertype, tagtype, searchkey);
  ssc == SC_Fine ? ShowFineShopItems(list, repos) : ShowShopItems(list, repos);
  if (Node* empty = node->Find("Empty")) empty->SetActive(list.empty());
  if (Node* dot = search->node->Find("Dot"))
    dot->SetActive(moneytype || ordertype || tagtype || !searchkey.empty());
  return list;
}

void ShopNormal::ShowShopItems(Entries list, bool repos) {
  SCRIPTED(ShopNormal, ShowShopItems, list, repos);
  constexpr float kSecondsToFill = 0.6f;
  // Without repos the normal page is left untouched, unlike the fine page, which is refilled and
  // scrolled back.
  if (!repos) return;
  shopItemsRoot->SetActive(true);
  fineShopItemsRoot->SetActive(false);
  ClientMsgDispatcher::Instance().Dispatch(MH_ShopItemSelect, MA_ShopItemSelect, {0});
  Fill(*loopSrollView, *_ShopItem, list, {this, &ShopNormal::OnRefreshItem});
  scrollView->onStoppedMoving.Set({this, &ShopNormal::OnFinish});
  scrollView->onDragStarted.Set({this, &ShopNormal::StopShineEffects});
  // A fresh page has not been scrolled, so no stop event would start the effects; the delayed call
  // does it once the cells have had time to fill.
  CallLater("OnFinish", kSecondsToFill);
}

void ShopNormal::ShowFineShopItems(Entries list, bool repos) {
  SCRIPTED(ShopNormal, ShowFineShopItems, list, repos);
  shopItemsRoot->SetActive(false);
  fineShopItemsRoot->SetActive(true);
  auto* cells = fineShopItemsRoot->NeedInChildren<UIScrollViewLoop>();
  // Read before Fill, which moves the view, and put back afterwards if the caller wants to stay at
  // the same place.
  const auto reads = cells->GetScrollPosition();
  const auto show = [this](Node* cell, Value data) {
    const Ref<ShopItemInfo> info = cell->Get<ShopItemInfo>();
    // The looping list shows several entries through one cell, so the same cell comes by
    // repeatedly and is recorded once.
    if (!std::ranges::count(_ShopFineItemInfos, info)) _ShopFineItemInfos.push_back(info);
    OnRefreshItem(cell, data);
  };
  Fill(*cells, *_ShopFineItem, list, {this, show});
  if (!repos) cells->ScrollTo(reads);
}

void ShopNormal::Fill(UIScrollViewLoop& cells, Node& cell, const Entries& list,
                      const UIScrollViewLoop::DelegateHandler& fill) {
  auto* view = cells.node->Need<ScrollView>();
  // Stopping first keeps the momentum of the old list from carrying into the new one.
  view->StopMoving();
  view->MoveBy(view->GetPanel()->ClipOffset());
  Args shown;
  for (auto& entry : list)
    if (entry->IsShow) shown.Add(entry);
  cells.Init(&cell, shown, fill);
}

// Grows the pool and never shrinks it. The target is rounded up to the next ten, and an exact
// multiple gets ten more: 23 fine cells become 30, and 30 become 40. A normal page asking for
// fewer than 200 is treated as 300 and ends at 310.
void ShopNormal::CreateShopItemInfos(int num, Node* parent, bool fine) {
  SCRIPTED(ShopNormal, CreateShopItemInfos, num, parent, fine);
  constexpr int kFewCells = 200, kUsualCells = 300, kStep = 10;
  auto& pool = fine ? _ShopFineItemInfos : _ShopItemInfos;
  const int wanted = !fine && num < kFewCells ? kUsualCells : num;
  if (std::ssize(pool) >= wanted) return;
  while (std::ssize(pool) < wanted + kStep - wanted % kStep) {
    Node* cell = Widget::AddChild(parent, (fine ? _ShopFineItem : _ShopItem).get());
    cell->name = Format("item_{0:00})", pool.size());
    cell->SetActive(false);
    pool.emplace_back(cell->Get<ShopItemInfo>());
  }
}

void ShopNormal::OnFinish() {
  SCRIPTED(ShopNormal, OnFinish);
  // Visibility is judged by the name label, so cells outside the view get their effect switched
  // off here too.
  for (auto& item : loopSrollView->itemsList)
    if (const auto cell = item->itemObj->Get<ShopItemInfo>()) cell->Shine(cell->itemName->IsVisible());
}

void ShopNormal::StopShineEffects() {  // effects ignore clipping, so they stop while the list scrolls
  for (auto& item : loopSrollView->itemsList)
    if (const auto cell = item->itemObj->Get<ShopItemInfo>()) cell->Shine(false);
}

// Search

void ShopNormal::OnSearch() {
  SCRIPTED(ShopNormal, OnSearch);
  Qm::UIManager::OpenWindow("ShopSearchWindow", {MethodCallback3(this, &ShopNormal::OnSerchCallBack),
                                                 moneytype, ordertype, tagtype, searchkey});
}

void ShopNormal::OnSerchCallBack(Args obj) {
  SCRIPTED(ShopNormal, OnSerchCallBack, obj);
  // The order text, money, order, tag is shared with OnSearch and State. Restore depends on it,
  // because it passes a saved state straight to this method.
  searchkey = obj.Get<std::string>(0);
  moneytype = obj.Get<int>(1);
  ordertype = obj.Get<int>(2);
  tagtype = obj.Get<int>(3);
  _SearchList = ShowCategory(true);
  if (_SearchList.empty()) TopUI::Instance().ShowTip(kNothingLikeThat);
}

Args ShopNormal::State() const { return {searchkey, moneytype, ordertype, tagtype, _Gender}; }

void ShopNormal::Restore(Args state) {
  constexpr int kGender = 4;
  // The gender comes before the search: a page update made while switching would clear searchkey,
  // so the search has to be applied last.
  if (const auto gender = state.Get<::Gender>(kGender); gender != _Gender)
    gender == ::Gender::Boy ? OnMale() : OnFemale();
  const bool hasSearched =
      !state.Get<std::string>(0).empty() || state.Get<int>(1) || state.Get<int>(2) || state.Get<int>(3);
  if (hasSearched) OnSerchCallBack(state);
}
