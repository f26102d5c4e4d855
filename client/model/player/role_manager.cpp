/*
 * Keeps the players' records by user number, knows which one is the own player, and builds
 * starting outfits from a configuration table. A packet about a known player updates the record in
 * place, so pointers handed out earlier stay current. SetSelf must run before SetSelfData, which
 * files the record under the number that SetSelf stored. The reset message clears records, avatars
 * and the own number, while the channel data and the root node stay.
 */
#include "client/model/player/role_manager.hpp"

#include "client/config/data_manager.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/core/upstairs.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/graphics/material.hpp"
#include "engine/objects/world.hpp"

RECORD(RoleInitialItem);
FIELDS(RoleInitialItem, Site, Gender, Name, Models);
FIELDS(RoleManager::InitialPart, site, items);
FIELDS(RoleMotion, WALK, STANDBY, FLY, SIT1, SIT2, TANGYI1, TANGYI2, MUMA1, MUMA2, WAWAL, WAWAR, SWIM1, SWIM2,
       SWIM4, HOUSESIT1, HOUSESIT3, HOUSEBED, HOUSEBED_L, HOUSEBED_R);
CLASS(RoleManager, LuaObjectBase);
FIELDS(RoleManager, Channel, newerChannels, newerLevel, channelNames, isLevelUp, mMyAnchorInfo,
       isBindPhoneNumber, inviteMask, Cart, TOTAL_PARTS_COUNT);
MAY_BE_NONE(RoleManager, mMyAnchorInfo);
METHODS(RoleManager, UID, OID, SelfData, RoleRoot, HeadMask);
MAY_BE_NONE(RoleManager, SetExtra, role);

RoleInitialItem::RoleInitialItem(::Gender gender, RolePart site, std::string name, std::string_view models)
    : Site(site), Gender(gender), Name(std::move(name)) {
  // Entries that are not numbers are skipped, so "101|x|102" gives {101, 102}. Models may end up
  // empty, which GetDefaultItems allows for.
  for (auto code : Split(models, '|'))
    if (auto number = ToNumber<int>(code)) Models.push_back(*number);
}

RoleManager::RoleManager() : root(PrefabManager::CreateEmptyObject("Role Root", Vector3(0))) {
  // Without this, the default parent of the avatars would go away with the scene in which it was
  // created.
  World::KeepAcrossScenes(root.get());
  Listen(MH_RESET, MA_RESET, {this, &RoleManager::AppReset});
  Listen(MH_RoleInfo, MA_RoleLevelUp, {this, &RoleManager::onRoleLevelUp});
}
RoleManager::~RoleManager() = default;

void RoleManager::AppReset(Args pars) {
  SCRIPTED(RoleManager, AppReset, pars);
  roles.clear();
  records.clear();
  // A new object rather than a cleared one: code that kept the old pointer still sees the old cart
  // and must fetch Cart again.
  Cart = std::make_shared<CartData>();
  selfUid = 0;
  isLevelUp = false;
  extra = {};
}

// The own player

void RoleManager::SetSelf(int uid, std::string oid) {
  SCRIPTED(RoleManager, SetSelf, uid, oid);
  selfUid = uid;
  selfOid = oid;
}
void RoleManager::SetSelfData(std::shared_ptr<RoleData> data) {
  SCRIPTED(RoleManager, SetSelfData, data);
  // Replaces a record already stored under this number, unlike AddRoleData.
  records[selfUid] = data;
}
Held<RoleData> RoleManager::SelfData() const {
  auto found = records.find(selfUid);
  return found == records.end() ? nullptr : found->second;
}

// Records

void RoleManager::AddRoleData(std::shared_ptr<RoleData> role) {
  SCRIPTED(RoleManager, AddRoleData, role);
  // The key is read from the record, so its ID must be set before this call.
  records.try_emplace(role->ID, role);
}

std::shared_ptr<RoleData> RoleManager::CheckRoleData(std::shared_ptr<Qm::PacketUserInfo> pkt) {
  SCRIPTED(RoleManager, CheckRoleData, pkt);
  if (!pkt->baseinfo) throw std::runtime_error("a player's record has no baseinfo");
  // Creates an empty entry for an unknown player, which is filled just below. The reference stays
  // valid even if other records are added meanwhile, as std::map does not move its entries.
  auto& record = records[pkt->baseinfo->usersn];
  if (record)
    record->UpdateUserInfo(pkt);
  else
    record = RoleData::GetRoleData(pkt);
  return record;
}

