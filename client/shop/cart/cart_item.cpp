/*
 * Handles one line of the cart: stepping through the offers of an item, setting the number of
 * pieces, and removing the line. The totals live in ShopDataManager and are shared by the lines,
 * so a change follows a fixed order: take the old price out, change the choice, add the new price,
 * redraw, then tell the owner through a callback.
 */
#include "client/shop/cart/cart_item.hpp"

#include "client/core/spans.hpp"
#include "client/pieces/item_cell.hpp"
#include "client/shop/shelves/shelf_cell.hpp"

CLASS(CartItem, LuaBehaviour);
FIELDS(CartItem, icon, name, price, cuttofPrice, number, timerLab, cutOffGradeLab, leftTimeLab, MeiliLab,
       diamondIcon, goldIcon, timeRoot, numRoot, MeiliGo);
FIELDS(CartItem, button1, button2, deleteBtn, addBtn, reduce, qualitySpr);
FIELDS(CartItem, _ItemId, _SelectIndex, _ShopList, _CurData, _Num, cutOffGrade, _OnButton, _OnNumChange,
       _OnDelete, itemdata, IsInDiscount);

namespace {
constexpr int kForEver = 6000;
constexpr int kMostPieces = 999;
// 64 lines at this limit make 2147483584, just below INT32_MAX.
constexpr int kDearestLine = INT32_MAX / 64;  // so that a full cart's total fits an int
}  // namespace

void CartItem::SetData(int id, ShopDataManager::Entries shopList, MethodCallback3 onButton,
                       MethodCallback3 onNumChange, MethodCallback2 onDelete) {
  // The Lua side has to set itemdata, _CurData and the callbacks; the methods below rely on the
  // first two.
  SCRIPTED(CartItem, SetData, id, shopList, onButton, onNumChange, onDelete);
}

// Items lasting for a time are charged as one piece, whatever _Num says. The result is rounded
// down: 3 pieces at 25 with a cutOffGrade of 0.5 make 37.5, so 37. The limit is applied while the
// value is still a double, before the conversion could overflow.
int CartItem::Price() const {
  const double pieces = itemdata->BagType == static_cast<unsigned>(BagType::TIME) ? 1 : _Num;
  return static_cast<int>(std::min<double>(std::floor(pieces * cutOffGrade * _CurData->Cost), kDearestLine));
}

// Works from the present choice, so -1 must come before _CurData, _Num or cutOffGrade changes, and
// 1 after. The currency is looked up each time, which lets a step move the amount from gold to
// diamonds.
void CartItem::AddToTotals(int sign) {
  SCRIPTED(CartItem, AddToTotals, sign);
  auto& shop = ShopDataManager::Instance();
  (_CurData->CostType == CostType::Diamond ? shop.GermCutoffCost : shop.GoldCutoffCost) += sign * Price();
}

void CartItem::ShowChoice() {
  SCRIPTED(CartItem, ShowChoice);
  MeiliLab->SetText(std::to_string(CharmOf(*itemdata, _CurData->Times)));
  timerLab->SetText(GetShowText(_CurData));
  number->SetText(std::to_string(_Num));
  cuttofPrice->SetText(std::to_string(Price()));
  button1->SetDisabledLook(_SelectIndex == 0);
  button2->SetDisabledLook(_SelectIndex + 1 == std::ssize(_ShopList));
  reduce->SetDisabledLook(_Num == 1);
}

void CartItem::OnButton1() {
  SCRIPTED(CartItem, OnButton1);
  Step(-1);
}

void CartItem::OnButton2() {
  SCRIPTED(CartItem, OnButton2);
  Step(1);
}

// Steps past either end do nothing: with three offers and index 2, a step of 1 gives 3 and
// returns.
void CartItem::Step(int by) {
  if (_SelectIndex + by < 0 || _SelectIndex + by >= std::ssize(_ShopList)) return;
  _SelectIndex += by;
  AddToTotals(-1);
  const auto before = std::exchange(_CurData, _ShopList[static_cast<std::size_t>(_SelectIndex)]);
  AddToTotals(1);
  ShowChoice();
  // The owner gets the previous entry, since _CurData already holds the new one.
  if (_OnButton) _OnButton({before, _SelectIndex, GetShowText(_CurData)});
}

void CartItem::SetNum(int num) {
  SCRIPTED(CartItem, SetNum, num);
  AddToTotals(-1);
  // Limited as a signed number first: -1 becomes 1, not a huge unsigned value, and 1000 becomes
  // 999.
  _Num = static_cast<unsigned>(std::clamp(num, 1, kMostPieces));
  AddToTotals(1);
  ShowChoice();
  if (_OnNumChange) _OnNumChange({_CurData, _Num});
}

void CartItem::OnDelete() {
  SCRIPTED(CartItem, OnDelete);
  DeleteCallBack(true);
}

void CartItem::DeleteCallBack(bool b) {
  SCRIPTED(CartItem, DeleteCallBack, b);
  if (!b) return;
  // Removes the counts of all offers of this item, not just the chosen one.
  for (auto& entry : _ShopList) ShopDataManager::Instance().SelectShopItemNums.erase(entry->ShopID);
  AddToTotals(-1);
  node->SetActive(false);
  if (_OnDelete) _OnDelete(_CurData);
}

std::string CartItem::GetShowText(ShopDataManager::Entry si) {
  SCRIPTED(CartItem, GetShowText, si);
  return AmountText(*itemdata, si->Times);
}

std::string CartItem::getLeftTimeStr(std::int64_t number) {
  SCRIPTED(CartItem, getLeftTimeStr, number);
  // Tested first, as such a value is not a moment that can be compared with the server's time.
  // Otherwise the number is an end time, and one already reached gives an empty text.
  if (ItemCell::LastsForEver(number)) return Helper::GetLanguage(kForEver);
  const std::int64_t left = number - Client::Instance().ServerTime();
  if (left <= 0) return {};
  return Format(Helper::GetLanguage("cart_still_yours"), TimeLeft::ToKeep(left));
}
