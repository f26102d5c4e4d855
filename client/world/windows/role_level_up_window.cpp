/*
 * Leads from the announcement of a new level to the rewards. The OK button passes heart gifts and
 * gold to HeartGiftWindow, or lets the pet tell its news if there are no gifts. HeartGiftWindow
 * plays its effect, and timer callbacks then turn the gift ids into item codes and counts for the
 * common reward window.
 */
#include "client/world/windows/role_level_up_window.hpp"

#include "client/config/data_manager.hpp"
#include "client/core/helper.hpp"
#include "client/core/timer_manager.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/pets/pet_manager.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/scene/effect_target.hpp"

CLASS(RoleLevelUpWindow, UIWindow);
FIELDS(RoleLevelUpWindow, _gifts, _gcash, item);
CLASS(HeartGiftWindow, UIWindow);

namespace {
constexpr int kWonInRound = 2389;
constexpr int kGold = 700001, kHearts = 700005, kPackage = 2;
}  // namespace

void RoleLevelUpWindow::OnOpen(Args pars) { SCRIPTED(RoleLevelUpWindow, OnOpen, pars); }
void RoleLevelUpWindow::onTwnPosFinished() { SCRIPTED(RoleLevelUpWindow, onTwnPosFinished); }

void RoleLevelUpWindow::onBtnOkClicked() {
  SCRIPTED(RoleLevelUpWindow, onBtnOkClicked);
  // The gold travels only along with gifts; an empty list goes straight to the pet's news.
  if (!_gifts.empty()) {
    Qm::UIManager::OpenWindow("HeartGiftWindow", {_gifts, _gcash});
  } else {
    PetManager::Instance().TellNews();
  }
  RoleManager::Instance().isLevelUp = false;
  Qm::UIManager::CloseWindow(Name(), true);
}

void RoleLevelUpWindow::ShowItem(const Item& shown) {
  Qm::UIManager::OpenWindow("ItemTipCenter", {shown.Name, shown.Tip, false, Value()});
}
void RoleLevelUpWindow::onBtn0Clicked() {
  SCRIPTED(RoleLevelUpWindow, onBtn0Clicked);
  ShowItem(*ItemDataManager::Instance().GetItem(kHearts));
}
void RoleLevelUpWindow::onBtn1Clicked() {
  SCRIPTED(RoleLevelUpWindow, onBtn1Clicked);
  ShowItem(*ItemDataManager::Instance().GetItem(kGold));
}
void RoleLevelUpWindow::onBtn2Clicked() {
  SCRIPTED(RoleLevelUpWindow, onBtn2Clicked);
  // The item stays empty until it is set from outside, and the button does nothing until then.
  if (item) ShowItem(*item);
}

void HeartGiftWindow::OnOpen(Args pars) {
  SCRIPTED(HeartGiftWindow, OnOpen, pars);
  gifts =
      pars.size() > 0 && pars[0].Is<std::vector<int>>() ? pars.Get<std::vector<int>>(0) : std::vector<int>();
  if (pars.size() > 1) gcash = pars.Get<int>(1);
  GetChildComponent<EffectTarget>("Sprite/Effect1")->ShowEffect(0);
  TimerManager::Instance().AddTimer(1, {this, &HeartGiftWindow::OnEffect1Finish});
}

void HeartGiftWindow::OnEffect1Finish(Args pars) {
  SCRIPTED(HeartGiftWindow, OnEffect1Finish, pars);
  // The window may have been closed while the timer ran. Returning here breaks the chain, so no
  // rewards are shown.
  if (!IsOpen()) return;
  GetChildComponent<EffectTarget>("Sprite/Effect1")->HideEffect();
  TimerManager::Instance().AddTimer(0, {this, &HeartGiftWindow::OnEffect2Finish});
}

void HeartGiftWindow::OnEffect2Finish(Args pars) {
  SCRIPTED(HeartGiftWindow, OnEffect2Finish, pars);
  // Parallel lists: counts[i] belongs to codes[i], so each step below must add equally many
  // entries to both.
  std::vector<int> codes, counts;
  for (int id : gifts) {
    Held<Qm::HeartGift> gift;
    // A failed lookup leaves the gift empty, so one bad id costs only its own entry and not the
    // whole list.
    RunGuarded("a heart gift", [&] { gift = DataManager::Instance()._heartGiftDatas->GetUnit(id); });
    if (!gift) continue;  // unknown gift
    auto item = ItemDataManager::Instance().GetItem(gift->itemcode);
    // Packages are shown as their contents. Two packages that each hold 3 of one item and 1 of
    // another add the counts 6 and 2. SubItems and SubItemNums must be equally long, or later
    // counts would slip to the wrong codes.
    if (item->Type == kPackage) {
      codes.insert(codes.end(), item->SubItems.begin(), item->SubItems.end());
      for (int count : item->SubItemNums) counts.push_back(gift->count * count);
    } else {
      codes.push_back(gift->itemcode);
      counts.push_back(gift->count);
    }
  }
  // Gold won joins the first gold entry from the gifts: 50 there and 30 won show as a single 80.
  // Without such an entry it gets its own at the end, and 0 adds nothing.
  if (const auto gold = std::ranges::find(codes, kGold); gcash > 0 && gold != codes.end()) {
    counts.at(static_cast<std::size_t>(gold - codes.begin())) += gcash;
  } else if (gcash > 0) {
    codes.push_back(kGold);
    counts.push_back(gcash);
  }
  Qm::UIManager::OpenWindow("CommonRewardWindow", {codes, counts, Helper::GetLanguage(kWonInRound)});
  Qm::UIManager::CloseWindow(Name(), true);
  AliCollection::gainItems("红心奖励", codes, counts);
}
