// The two tabs of the pets' window: feeding and evolving.
#include "client/config/data_manager.hpp"
#include "client/config/rows/guilds.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/pets/pet_avatar_board_window.hpp"
#include "client/pets/pet_window.hpp"
#include "client/pieces/item_picture.hpp"
#include "client/protocol/messages/pets.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/base/release_later.hpp"

using namespace Qm;

namespace {

// Numbers of texts. They go through Helper::GetLanguage, except kEvolved, which ShowTip takes as a
// number.
enum Language {
  kStage = 7001,
  kNeedsLevel = 7002,
  kGrownUp = 7003,
  kEvolved = 7018,
  kLastStage = 7019,
  kEvolve = 7020,
  kAboutMaterial = 7021
};
constexpr int kFeedSound = 2053, kEvolveSound = 2054;
// Costs name the two currencies by negative keys, which can't clash with positive item codes.
// kGoldItem and kDiamondItem are the item codes under which their names and pictures are found, so
// ItemByCode(-1) looks up item 700001.
constexpr int kGold = -1, kDiamonds = -2, kGoldItem = 700001, kDiamondItem = 700000;
constexpr std::size_t kCostSlots = 2;
constexpr float kFoodStep = 125;

std::shared_ptr<Item> ItemByCode(int key) {
  return ItemDataManager::Instance().GetItem(key == kGold       ? kGoldItem
                                             : key == kDiamonds ? kDiamondItem
                                                                : key);
}

// Currencies are read from the player's own data, everything else is counted in the bag.
std::int64_t Owned(int key) {
  auto me = RoleManager::Instance().SelfData();
  return key == kGold       ? me->Gold
         : key == kDiamonds ? me->Diamond
                            : BagDataManager::Instance().GetItemNum(key);
}

// Null when the table has no row for the stage. CanEvolve takes that as the sign that the pet is
// at its last stage.
std::shared_ptr<PetStarUp> EvolutionCost(int stage) {
  auto& costs = *DataManager::Instance()._petStarUpDatas;
  return costs.ContainsKey(stage) ? costs.GetUnit(stage) : nullptr;
}

}  // namespace

// Feeding

// Keeps the rows: an open tip may call back into one.
void PetWindow::showFoods() {
  SCRIPTED(PetWindow, showFoods);
  auto foods = ItemDataManager::Instance().GetPetFoodItems();
  // Gives the foods a fixed order, whatever order the manager returns them in.
  std::ranges::sort(foods, {}, &Item::ID);
  auto pattern = GetChild(FullPath("Right/Feed/food_view/FoodItem"));
  FillRows(pattern, petFoodList, foods, [&](PetFoodInfo& row, auto& food, int i) {
    row.m_Root->name = Format("food_{0}", i);
    // Rows are laid out to the right from the pattern's own position: the third one (i = 2) stands
    // 250 units from it.
    row.m_Root->SetLocalPosition(pattern->LocalPosition() + Vector3(kFoodStep * static_cast<float>(i), 0, 0));
    row.SetData(food, {this, &PetWindow::onFoodSelect});
  });
}

void PetWindow::onFoodSelect(Value row) {
  SCRIPTED(PetWindow, onFoodSelect, row);
  if (!Chosen()) return;
  AskedOnce::Ask<CS_PacketPetFeedReq>([&](auto& request) {
    request.petuid = Chosen()->id;
    // The row hands itself over as the argument, and its food gives the item code. One piece is
    // fed per tap.
    request.itemcode = row.To<Ref<PetFoodInfo>>()->Data()->ID;
    request.itemcnt = 1;
  });
}

// `left` is the amount used up, not what remains: a row that shows 5 goes to 4 when `left` is 1. A
// code without a row changes nothing.
void PetWindow::refreshFood(int itemCode, int left) {
  SCRIPTED(PetWindow, refreshFood, itemCode, left);
  for (auto& row : petFoodList)
    if (row->Data()->ID == itemCode) return row->setCount(row->count - left);
}

void PetWindow::onPetFeedRes(const Bytes& ms) {
  SCRIPTED(PetWindow, onPetFeedRes, ms);
  auto answer = Message::Read<CS_PacketPetFeedRes>(ms);
  if (!Helper::CheckServerErrorCode(answer->res)) return;
  // The count, the tip and the sound belong to the food, so they follow even if another pet has
  // been chosen since the request.
  refreshFood(answer->itemcode, answer->itemcnt);
  auto food = ItemByCode(answer->itemcode);
  TopUI::Instance().ShowTip(Format(food->UseTips, food->Value));
  SoundController::Instance->PlaySoundEffect(kFeedSound);
  // The player may have chosen another pet while the answer was on its way. Its fullness and
  // animation must not react to a meal it didn't get.
  if (!Chosen() || Chosen()->id != answer->petuid) return;
  // The value comes from the pet's record, not from the answer, so it is as fresh as that record.
  ShowFullness(Chosen()->feed);
  if (const auto board = Board()) {
    board->showFeedEff();
    board->playAnim("eat");
  }
}

