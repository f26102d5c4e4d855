/*
 * Holds the rules of a player's record: outfit lookups, flight and wedding room checks, lists of
 * owned ids, and the gold and diamond balances. Outfit questions read the Avatar array by place,
 * where 0 means nothing is worn. Each balance operation stores the new amount first and then
 * refreshes the overlay, which reacts only for the own player's record. The factories create a
 * record and, when given a packet, pass it to the matching update method; those methods consist of
 * the SCRIPTED line alone, so the contents come from the scripts.
 */
#include "client/model/player/role_data.hpp"

#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/ui/overlay/top_ui.hpp"

RECORD(RoleData);
FIELDS(RoleData, Exp, Level, CharmLevel, Charm, PopularLevel, Popularity, Constell, Name, Sign, Gender, Birth,
       Avatar, DefaultAvatar, TempAvatar, Gold, Diamond, HasFirstPay, Address, PayNum, VIPLevel, ConsumeLevel,
       ConsumeExp, CoupleID, CoupleStatus, CoupleLv, Tili, TiliNextSec, BadgeIdLst, MuseumList, PetID,
       PersonalBoardID, PetInfo, BabyInfo, ID);
FIELDS(RoleData, PartyDanceCoin, TumblerPlayCnt, RefuseLover, RefuseOrderEmail, HeadIcon, HeadIconUrl,
       HeadIconMd5, RefuseMountInvite, RefuseMountRequire, PenInfo, LotteryJiFen, mWeddingRoom, mbuildrolesec,
       mGodNum, mFansNum, mTeamIdx, mFlyState, mRoomTopCode, mRoomTopTime, mDriver, mPassengers, GuildInfo,
       RoomItemStates, GiftItemCode, GiftItemNum, RegisterTime);
// These have no fields of their own: they read and write places in Avatar and DefaultAvatar, so
// copying the arrays copies them too.
METHODS(RoleData, MountID, SetMountID, BaozuoID, SetBaozuoID, Color, SetColor, DefaultColor, SetDefaultColor);
MAY_BE_NONE(RoleData, PetInfo);
MAY_BE_NONE(RoleData, CreateFormData, data, 0);
MAY_BE_NONE(RoleData, SetHeadIconByPath, texture);
MAY_BE_NONE(RoleData, GetHeadIcon, texture);

namespace {

// Repeating a call changes nothing: adding 5 to {3, 5} leaves it as it is, and removing 3 twice
// gives {5} both times. New ids go to the end, and the others keep their order.
void AddOrRemove(std::vector<int>& list, int id, bool in) {
  auto found = std::find(list.begin(), list.end(), id);
  if (in && found == list.end())
    list.push_back(id);
  else if (!in && found != list.end())
    list.erase(found);
}

}  // namespace

// Outfit

int RoleData::GetAvatar(RolePart part) {
  SCRIPTED(RoleData, GetAvatar, part);
  // Throws std::out_of_range if a script or caller has left the array too short for this place.
  return Avatar.at(static_cast<std::size_t>(PlaceOf(part)));
}
// Both kinds of part share the one array; PlaceOf maps each to its index.
int RoleData::GetAvatar(IndependentPart part) {
  SCRIPTED(RoleData, GetAvatar, part);
  return Avatar.at(static_cast<std::size_t>(PlaceOf(part)));
}

void RoleData::CopyAvatar(Parts& outAvatar, const Parts& inAvatar) {
  SCRIPTED_STATIC(RoleData, CopyAvatar, outAvatar, inAvatar);
  // Overwrites in place and never resizes. A longer target keeps its tail, while a target of 60
  // given 61 codes has all 60 overwritten before at() throws.
  for (std::size_t i = 0; i < inAvatar.size(); ++i) outAvatar.at(i) = inAvatar[i];
}

bool RoleData::CanFly() {
  SCRIPTED(RoleData, CanFly);
  auto& items = ItemDataManager::Instance();
  // One worn item that can fly is enough. Empty places are skipped before the lookup, as 0 is no
  // item code.
  return std::any_of(Avatar.begin(), Avatar.end(),
                     [&](int code) { return code != 0 && items.GetItem(code)->CanFly; });
}

bool RoleData::isFlying() {
  SCRIPTED(RoleData, isFlying);
  // The state alone is not enough: it may still say flying after the item that allowed it was
  // taken off.
  return mFlyState == Qm::FLY_STATE::STATE_FLY && CanFly();
}

// Possessions

bool RoleData::CanUseWeddingScene(int id) {
  SCRIPTED(RoleData, CanUseWeddingScene, id);
  // Scenes 101 and 102 each need their own kind in the list. Any other id, such as 103, asks for
  // ROOMKIND_ALL, which must itself be listed; it does not stand in for the other two.
  auto kind = id == 101   ? Qm::ROOMKIND::ROOMKIND_WEDDING
              : id == 102 ? Qm::ROOMKIND::ROOMKIND_VIP_WEDDING
                          : Qm::ROOMKIND::ROOMKIND_ALL;
  return std::find(mWeddingRoom.begin(), mWeddingRoom.end(), kind) != mWeddingRoom.end();
}

bool RoleData::GetItemUsedStates(int id) {
  SCRIPTED(RoleData, GetItemUsedStates, id);
  // Uses find rather than [], so that asking about an unknown prop adds no entry. Unknown props
  // count as not in use.
  auto found = RoomItemStates.find(id);
  return found != RoomItemStates.end() && found->second;
}

