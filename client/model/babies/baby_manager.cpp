/*
 * Keeps the client's copy of the couple's babies, their clothes and their tasks in step with the
 * server. Answers arrive through the listeners set up in the constructor; a handler patches the
 * local records, sends a new request whose answer replaces them, or does both. Records are shared
 * pointers, so a patch made through GetBaby shows in myBabysInfo at once. Clothes tried on in the
 * shop are held apart, by baby id, and leave the records alone until the server reports them as
 * worn.
 */
#include "client/model/babies/baby_manager.hpp"

#include "client/core/helper.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/protocol/messages/couple_house.hpp"

CLASS(BabyManager, LuaObjectBase);
FIELDS(BabyManager, myBabysInfo, oldBabysInfo, babyAvatars, m_TaskRefreshTime, m_TaskFastCompletePrice,
       m_TaskList, m_BabyTaskReady, m_BabyEvolutionReady, m_BabyTaskRewardReady);
METHODS(BabyManager, MyBabyInfo, OldBabyInfo, GetSavedItems);
MAY_BE_NONE(BabyManager, GetBaby, 0);
MAY_BE_NONE(BabyManager, GetBabyByGender, 0);

using namespace Qm;

BabyManager::BabyManager() {
  Listen(MH_RESET, MA_RESET, {this, &BabyManager::AppReset});
  Listen<CS_PacketBabyInfoRes>({this, &BabyManager::OnBabyInfoRes});
  Listen<CS_PacketBabyUpdateRes>({this, &BabyManager::OnBabyUpdateRes});
  Listen<CS_PacketBabyAdoptRes>({this, &BabyManager::OnBabyAdoptRes});
  Listen<CS_PacketBabyCallbackRes>({this, &BabyManager::OnBabyCallBackRes});
  Listen<CS_PacketBabyFeedRes>({this, &BabyManager::OnBabyFeedRes});
  Listen<CS_PacketBabyPlayRes>({this, &BabyManager::OnBabyPlayRes});
  Listen<CS_PacketBabyOutRes>({this, &BabyManager::OnBabyOutRes});
  Listen<CS_PacketBabyTaskInfoRes>({this, &BabyManager::OnBabyTaskInfoRes});
  Listen<CS_PacketBabyTaskUpdateRes>({this, &BabyManager::OnBabyTaskUpdateRes});
  Listen<CS_PacketBabyTaskRefreshRes>({this, &BabyManager::OnBabyTaskRefreshRes});
  Listen<CS_PacketBabyTaskTakeRes>({this, &BabyManager::OnBabyTakeTaskRes});
  Listen<CS_PacketBabyTaskCompleteRes>({this, &BabyManager::OnBabyCompleteTaskRes});
  Listen<CS_PacketBabyTaskGetRes>({this, &BabyManager::OnBabyTaskGetRewardRes});
  Listen<CS_PacketBabyEvolRes>({this, &BabyManager::OnBabyEvolUpRes});
  Listen<CS_PacketBabyRenameRes>({this, &BabyManager::OnBabyRenameRes});
  Listen<CS_PacketBabyAvatarRes>({this, &BabyManager::OnBabyEquipRes});
}

void BabyManager::Init() { SCRIPTED(BabyManager, Init); }
void BabyManager::CheckBabyReady() { SCRIPTED(BabyManager, CheckBabyReady); }

// Clears the couple's data, as another player may sign in next.
void BabyManager::AppReset(Args pars) {
  SCRIPTED(BabyManager, AppReset, pars);
  myBabysInfo.clear();
  oldBabysInfo.clear();
  babyAvatars.clear();
  m_TaskList.clear();
  _BagItems.clear();
  for (auto& [baby, saved] : shopSavedItem) saved.clear();  // scripts may hold these lists
  m_TaskRefreshTime = 0;
  m_BabyTaskReady = m_BabyEvolutionReady = m_BabyTaskRewardReady = false;
}

// Queries

BabyManager::Record BabyManager::GetBaby(int id) {
  SCRIPTED(BabyManager, GetBaby, id);
  auto found = std::ranges::find(myBabysInfo, id, &BabyInfo::id);
  return found == myBabysInfo.end() ? nullptr : *found;
}

