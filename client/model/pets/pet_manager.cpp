/*
 * Keeps the player's pets in step with the server's answers. A full list replaces `pets`, while
 * the smaller answers change one record in place, mostly through Apply. Whenever the following pet
 * may have changed, SetCurrentPet copies it to the player's role data and lets the scripts redraw
 * it. Comparing an incoming list with the old current pet sets the two news flags, which wait for
 * TellNews.
 */
#include "client/model/pets/pet_manager.hpp"

#include "client/config/data_manager.hpp"
#include "client/config/rows/guilds.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/pets.hpp"
#include "client/ui/overlay/top_ui.hpp"

CLASS(PetManager, LuaObjectBase);
FIELDS(PetManager, pets, currentPet, isLevelUp, needMsgFeed);
MAY_BE_NONE(PetManager, currentPet);
MAY_BE_NONE(PetManager, getPet, 0);
MAY_BE_NONE(PetManager, getPetByItemCode, 0);

using namespace Qm;

PetManager::PetManager() {
  Listen(MH_RESET, MA_RESET, {this, &PetManager::AppReset});
  Listen<CS_PacketPetInfoRes>({this, &PetManager::onPetInfoRes});
  Listen<CS_PacketPetEvolRes>({this, &PetManager::onPetUpgradeRes});
  Listen<CS_PacketPetChangeEvolRes>({this, &PetManager::onPetChangeShowRes});
  Listen<CS_PacketPetRenameRes>({this, &PetManager::onPetRenameRes});
  Listen<CS_PacketPetFeedRes>({this, &PetManager::onPetFeedRes});
  Listen<CS_PacketPetEquipRes>({this, &PetManager::onPetEquipRes});
}

void PetManager::AppReset(Args pars) {
  SCRIPTED(PetManager, AppReset, pars);
  pets.clear();
  currentPet = nullptr;
  isLevelUp = needMsgFeed = false;
}

void PetManager::petInfoReq() {
  SCRIPTED(PetManager, petInfoReq);
  Client::Send<CS_PacketPetInfoReq>([](auto&) {});
}

Held<PetDetail> PetManager::Row(int itemCode) {
  return DataManager::Instance()._petInfoDatas->GetUnit(itemCode);
}

// Compares the types in the pets' rows, so another stage of the same pet counts too. `itemCode`
// and the codes of the owned pets must have rows.
bool PetManager::petExist(int itemCode) {
  SCRIPTED(PetManager, petExist, itemCode);
  return std::ranges::any_of(pets,
                             [&](auto& pet) { return Row(pet->itemcode)->type == Row(itemCode)->type; });
}

PetManager::Record PetManager::getPet(std::uint32_t id) {
  SCRIPTED(PetManager, getPet, id);
  auto found = std::ranges::find(pets, id, &PetInfo::id);
  return found == pets.end() ? nullptr : *found;
}

// Matches the whole code, stage digit included, so unlike petExist it misses a pet that is shown
// at another stage.
PetManager::Record PetManager::getPetByItemCode(int itemCode) {
  SCRIPTED(PetManager, getPetByItemCode, itemCode);
  auto found = std::ranges::find(pets, itemCode, &PetInfo::itemcode);
  return found == pets.end() ? nullptr : *found;
}

std::string PetManager::getPetSkillDesc(Record pet) {
  SCRIPTED(PetManager, getPetSkillDesc, pet);
  auto row = Row(pet->itemcode);
  const int unit = row->skill == 2 || row->skill == 4 ? 1 : 100;  // other skills' values are in hundredths
  // Both values are divided before the level is applied, and remainders are dropped. A basic value
  // of 500 and a step of 150 give 5 and 1, so level 3 shows 5 + 1 * 2 = 7. Negative values count
  // as 0.
  const int base = std::max(row->skillbasic, 0) / unit, step = std::max(row->skilllvup, 0) / unit;
  std::string text = row->skillinfo;
  // The row's text holds line breaks as a backslash and an "n"; each becomes a real one.
  for (std::size_t at; (at = text.find("\\n")) != std::string::npos;) text.replace(at, 2, "\n");
  return Format(text, base + step * (pet->level - 1), step);
}

void PetManager::openPetResolve(std::vector<int> itemCodes, std::vector<int> counts) {
  SCRIPTED(PetManager, openPetResolve, itemCodes, counts);
  std::vector<BagData> datas;
  // Codes and counts are paired by position; what the longer list has left over is dropped.
  for (std::size_t i = 0; i < std::min(itemCodes.size(), counts.size()); ++i)
    datas.push_back({itemCodes[i], counts[i]});
  openPetResolve(datas);
}