void RoleManager::CheckRoleName(int id, std::string name) {
  SCRIPTED(RoleManager, CheckRoleName, id, name);
  // The name serves only to create a record; a known player keeps the name already stored.
  if (!records.contains(id)) records[id] = RoleData::CreateFormID(id, name);
}

Held<RoleData> RoleManager::GetRoleData(int id) {
  SCRIPTED(RoleManager, GetRoleData, id);
  auto found = records.find(id);
  return found == records.end() ? nullptr : found->second;
}
Held<RoleData> RoleManager::GetRoleData(std::string name) {
  SCRIPTED(RoleManager, GetRoleData, name);
  // Goes through the records by ascending user number, so of two players with the same name the
  // lower number wins. The comparison is case-sensitive.
  for (auto& [id, record] : records)
    if (record->Name == name) return record;
  return nullptr;
}

// Channels

bool RoleManager::InNewerChannel() {
  SCRIPTED(RoleManager, InNewerChannel);
  return std::find(newerChannels.begin(), newerChannels.end(), Channel) != newerChannels.end();
}
std::string RoleManager::ChannelName() {
  SCRIPTED(RoleManager, ChannelName);
  auto found = channelNames.find(Channel);
  return found == channelNames.end() ? "" : found->second;
}

// Loaded at the first call and then shared by all callers; AppReset keeps it.
std::shared_ptr<Material> RoleManager::HeadMask() {
  if (!headMask) headMask = Material::Load("UI/HeadMask.mat");
  return headMask;
}

// Starting outfits

std::vector<RoleManager::InitialPart> RoleManager::GetInitialItems(Gender gender) {
  SCRIPTED(RoleManager, GetInitialItems, gender);
  std::vector<InitialPart> sites;
  for (auto [id, row] : DataManager::Instance()._roleInitialDatas->GetUnits()) {
    auto item = std::make_shared<RoleInitialItem>(static_cast<::Gender>(row->sex),
                                                  static_cast<RolePart>(row->type), row->name, row->model);
    if (item->Gender != gender) continue;
    auto site =
        std::find_if(sites.begin(), sites.end(), [&](auto& known) { return known.site == item->Site; });
    // insert returns the position of the new site, which the next line needs; the old iterator is
    // no longer valid once the vector has grown.
    if (site == sites.end()) site = sites.insert(sites.end(), {item->Site, {}});
    site->items.push_back(item);
  }
  return sites;
}

std::vector<int> RoleManager::GetDefaultItems(Gender gender) {
  SCRIPTED(RoleManager, GetDefaultItems, gender);
  // Starts with 0, meaning nothing worn, at every place; sites missing from the table stay that
  // way.
  std::vector<int> parts(TOTAL_PARTS_COUNT);
  for (auto& [site, items] : GetInitialItems(gender)) {
    // The first row of a site is its default. front() is valid because GetInitialItems adds a site
    // only together with an item. Sites are handled in table order, so where a complete outfit and
    // a single site fill the same place, the one that appears later wins.
    auto& models = items.front()->Models;
    if (site == RolePart::One)  // a complete outfit: each piece knows its place
      for (int code : models)
        parts.at(static_cast<std::size_t>(ItemDataManager::Instance().GetItem(code)->Site)) = code;
    else if (!models.empty())
      parts.at(static_cast<std::size_t>(site)) = models.front();
  }
  return parts;
}

// Windows

void RoleManager::OpenRoleDressing(std::shared_ptr<Item> item) {
  SCRIPTED(RoleManager, OpenRoleDressing, item);
  Qm::UIManager::Instance().OpenWindow("RoleDressingWindow", {item});
}
void RoleManager::onRoleLevelUp(Args pars) {
  SCRIPTED(RoleManager, onRoleLevelUp, pars);
  // Expects the message to carry an int as its first argument. The window opens at once, without
  // touching isLevelUp.
  Qm::UIManager::Instance().OpenWindow("RoleLevelUpWindow", {pars.Get<int>(0), Value()});
}