// Returns the first match in list order, so with two babies of the same gender the later one is
// found only by id.
BabyManager::Record BabyManager::GetBabyByGender(int gender) {
  SCRIPTED(BabyManager, GetBabyByGender, gender);
  auto found = std::ranges::find(myBabysInfo, static_cast<GENDER>(gender), &BabyInfo::gender);
  return found == myBabysInfo.end() ? nullptr : *found;
}

Held<BabyAvatar> BabyManager::GetBabyAvatar(int id) {
  SCRIPTED(BabyManager, GetBabyAvatar, id);
  auto found = std::ranges::find(babyAvatars, id, &BabyAvatar::itemcode);
  return found == babyAvatars.end() ? nullptr : *found;
}

bool BabyManager::IsGarment(const Item& item) {
  return item.Type == static_cast<int>(BIGTYPE::BIGTYPE_BABY_AVATAR);
}

// Returns a copy, so changing it leaves the stored amount alone; amounts change through AddItem
// and DelItem. An unknown id gives a default BagData and adds no entry.
BagData BabyManager::GetItem(int id) {
  SCRIPTED(BabyManager, GetItem, id);
  auto found = _BagItems.find(id);
  return found == _BagItems.end() ? BagData{} : found->second;
}

int BabyManager::GetItemCount(int id) {
  SCRIPTED(BabyManager, GetItemCount, id);
  return static_cast<int>(GetItem(id).Number);
}

std::vector<BagData> BabyManager::GetItems() {
  SCRIPTED(BabyManager, GetItems);
  std::vector<BagData> items;
  for (auto& [id, item] : _BagItems) items.push_back(item);
  return items;
}

// Amounts of the same ID add up: adding 2 and then 3 leaves one entry with 5. A caller that has a
// new total must therefore remove the old entry first, as OnBabyInfoRes does by clearing the map.
void BabyManager::AddItem(BagData data) {
  SCRIPTED(BabyManager, AddItem, data);
  auto [known, isNew] = _BagItems.try_emplace(data.ID, data);
  if (!isNew) known->second.Number += data.Number;
}

// Lowers the amount but keeps the entry, so GetItems still lists an item whose amount has reached
// 0. An unknown ID is ignored.
void BabyManager::DelItem(BagData data) {
  SCRIPTED(BabyManager, DelItem, data);
  if (auto known = _BagItems.find(data.ID); known != _BagItems.end()) known->second.Number -= data.Number;
}

// Items tried on

void BabyManager::AddSavedItem(int babyid, int itemid) {
  SCRIPTED(BabyManager, AddSavedItem, babyid, itemid);
  auto kind = [](int code) { return ItemDataManager::Instance().GetItem(code)->SubType; };
  auto& saved = shopSavedItem[babyid];
  // Drops the item tried on for the same body part, which keeps the list at one item per subtype.
  // Items are compared by their SubType, not by their code.
  if (auto other = std::ranges::find(saved, kind(itemid), kind); other != saved.end()) saved.erase(other);
  auto baby = GetBaby(babyid);
  // An item the baby already wears is not saved, so picking it just undoes the try-on. If hair A
  // is worn and hair B is saved, adding A removes B and leaves no saved hair. For a baby that is
  // not in myBabysInfo the item is saved without this check.
  if (!baby || !std::ranges::count(baby->avatarid, itemid)) saved.push_back(itemid);
}

void BabyManager::RemoveSavedItem(int babyid, int itemid) {
  SCRIPTED(BabyManager, RemoveSavedItem, babyid, itemid);
  auto& saved = shopSavedItem[babyid];
  if (auto found = std::ranges::find(saved, itemid); found != saved.end()) saved.erase(found);
}

void BabyManager::ClearSavedItems(int babyid) {
  SCRIPTED(BabyManager, ClearSavedItems, babyid);
  // Empties the lists but keeps their map entries, because GetSavedItems hands out references to
  // them. Erasing an entry would leave such a reference dangling.
  for (auto& [baby, saved] : shopSavedItem)
    if (!babyid || baby == babyid) saved.clear();
}

// Looks the baby up with find rather than with operator[], so that asking for a count adds no
// empty list to the map.
int BabyManager::GetSavedItemCount(int babyid) {
  SCRIPTED(BabyManager, GetSavedItemCount, babyid);
  auto found = shopSavedItem.find(babyid);
  return found == shopSavedItem.end() ? 0 : static_cast<int>(found->second.size());
}

// Requests and answers