// Evolving

bool PetWindow::CanEvolve() const { return Chosen() && EvolutionCost(Chosen()->maxevol); }

// Redraws the whole tab for the chosen pet and rebuilds the list of costs. It starts from scratch
// each time, so it can be called again after a purchase, an evolution or a change in the bag.
void PetWindow::showUpgrade() {
  SCRIPTED(PetWindow, showUpgrade);
  const auto pet = Chosen();
  if (!pet) return;
  const bool canEvolve = CanEvolve();
  GetChildComponent<Button>(FullPath("Right/Upgrade/btn_upgrade"))->SetIsEnabled(canEvolve);
  SetText("Right/Upgrade/btn_upgrade/Label", Helper::GetLanguage(canEvolve ? kEvolve : kLastStage));
  SetText("Right/Upgrade/Information/lab_show", Format(Helper::GetLanguage(kStage), pet->curevol));
  ItemPicture::Show(GetChildComponent<Image>(FullPath("Right/Upgrade/Information/tex_pet")),
                    ItemByCode(pet->itemcode));
  // The stars count maxevol, not the curevol named in the text above: with maxevol 2 the first two
  // are lit.
  for (int stage = 1; stage <= PetManager::kStages; ++stage)
    GetChild(FullPath(Format("Right/Upgrade/Information/star{0}/On", stage)))
        ->SetActive(stage <= pet->maxevol);
  // The level needed is the highest one allowed at the pet's maxevol stage. It drives the text and
  // the tick below, while the button follows CanEvolve alone.
  const int level = PetManager::Row(PetManager::ItemCodeOfStage(pet->itemcode, pet->maxevol))->maxlevel;
  SetText("Right/Upgrade/Information/lab_need",
          canEvolve ? Format(Helper::GetLanguage(kNeedsLevel), Format("Lv.{0}", level))
                    : Helper::GetLanguage(kGrownUp));
  // A pet at its last stage has no level left to reach, so its tick is always on.
  GetChild(FullPath("Right/Upgrade/Information/spr_need/On"))->SetActive(!canEvolve || pet->level >= level);

  ReleaseLater(itemList);
  itemDict.clear();
  // At the last stage there is no next cost, so the row of the stage before is used to keep names
  // and pictures in the slots. With maxevol 3 and no row 3, row 2 is shown, and ShowEvolutionCost
  // prints dashes for its amounts.
  if (auto cost = EvolutionCost(canEvolve ? pet->maxevol : pet->maxevol - 1))
    for (auto [key, count] :
         {std::pair(kGold, cost->gcash), std::pair(kDiamonds, cost->mcash),
          std::pair(cost->itemcode1, cost->itemcnt1), std::pair(cost->itemcode2, cost->itemcnt2)}) {
      // A zero key or amount means that the row doesn't ask for this cost. Skipping it moves the
      // rest up: with no gold, 50 diamonds and one item, slot 0 shows the diamonds and slot 1 the
      // item.
      if (!key || count <= 0) continue;
      itemList.push_back(key);
      // Each key pushed to itemList needs its entry here, as the slots look it up with at().
      itemDict[key] = {ItemByCode(key)->Name, count};
    }
  for (std::size_t slot = 0; slot < kCostSlots; ++slot) ShowEvolutionCost(slot);
}

void PetWindow::ShowEvolutionCost(std::size_t slot) {
  const bool isUsed = slot < itemList.size();
  // Slots count from 0 but the nodes from 1: slot 0 is tex_icon1 and lab_item1.
  const std::string icon = FullPath(Format("Right/Upgrade/Information/tex_icon{0}", slot + 1)),
                    label = Format("Right/Upgrade/Information/lab_item{0}", slot + 1);
  // Set on every redraw, since a slot used by the last pet may be unused by this one.
  for (auto& path : {icon, FullPath(label), FullPath(label + "_value")}) GetChild(path)->SetActive(isUsed);
  if (!isUsed) return;
  const int key = itemList[slot];
  const auto& cost = itemDict.at(key);
  ItemPicture::Show(GetChildComponent<Image>(icon), ItemByCode(key));
  SetText(label, cost.name);
  // White when the player owns enough and red when not, with white dashes when there is no further
  // stage to pay for.
  SetText(label + "_value", !CanEvolve()    ? "[FFFFFF]--[-]"
                            : isEnough(key) ? Format("[FFFFFF]{0}[-]", cost.count)
                                            : Format("[FF0000]{0}[-]", cost.count));
  GetChild(FullPath(label + "_value/Enough"))->SetActive(CanEvolve());
  GetChild(FullPath(label + "_value/Enough/On"))->SetActive(isEnough(key));
}

