// The cast of a wedding, and the rewards of its staff.
#include "client/config/data_manager.hpp"
#include "client/config/rows/guides.hpp"
#include "client/core/helper.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "client/ui/ui_manager.hpp"

using namespace Qm;

namespace {
constexpr int kForSpeaker = 2431, kForBestMan = 2432, kForBridesmaid = 2433;
// Later rows count on from these: place 3 gets number 1003 and name text 2415.
constexpr int kFirstNumber = 1000, kFirstName = 2412;  // player number and name text of the first row
// Places below this one are male, this one and those after it female.
constexpr std::size_t kFirstGirl = 3;
// `kRewards` runs parallel to `staff`, so both need the same length and order. `kReward` is the
// caption for a player who holds none of the places.
constexpr int kReward = 30,
              kRewards[] = {kForSpeaker, kForBestMan, kForBestMan, kForBridesmaid, kForBridesmaid};
}  // namespace

// Ignores none and slots other than 0 and 1, so a cached person stays until another replaces them.
void LoversTreeMgr::CacheWeddingVeil(int slot, Person info) {
  SCRIPTED(LoversTreeMgr, CacheWeddingVeil, slot, info);
  if (info && slot >= 0 && slot < std::ssize(pair)) pair[static_cast<std::size_t>(slot)] = info;
}
MAY_BE_NONE(LoversTreeMgr, CacheWeddingVeil, info);

LoversTreeMgr::Person LoversTreeMgr::GetCacheWeddingVeil(int slot) {
  SCRIPTED(LoversTreeMgr, GetCacheWeddingVeil, slot);
  return slot >= 0 && slot < std::ssize(pair) ? pair[static_cast<std::size_t>(slot)] : nullptr;
}
MAY_BE_NONE(LoversTreeMgr, GetCacheWeddingVeil, 0);

// Works on the person passed in and leaves the cached pair as it is.
LoversTreeMgr::Person LoversTreeMgr::GetWeddingVeil(Person info) {
  SCRIPTED(LoversTreeMgr, GetWeddingVeil, info);
  return info ? RoleData::CreateFormData(info) : nullptr;
}
MAY_BE_NONE(LoversTreeMgr, GetWeddingVeil, info, 0);

// Builds a person from the table row with index `slot`, or returns none if there is no such row.
// The result is a new object each time, so `Staff` can give it a number, gender and name without
// changing the table.
LoversTreeMgr::Person LoversTreeMgr::GetWeddingNpcCfg(int slot) {
  SCRIPTED(LoversTreeMgr, GetWeddingNpcCfg, slot);
  auto& people = *DataManager::Instance()._WeddingnpcDatas;
  if (slot < 0 || slot >= std::ssize(*people.ListTable::GetUnits())) return nullptr;
  auto& row = *people.GetUnit(slot);
  auto person = std::make_shared<RoleData>();
  for (int code : {row.face, row.hair, row.coat, row.pant, row.one, row.shoes}) {
    // A 0 in the row means that this piece of clothing is not set.
    if (!code) continue;
    auto item = ItemDataManager::Instance().GetItem(code);
    // `Site` is the index into `Avatar`, so it is checked against both ends before use. Items of
    // another type are skipped, and their place keeps its initial value.
    if (item->Type == 0 && item->Site >= 0 && item->Site < std::ssize(person->Avatar))
      person->Avatar[static_cast<std::size_t>(item->Site)] = code;
  }
  // Copied only after the loop, so that both outfits hold the same pieces.
  person->DefaultAvatar = person->Avatar;
  return person;
}
MAY_BE_NONE(LoversTreeMgr, GetWeddingNpcCfg, 0);

// Prefers the cached person and otherwise makes a replacement from the table. The replacement is
// not stored in `staff`, so a real person cached later takes the place at once. `place` is not
// checked here and must be below 5; the getters pass 0 to 4.
LoversTreeMgr::Person LoversTreeMgr::Staff(std::size_t place) {
  if (staff[place]) return staff[place];
  auto person = GetWeddingNpcCfg(static_cast<int>(place));
  if (!person) return nullptr;
  person->ID = kFirstNumber + static_cast<int>(place);
  person->Gender = place < kFirstGirl ? Gender::Boy : Gender::Girl;
  person->Name = Helper::GetLanguage(kFirstName + static_cast<int>(place));
  return person;
}