void BabyManager::GetBabyInfo() {
  SCRIPTED_STATIC(BabyManager, GetBabyInfo);
  Client::Send<CS_PacketBabyInfoReq>();
}

void BabyManager::SendBabyTaskInfoReq() {
  SCRIPTED_STATIC(BabyManager, SendBabyTaskInfoReq);
  Client::Send<CS_PacketBabyTaskInfoReq>();
}

// Replaces the whole state rather than merging it, so local patches made before this answer give
// way to the server's data. Other handlers rely on this when they call GetBabyInfo instead of
// working out a change themselves.
void BabyManager::OnBabyInfoRes(const Bytes& ms) {
  SCRIPTED(BabyManager, OnBabyInfoRes, ms);
  auto answer = Message::Read<CS_PacketBabyInfoRes>(ms);
  myBabysInfo = answer->babyinfo;
  oldBabysInfo = answer->babyinfo_callback;
  babyAvatars = answer->babyavatar;
  m_TaskFastCompletePrice = answer->taskcomplete_price;
  _BagItems.clear();
  // Codes and amounts come as two parallel lists. Stopping at the shorter one keeps the index
  // within both: with 3 codes and 2 amounts, the third code is left out.
  for (std::size_t i = 0; i < std::min(answer->itemcode.size(), answer->itemcnt.size()); ++i)
    AddItem({answer->itemcode[i], answer->itemcnt[i]});
  CheckBabyReady();
}

// The message serves only as a signal and its content is not read. CheckBabyReady is not needed
// here, since OnBabyInfoRes calls it once the new data is in.
void BabyManager::OnBabyUpdateRes(const Bytes& ms) {
  SCRIPTED(BabyManager, OnBabyUpdateRes, ms);
  GetBabyInfo();
}

// Shared path of the answers that carry a result code in `res`. `change` runs only if Helper
// accepts the code, so handlers need no check of their own, while CheckBabyReady runs after a
// refusal too. `change` gets a reference to the decoded answer, which lives only until Apply
// returns.
template <class Reply, class Change>
void BabyManager::Apply(const Bytes& ms, Change change) {
  auto answer = Message::Read<Reply>(ms);
  if (Helper::CheckServerErrorCode(answer->res)) change(*answer);
  CheckBabyReady();
}

void BabyManager::OnBabyAdoptRes(const Bytes& ms) {
  SCRIPTED(BabyManager, OnBabyAdoptRes, ms);
  Apply<CS_PacketBabyAdoptRes>(ms, [this](auto& answer) {
    if (answer.babyinfo) myBabysInfo.push_back(answer.babyinfo);
  });
}

void BabyManager::OnBabyCallBackRes(const Bytes& ms) {
  SCRIPTED(BabyManager, OnBabyCallBackRes, ms);
  Apply<CS_PacketBabyCallbackRes>(ms, [this](auto& answer) {
    auto found = std::ranges::find(oldBabysInfo, answer.babyid, &BabyInfo::id);
    if (found == oldBabysInfo.end()) return;
    // The record is copied to the current babies before the erase, as erasing makes `found`
    // invalid. A repeated answer finds nothing in oldBabysInfo and so cannot add the baby twice.
    myBabysInfo.push_back(*found);
    oldBabysInfo.erase(found);
  });
}

namespace {
// Deducts the player's used items; refetches the record if the partner used them.
void DeductUsedItems(auto& answer) {
  // The items are taken from the player's general bag in BagDataManager, not from the _BagItems of
  // this class.
  if (answer.usersn == RoleManager::Instance().UID())
    BagDataManager::Instance().UseItem(answer.itemcode, static_cast<unsigned>(answer.itemcnt));
  else
    BabyManager::GetBabyInfo();
}
}  // namespace

void BabyManager::OnBabyFeedRes(const Bytes& ms) {
  SCRIPTED(BabyManager, OnBabyFeedRes, ms);
  Apply<CS_PacketBabyFeedRes>(ms, [this](auto& answer) {
    if (auto baby = GetBaby(answer.babyid)) baby->feed = answer.feed;
    DeductUsedItems(answer);
  });
}

void BabyManager::OnBabyPlayRes(const Bytes& ms) {
  SCRIPTED(BabyManager, OnBabyPlayRes, ms);
  Apply<CS_PacketBabyPlayRes>(ms, [this](auto& answer) {
    if (auto baby = GetBaby(answer.babyid)) baby->happy = answer.happy;
    DeductUsedItems(answer);
  });
}