void RoleData::ResetBadgeLst(int badgeId, bool inUse) {
  SCRIPTED(RoleData, ResetBadgeLst, badgeId, inUse);
  AddOrRemove(BadgeIdLst, badgeId, inUse);
}
// Takes the flag first and the id second, the reverse of ResetBadgeLst.
void RoleData::UpdateMuseumList(bool add, int id) {
  SCRIPTED(RoleData, UpdateMuseumList, add, id);
  AddOrRemove(MuseumList, id, add);
}

std::vector<std::shared_ptr<Qm::PenInfo>> RoleData::GetPenInfo() {
  SCRIPTED(RoleData, GetPenInfo);
  // The list is a copy but its entries are shared, so changing an entry also changes this record.
  return PenInfo;
}
std::vector<int> RoleData::GetGiftItemCode() {
  SCRIPTED(RoleData, GetGiftItemCode);
  return GiftItemCode;
}
std::vector<int> RoleData::GetGiftItemNum() {
  SCRIPTED(RoleData, GetGiftItemNum);
  return GiftItemNum;
}

// Balances

void RoleData::RefreshShownBalance() const {
  // Code that writes Gold or Diamond directly bypasses this, and the overlay is then not told.
  if (ID == RoleManager::Instance().UID()) TopUI::Instance().RefreshRiches();
}
void RoleData::SetGold(int num) {
  SCRIPTED(RoleData, SetGold, num);
  Gold = num;
  RefreshShownBalance();
}
void RoleData::AddGold(int num) {
  SCRIPTED(RoleData, AddGold, num);
  // Widened before adding, so the sum cannot overflow: 2,147,483,000 + 1,000 is held at
  // 2,147,483,647 instead of wrapping to a negative amount.
  Gold = ClampToInt(std::int64_t{Gold} + num);
  RefreshShownBalance();
}
// Does not check the funds: taking 300 from 100 leaves -200.
void RoleData::ReduceGold(int num) {
  SCRIPTED(RoleData, ReduceGold, num);
  Gold = ClampToInt(std::int64_t{Gold} - num);
  RefreshShownBalance();
}
void RoleData::SetDiamond(int num) {
  SCRIPTED(RoleData, SetDiamond, num);
  Diamond = num;
  RefreshShownBalance();
}
void RoleData::AddDiamond(int num) {
  SCRIPTED(RoleData, AddDiamond, num);
  Diamond = ClampToInt(std::int64_t{Diamond} + num);
  RefreshShownBalance();
}
void RoleData::ReduceDiamond(int num) {
  SCRIPTED(RoleData, ReduceDiamond, num);
  // Subtracts in 64 bits instead of adding -num, which would overflow for the smallest int.
  Diamond = ClampToInt(std::int64_t{Diamond} - num);
  RefreshShownBalance();
}

// Creating records. The scripts fill them.

std::shared_ptr<RoleData> RoleData::GetRoleData(std::shared_ptr<Qm::PacketUserInfo> pkt) {
  SCRIPTED_STATIC(RoleData, GetRoleData, pkt);
  auto data = std::make_shared<RoleData>();
  data->UpdateUserInfo(pkt);
  return data;
}
std::shared_ptr<RoleData> RoleData::GetRoleData(std::shared_ptr<Qm::PacketSlotUserInfo> pkt) {
  SCRIPTED_STATIC(RoleData, GetRoleData, pkt);
  auto data = std::make_shared<RoleData>();
  data->UpdateSlotUserInfo(pkt);
  return data;
}
std::shared_ptr<RoleData> RoleData::CreateFormData(std::shared_ptr<RoleData> data) {
  SCRIPTED_STATIC(RoleData, CreateFormData, data);
  // Null in gives null out, so callers must check the result if their record may be missing.
  return data ? std::make_shared<RoleData>() : nullptr;
}
std::shared_ptr<RoleData> RoleData::CreateFormGender(::Gender gender, std::vector<int> avatar) {
  SCRIPTED_STATIC(RoleData, CreateFormGender, gender, avatar);
  return std::make_shared<RoleData>();
}
std::shared_ptr<RoleData> RoleData::CreateFormID(int id, std::string nickname) {
  SCRIPTED_STATIC(RoleData, CreateFormID, id, nickname);
  return std::make_shared<RoleData>();
}

// Runs on fresh records from GetRoleData and on known ones from RoleManager::CheckRoleData, where
// everyone holding the record sees the change.
void RoleData::UpdateUserInfo(std::shared_ptr<Qm::PacketUserInfo> pkt) {
  SCRIPTED(RoleData, UpdateUserInfo, pkt);
}
void RoleData::UpdateSlotUserInfo(std::shared_ptr<Qm::PacketSlotUserInfo> pkt) {
  SCRIPTED(RoleData, UpdateSlotUserInfo, pkt);
}
void RoleData::UpdateNpcInfo(std::shared_ptr<Qm::NpcInfo> npc) { SCRIPTED(RoleData, UpdateNpcInfo, npc); }
void RoleData::UpdateUserInfoDetail(std::shared_ptr<Qm::CS_PacketUserinfoDetailRes> pkt) {
  SCRIPTED(RoleData, UpdateUserInfoDetail, pkt);
}
void RoleData::UpdateUpdateInfo(std::shared_ptr<Qm::PacketUpdateInfo> pkt) {
  SCRIPTED(RoleData, UpdateUpdateInfo, pkt);
}
void RoleData::UpdateLevelInfo(int addexp, int newlevel) {
  SCRIPTED(RoleData, UpdateLevelInfo, addexp, newlevel);
}
int RoleData::CurLoginDay() {
  SCRIPTED(RoleData, CurLoginDay);
  return 0;
}