// Unlike `CacheWeddingVeil`, this stores none as well, which empties the place and makes `Staff`
// fall back on the table. The four setters below do the same for places 1 to 4.
void LoversTreeMgr::CachePastorData(Person info) {
  SCRIPTED(LoversTreeMgr, CachePastorData, info);
  staff[0] = info;
}
MAY_BE_NONE(LoversTreeMgr, CachePastorData, info);
LoversTreeMgr::Person LoversTreeMgr::GetPastorData() {
  SCRIPTED(LoversTreeMgr, GetPastorData);
  return Staff(0);
}
MAY_BE_NONE(LoversTreeMgr, GetPastorData, 0);

void LoversTreeMgr::CacheBestMan1Data(Person info) {
  SCRIPTED(LoversTreeMgr, CacheBestMan1Data, info);
  staff[1] = info;
}
MAY_BE_NONE(LoversTreeMgr, CacheBestMan1Data, info);
LoversTreeMgr::Person LoversTreeMgr::GetBestMan1Data() {
  SCRIPTED(LoversTreeMgr, GetBestMan1Data);
  return Staff(1);
}
MAY_BE_NONE(LoversTreeMgr, GetBestMan1Data, 0);

void LoversTreeMgr::CacheBestMan2Data(Person info) {
  SCRIPTED(LoversTreeMgr, CacheBestMan2Data, info);
  staff[2] = info;
}
MAY_BE_NONE(LoversTreeMgr, CacheBestMan2Data, info);
LoversTreeMgr::Person LoversTreeMgr::GetBestMan2Data() {
  SCRIPTED(LoversTreeMgr, GetBestMan2Data);
  return Staff(2);
}
MAY_BE_NONE(LoversTreeMgr, GetBestMan2Data, 0);

void LoversTreeMgr::CacheBestGirl1Data(Person info) {
  SCRIPTED(LoversTreeMgr, CacheBestGirl1Data, info);
  staff[3] = info;
}
MAY_BE_NONE(LoversTreeMgr, CacheBestGirl1Data, info);
LoversTreeMgr::Person LoversTreeMgr::GetBestGirl1Data() {
  SCRIPTED(LoversTreeMgr, GetBestGirl1Data);
  return Staff(3);
}
MAY_BE_NONE(LoversTreeMgr, GetBestGirl1Data, 0);

void LoversTreeMgr::CacheBestGirl2Data(Person info) {
  SCRIPTED(LoversTreeMgr, CacheBestGirl2Data, info);
  staff[4] = info;
}
MAY_BE_NONE(LoversTreeMgr, CacheBestGirl2Data, info);
LoversTreeMgr::Person LoversTreeMgr::GetBestGirl2Data() {
  SCRIPTED(LoversTreeMgr, GetBestGirl2Data);
  return Staff(4);
}
MAY_BE_NONE(LoversTreeMgr, GetBestGirl2Data, 0);

// Unpacks each reward into its items, adds up equal items, picks a caption by the player's place
// among the staff, then shows and reports the same lists.
void LoversTreeMgr::onWeddingStaffRewardRes(const Bytes& ms) {
  SCRIPTED(LoversTreeMgr, onWeddingStaffRewardRes, ms);
  auto rewards = Message::Read<CS_PacketRoomWeddingStaffRewardRes>(ms)->rewardid;
  if (rewards.empty()) return;
  std::vector<int> codes, counts;  // items of all rewards, without duplicates
  for (int reward : rewards) {
    auto pack = ItemDataManager::Instance().GetItem(reward);
    // Stops at the end of the shorter list, so an item without a count, or a count without an
    // item, is left out.
    for (std::size_t i = 0; i < std::min(pack->SubItems.size(), pack->SubItemNums.size()); ++i) {
      // An item not yet listed gives `codes.size()`, the index it gets when added. `codes` and
      // `counts` grow together: packs of items 5, 6 with counts 1, 2 and of item 5 with count 3
      // give codes 5, 6 and counts 4, 2.
      const auto place =
          static_cast<std::size_t>(std::ranges::find(codes, pack->SubItems[i]) - codes.begin());
      if (place == codes.size()) codes.push_back(pack->SubItems[i]), counts.push_back(0);
      // The sum is made in 64 bits and then clamped, as adding two large int values could
      // overflow.
      counts[place] = ClampToInt(std::int64_t{counts[place]} + pack->SubItemNums[i]);
    }
  }
  int text = kReward;
  // Counts down from 4 to 0 without stopping at a match, so a player found in several places gets
  // the caption of the lowest.
  for (std::size_t place = staff.size(); place-- > 0;)
    if (auto person = Staff(place); person && person->ID == RoleManager::Instance().UID())
      text = kRewards[place];
  const std::string caption = Helper::GetLanguage(text);
  UIManager::OpenWindow("CommonRewardWindow", {codes, counts, caption});
  AliCollection::gainItems(caption, codes, counts);
}
