/*
 * Lets a player pick a pet from a list, feed it and evolve it. Button handlers send requests, and
 * the on...Res methods read the server's answers and redraw what changed. The feeding and evolving
 * methods all work on the pet that Chosen() finds through currentPet. showUpgrade fills itemList
 * and itemDict, which isEnough and the cost slots then read, so it has to run before them.
 */
#pragma once
#include "client/items/item_pet_info.hpp"
#include "client/model/pets/pet_manager.hpp"
#include "client/pets/pet_food_info.hpp"
#include "client/ui/ui_window.hpp"

class PetAvatarBoardWindow;

// The pets' window: list, the chosen pet on its stand, feeding and evolving.
class PetWindow : public UIWindow {
 public:
  static constexpr int MATERIAL_ITEM_CODE = 100201;
  // One cost of evolving: the name to show and the amount required, not the amount owned.
  struct PetUpgradeItem {
    std::string name;
    int count = 0;
  };

  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void onTogChanged();
  void onBtnCloseClicked();
  void onBtnHelpClicked();
  void onBtnShopClicked();

  // The list of pets
  void onPetInfoRes(const Bytes& ms);
  void showPets();
  void onCentered(Node* centered);
  void onPetClicked(Node* button);
  void refreshPet(PetManager::Record pet);
  void onBtnEquipClicked();
  void onBtnRemoveClicked();
  void onPetEquipRes(const Bytes& ms);
  void onBtnRenameClicked();
  void onPetRenameRes(const Bytes& ms);

  // Feeding and evolving: pet_window_care.cpp
  void showFoods();
  void onFoodSelect(Value row);
  void refreshFood(int itemCode, int left);
  void onPetFeedRes(const Bytes& ms);
  void showUpgrade();
  void refreshMaterail();
  bool isEnough(int itemCode);
  void onSelfInfoRes(const Bytes& ms);
  void onBtnMaterialClicked();
  void onBtnItems0Clicked();
  void onBtnItems1Clicked();
  void OnItems0Buy();
  void OnItems1Buy();
  void OnItemsBuy(int slot);
  void onBtnUpgradeClicked();
  void onBtnChangeClicked();
  void onPetUpgradeRes(const Bytes& ms);
  void onPetChangeShowRes(const Bytes& ms);

  Ref<ItemPetInfo> currentPet;  // the chosen cell
  std::vector<int> itemList;    // cost of evolving: item codes, -1 for gold and -2 for diamonds

 private:
  static std::string FullPath(const std::string& path) { return "Mask/Board/" + path; }
  void SetText(const std::string& path, const std::string& text);
  // Null while no cell is chosen, so callers test it before they use the pet.
  PetManager::Record Chosen() const { return currentPet ? currentPet->Data : nullptr; }
  static Maybe<PetAvatarBoardWindow> Board();  // none unless it is open
  void ShowPetOnBoard();
  void MarkFollowingPet();
  void ShowName(const std::string& name);
  void ShowFullness(int feed);
  void SetFollowing(bool along);
  void Rename(Args answer);
  bool CanEvolve() const;
  void ShowEvolutionCost(std::size_t slot);
  void ShowCostTip(std::size_t slot, MethodCallback1 bought);

  std::vector<std::unique_ptr<ItemPetInfo>> petList;
  std::vector<std::unique_ptr<PetFoodInfo>> petFoodList;
  // Keyed by the codes in itemList and rebuilt together with it. Lookups use at(), so a code that
  // is in the list but not here would throw.
  std::map<int, PetUpgradeItem> itemDict;
};