void BabyManager::OnBabyOutRes(const Bytes& ms) {
  SCRIPTED(BabyManager, OnBabyOutRes, ms);
  Apply<CS_PacketBabyOutRes>(ms, [this](auto& answer) {
    // The loop goes through all babies, as taking one out may send another home. If parent 7
    // carries baby 1 and takes out baby 2, baby 2 gets usersn 7 and baby 1 gets 0. If baby 2 is
    // brought home instead, only its own usersn changes.
    for (auto& baby : myBabysInfo)
      if (baby->id == answer.babyid)
        baby->usersn = answer.out ? answer.usersn : 0;
      else if (answer.out && baby->usersn == answer.usersn)
        baby->usersn = 0;  // a parent carries one baby at most
  });
}

void BabyManager::OnBabyTaskInfoRes(const Bytes& ms) {
  SCRIPTED(BabyManager, OnBabyTaskInfoRes, ms);
  auto answer = Message::Read<CS_PacketBabyTaskInfoRes>(ms);
  m_TaskRefreshTime = answer->sec;
  m_TaskList = answer->taskinfo;
  CheckBabyReady();
}

void BabyManager::OnBabyTaskUpdateRes(const Bytes& ms) {
  SCRIPTED(BabyManager, OnBabyTaskUpdateRes, ms);
  SendBabyTaskInfoReq();
  CheckBabyReady();
}

void BabyManager::OnBabyTaskRefreshRes(const Bytes& ms) {
  SCRIPTED(BabyManager, OnBabyTaskRefreshRes, ms);
  // Only the list is replaced; m_TaskRefreshTime keeps the value from the last OnBabyTaskInfoRes.
  Apply<CS_PacketBabyTaskRefreshRes>(ms, [this](auto& answer) { m_TaskList = answer.taskinfo; });
}

// Refreshes even after a refusal, as the data was stale then.
void BabyManager::OnBabyTakeTaskRes(const Bytes& ms) {
  SCRIPTED(BabyManager, OnBabyTakeTaskRes, ms);
  Helper::CheckServerErrorCode(Message::Read<CS_PacketBabyTaskTakeRes>(ms)->res);
  SendBabyTaskInfoReq();
  GetBabyInfo();
  // Both requests are still under way here, so this works on the old data. Their answers call
  // CheckBabyReady again with the new data.
  CheckBabyReady();
}

void BabyManager::OnBabyCompleteTaskRes(const Bytes& ms) {
  SCRIPTED(BabyManager, OnBabyCompleteTaskRes, ms);
  Helper::CheckServerErrorCode(Message::Read<CS_PacketBabyTaskCompleteRes>(ms)->res);
  SendBabyTaskInfoReq();
  CheckBabyReady();
}

void BabyManager::OnBabyTaskGetRewardRes(const Bytes& ms) {
  SCRIPTED(BabyManager, OnBabyTaskGetRewardRes, ms);
}

void BabyManager::OnBabyEvolUpRes(const Bytes& ms) {
  SCRIPTED(BabyManager, OnBabyEvolUpRes, ms);
  // Nothing is patched from the answer; the evolved baby shows once the refetched records arrive.
  Apply<CS_PacketBabyEvolRes>(ms, [](auto&) { GetBabyInfo(); });
}

void BabyManager::OnBabyRenameRes(const Bytes& ms) {
  SCRIPTED(BabyManager, OnBabyRenameRes, ms);
  Apply<CS_PacketBabyRenameRes>(ms, [this](auto& answer) {
    auto baby = GetBaby(answer.babyid);
    if (!baby) return;
    baby->name = answer.name;
    baby->firstname = false;
  });
}

// Does not use Apply: a refusal changes nothing and ends here without CheckBabyReady. After a
// success, the call comes with the answer to GetBabyInfo.
void BabyManager::OnBabyEquipRes(const Bytes& ms) {
  SCRIPTED(BabyManager, OnBabyEquipRes, ms);
  auto answer = Message::Read<CS_PacketBabyAvatarRes>(ms);
  if (!Helper::CheckServerErrorCode(answer->res)) return;
  babyAvatars = answer->babyavatar;
  // Patches the outfit right away, so that code reading the record before the refetch completes
  // already sees the new clothes.
  if (auto baby = GetBaby(answer->babyid)) baby->avatarid = answer->itemcode;
  GetBabyInfo();
}