void PetManager::openPetResolve(std::vector<BagData> datas) {
  SCRIPTED(PetManager, openPetResolve, datas);
  // Keeps only pets of a type the player has. The item type is tested first, so petExist never
  // looks for the pet row of another kind of item.
  std::erase_if(datas, [this](auto& thing) {
    return ItemDataManager::Instance().GetItem(thing.ID)->Type != static_cast<int>(BIGTYPE::BIGTYPE_AVPET) ||
           !petExist(thing.ID);
  });
  if (!datas.empty()) UIManager::OpenWindow("PetResolveWindow", {Value(datas)});
}

void PetManager::TellNews() {
  SCRIPTED(PetManager, TellNews);
  constexpr int kHungry = 7022;
  // One piece of news per call, the level first. A pending hunger tip keeps its flag and comes up
  // in a later call, once isLevelUp has been cleared.
  if (isLevelUp)
    UIManager::OpenWindow("PetLevelUpWindow");
  else if (std::exchange(needMsgFeed, false))
    TopUI::Instance().ShowTip(kHungry);
}

// Answers

void PetManager::ShowOwnPet() { SCRIPTED(PetManager, ShowOwnPet); }

// Null means that no pet follows, which the role data shows as PetID 0. Without a player only
// currentPet changes. ShowOwnPet comes last so that it finds the new values in place.
void PetManager::SetCurrentPet(Record pet) {
  currentPet = pet;
  auto me = RoleManager::Instance().SelfData();
  if (!me) return;
  me->PetInfo = pet;
  me->PetID = pet ? pet->itemcode : 0;
  ShowOwnPet();
}

void PetManager::onPetInfoRes(const Bytes& ms) {
  SCRIPTED(PetManager, onPetInfoRes, ms);
  pets = Message::Read<CS_PacketPetInfoRes>(ms)->petinfo;
  // currentPet still holds the record from before this answer, so old and new can be compared;
  // SetCurrentPet below ends that. Going from level 4 to 5 while equipped sets isLevelUp, and feed
  // going from 3 to 0 sets needMsgFeed. A pet that was already hungry does not set it again. Using
  // |= keeps news that has not been shown yet.
  if (auto now = currentPet ? getPet(currentPet->id) : nullptr) {
    isLevelUp |= currentPet->level >= 1 && now->level > currentPet->level && now->equiped;
    needMsgFeed |= currentPet->feed >= 1 && now->feed <= 0;
  }
  Record along;
  for (auto& pet : pets)
    if (pet->equiped) along = pet;
  SetCurrentPet(along);
}

// Changes the record in `pets` itself, and does nothing if the server refused or the pet is
// unknown. If it is the following pet, SetCurrentPet runs again so that the role data picks up,
// for example, a new item code.
template <class Reply, class Change>
void PetManager::Apply(const Bytes& ms, Change change) {
  auto answer = Message::Read<Reply>(ms);
  auto pet = getPet(static_cast<std::uint32_t>(answer->petuid));
  if (answer->res != ret_error_code{} || !pet) return;
  change(*pet, *answer);
  if (pet == currentPet) SetCurrentPet(pet);
}

void PetManager::onPetUpgradeRes(const Bytes& ms) {
  SCRIPTED(PetManager, onPetUpgradeRes, ms);
  // Only the highest stage reached changes here; the stage on show is set by onPetChangeShowRes.
  Apply<CS_PacketPetEvolRes>(ms, [](auto& pet, auto& answer) { pet.maxevol = answer.evol; });
}

void PetManager::onPetChangeShowRes(const Bytes& ms) {
  SCRIPTED(PetManager, onPetChangeShowRes, ms);
  Apply<CS_PacketPetChangeEvolRes>(ms, [](auto& pet, auto& answer) {
    pet.curevol = answer.evol;
    pet.itemcode = answer.itemcode;
  });
}

void PetManager::onPetRenameRes(const Bytes& ms) {
  SCRIPTED(PetManager, onPetRenameRes, ms);
  Apply<CS_PacketPetRenameRes>(ms, [](auto& pet, auto& answer) { pet.name = answer.name; });
}

void PetManager::onPetFeedRes(const Bytes& ms) {
  SCRIPTED(PetManager, onPetFeedRes, ms);
  Apply<CS_PacketPetFeedRes>(ms, [](auto& pet, auto& answer) {
    // The new value is worked out here from the food's own Value and capped at kFull: 90 plus 20
    // gives 100.
    pet.feed = std::min(pet.feed + ItemDataManager::Instance().GetItem(answer.itemcode)->Value, kFull);
  });
}

// Handled here because the window may have closed by then.
void PetManager::onPetEquipRes(const Bytes& ms) {
  SCRIPTED(PetManager, onPetEquipRes, ms);
  auto answer = Message::Read<CS_PacketPetEquipRes>(ms);
  // Does not use Apply, which refreshes only a pet that already follows. Taking the pet off, or an
  // id that is not in `pets`, leaves no current pet.
  if (answer->res == ret_error_code{}) SetCurrentPet(answer->equip ? getPet(answer->petuid) : nullptr);
}
