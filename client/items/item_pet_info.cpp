/*
 * Fills a pet's cell with its icon, quality frame and a mark if it is the one the player has
 * equipped.
 */
#include "client/items/item_pet_info.hpp"

#include "client/config/data_manager.hpp"
#include "client/config/rows/guilds.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/pieces/item_picture.hpp"

CLASS(ItemPetInfo, ChildWindow);
CONSTRUCTOR(ItemPetInfo, Node*);
FIELDS(ItemPetInfo, Data);

void ItemPetInfo::SetData(std::shared_ptr<Qm::PetInfo> data) {
  SCRIPTED(ItemPetInfo, SetData, data);
  Data = data;
  // ItemPicture takes an item, so this one is made just to carry the pet's icon.
  auto looks = std::make_shared<Item>();
  looks->Avatar = DataManager::Instance()._petInfoDatas->GetUnit(data->itemcode)->icon;
  ItemPicture::Show(GetChildComponent<Image>("tex_icon"), looks);
  Helper::SetCommomItemQuality(GetChildComponent<Sprite>("frame"),
                               ItemDataManager::Instance().GetItem(data->itemcode)->Quality);
  auto me = RoleManager::Instance().SelfData();
  // Compared by `id`, so another pet with the same `itemcode` isn't marked. Without player data or
  // a pet the mark is off.
  checkEquiped(me && me->PetInfo && me->PetInfo->id == data->id);
}

void ItemPetInfo::checkEquiped(bool isEquiped) {
  SCRIPTED(ItemPetInfo, checkEquiped, isEquiped);
  GetChild("equiped")->SetActive(isEquiped);
}