bool PetWindow::isEnough(int itemCode) {
  SCRIPTED(PetWindow, isEnough, itemCode);
  // With no further stage everything counts as enough, and the lookup is skipped. Otherwise the
  // code must be one of the current costs, or at() throws.
  return !CanEvolve() || Owned(itemCode) >= itemDict.at(itemCode).count;
}

void PetWindow::refreshMaterail() {
  SCRIPTED(PetWindow, refreshMaterail);
  SetText("TopRight/Material/lab_count", std::to_string(Owned(MATERIAL_ITEM_CODE)));
}

// Shows the owned materials again, as the bag may have changed.
void PetWindow::onSelfInfoRes(const Bytes& ms) {
  SCRIPTED(PetWindow, onSelfInfoRes, ms);
  refreshMaterail();
  showUpgrade();
}

void PetWindow::onBtnMaterialClicked() {
  SCRIPTED(PetWindow, onBtnMaterialClicked);
  UIManager::OpenWindow("ConstellationTipWindow", {Helper::GetLanguage(kAboutMaterial)});
}

// Opens the tip that can sell the item, with `bought` as its callback, only for an item that is
// short and on sale. Currencies have negative keys and get the plain tip, as do items the player
// has enough of.
void PetWindow::ShowCostTip(std::size_t slot, MethodCallback1 bought) {
  if (slot >= itemList.size()) return;
  const int key = itemList[slot];
  if (key > 0 && !isEnough(key) && IsOnSale(key))
    UIManager::OpenWindow("ItemTip2", {ItemByCode(key), bought});
  else
    UIManager::OpenWindow("ItemTip", {false, ItemByCode(key)});
}

// The callback carries no slot number, so each slot has its own pair of methods that supply it.
void PetWindow::onBtnItems0Clicked() {
  SCRIPTED(PetWindow, onBtnItems0Clicked);
  ShowCostTip(0, {this, &PetWindow::OnItems0Buy});
}
void PetWindow::onBtnItems1Clicked() {
  SCRIPTED(PetWindow, onBtnItems1Clicked);
  ShowCostTip(1, {this, &PetWindow::OnItems1Buy});
}
void PetWindow::OnItems0Buy() {
  SCRIPTED(PetWindow, OnItems0Buy);
  OnItemsBuy(0);
}
void PetWindow::OnItems1Buy() {
  SCRIPTED(PetWindow, OnItems1Buy);
  OnItemsBuy(1);
}

void PetWindow::OnItemsBuy(int slot) {
  SCRIPTED(PetWindow, OnItemsBuy, slot);
  showUpgrade();  // both slots, as they may need the same currency
  refreshMaterail();
}

void PetWindow::onBtnUpgradeClicked() {
  SCRIPTED(PetWindow, onBtnUpgradeClicked);
  // The request carries just the pet's id. Success or refusal arrives in onPetUpgradeRes.
  if (Chosen()) AskedOnce::Ask<CS_PacketPetEvolReq>([&](auto& request) { request.petuid = Chosen()->id; });
}

void PetWindow::onBtnChangeClicked() {
  SCRIPTED(PetWindow, onBtnChangeClicked);
  if (Chosen()) UIManager::OpenWindow("PetChooseWindow", {Chosen()});
}

void PetWindow::onPetUpgradeRes(const Bytes& ms) {
  SCRIPTED(PetWindow, onPetUpgradeRes, ms);
  auto answer = Message::Read<CS_PacketPetEvolRes>(ms);
  if (!Helper::CheckServerErrorCode(answer->res)) return;
  TopUI::Instance().ShowTip(kEvolved);
  showUpgrade();
  // Reaching a stage and showing it are separate steps. This second request asks for the new stage
  // to be shown, and its answer arrives in onPetChangeShowRes, which redraws the cell and the pet
  // on the board.
  Client::Send<CS_PacketPetChangeEvolReq>([&](auto& request) {
    request.petuid = answer->petuid;
    request.evol = answer->evol;
  });
  if (const auto board = Board()) board->showUpgradeEff();
  SoundController::Instance->PlaySoundEffect(kEvolveSound);
}

void PetWindow::onPetChangeShowRes(const Bytes& ms) {
  SCRIPTED(PetWindow, onPetChangeShowRes, ms);
  auto answer = Message::Read<CS_PacketPetChangeEvolRes>(ms);
  // A failure is dropped without a message, and everything stays as it was drawn.
  if (answer->res != ret_error_code{} || !Chosen()) return;
  // The cell in the list is redrawn from its own record even if its pet is no longer the chosen
  // one. The steps after the loop concern the chosen pet alone.
  for (auto& cell : petList)
    if (cell->Data->id == answer->petuid) cell->SetData(cell->Data);
  if (Chosen()->id != answer->petuid) return;
  refreshPet(Chosen());
  ShowPetOnBoard();
  showUpgrade();
  // Comes after ShowPetOnBoard, so that the animation plays on the form just put there.
  if (const auto board = Board()) board->playAnim("lvup01");
}
