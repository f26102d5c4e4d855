/*
 * Groups the configured badges by position and answers questions about them from the server data
 * that was stored last. The grouping comes from DataManager and outlives ClearData, whereas
 * ownership, use flags and task progress are replaced by StoreBadges and StoreTasks. Ownership and
 * use are two parallel lists joined by index, so checks on a badge first go through IndexOf.
 */
#include "client/model/badges/badge_mgr.hpp"

#include "client/config/data_manager.hpp"
#include "client/protocol/messages/quests.hpp"

CLASS(BadgeMgr, LuaObjectBase);
FIELDS(BadgeMgr, HasFinishBadgeIdLst, BadgeInUseLst, BadgeTaskProgressLst, HasFinishBadgeTaskIdLst,
       OpenTaskReturnType);
METHODS(BadgeMgr, BadgePreviewDic, BadgesAt);
MAY_BE_NONE(BadgeMgr, GetBadgeInfoByPos, 0);
MAY_BE_NONE(BadgeMgr, GetBadgeInfoById, 0);

namespace {

void Add(BadgeMgr::Categories& categories, const BadgeMgr::Badge& badge) {
  // Reading front() relies on no category being empty. A new one gets its first badge in the same
  // statement below, which keeps that true. Badges with pos 2, 1, 2 give two categories: pos 2
  // with two badges, then pos 1 with one.
  auto found = std::ranges::find(categories, badge->pos, [](auto& each) { return each.front()->pos; });
  (found == categories.end() ? categories.emplace_back() : *found).push_back(badge);
}

}  // namespace

void BadgeMgr::Group() {
  // The constructor and InitData both group, so without clearing, each badge would be listed twice
  // after InitData.
  badgePreviewDic.clear();
  for (auto [id, badge] : DataManager::Instance()._BadgeDatas->GetUnits()) Add(badgePreviewDic, badge);
}

void BadgeMgr::InitData() {
  SCRIPTED(BadgeMgr, InitData);
  Group();
}

void BadgeMgr::ClearData() {
  SCRIPTED(BadgeMgr, ClearData);
  // Goes back to "no answer yet", which differs from an empty list, the state of a player who owns
  // no badges.
  HasFinishBadgeIdLst.reset();
  BadgeInUseLst.clear();
  BadgeTaskProgressLst.clear();
  HasFinishBadgeTaskIdLst.clear();
}

BadgeMgr::Category BadgeMgr::BadgesAt(int pos) const {
  for (auto& category : badgePreviewDic)
    if (category.front()->pos == pos) return category;
  return {};
}

BadgeMgr::Badge BadgeMgr::GetBadgeInfoByPos(int pos) {
  SCRIPTED(BadgeMgr, GetBadgeInfoByPos, pos);
  const auto badges = BadgesAt(pos);
  return badges.empty() ? nullptr : badges.front();
}

std::string BadgeMgr::GetBadgeNameByPos(int pos) {
  SCRIPTED(BadgeMgr, GetBadgeNameByPos, pos);
  const auto first = GetBadgeInfoByPos(pos);
  return first ? first->type : "";
}

BadgeMgr::Badge BadgeMgr::GetBadgeInfoById(int badgeId) {
  SCRIPTED(BadgeMgr, GetBadgeInfoById, badgeId);
  for (auto& category : badgePreviewDic)
    for (auto& badge : category)
      if (badge->badgeid == badgeId) return badge;
  return nullptr;
}

// Categories follow the order of the given ids, not that of the configuration. An id given twice
// is listed twice.
BadgeMgr::Categories BadgeMgr::GetBadgeLstByOwneIds(std::vector<int> badgeIdLst) {
  SCRIPTED(BadgeMgr, GetBadgeLstByOwneIds, badgeIdLst);
  Categories categories;
  for (int id : badgeIdLst)
    if (auto badge = GetBadgeInfoById(id)) Add(categories, badge);
  return categories;
}

int BadgeMgr::FinishCountByPosition(int pos) {
  SCRIPTED(BadgeMgr, FinishCountByPosition, pos);
  return static_cast<int>(
      std::ranges::count_if(BadgesAt(pos), [&](auto& badge) { return CheckIfOwneBadge(badge->badgeid); }));
}

bool BadgeMgr::CheckShowRedDotByPos(int pos) {
  SCRIPTED(BadgeMgr, CheckShowRedDotByPos, pos);
  return true;
}

Held<Qm::QuestProcessInfo> BadgeMgr::GetQuestProgressInfoById(int id) {
  SCRIPTED(BadgeMgr, GetQuestProgressInfoById, id);
  auto found = std::ranges::find(BadgeTaskProgressLst, id, &Qm::QuestProcessInfo::id);
  return found == BadgeTaskProgressLst.end() ? nullptr : *found;
}

std::optional<std::size_t> BadgeMgr::IndexOf(int badgeId) const {
  // Before the first answer there is no list, so the loop does not start and no badge counts as
  // owned.
  for (std::size_t i = 0; HasFinishBadgeIdLst && i < HasFinishBadgeIdLst->size(); ++i)
    if ((*HasFinishBadgeIdLst)[i] == badgeId) return i;
  return std::nullopt;
}

bool BadgeMgr::CheckIfOwneBadge(int badgeId) {
  SCRIPTED(BadgeMgr, CheckIfOwneBadge, badgeId);
  return IndexOf(badgeId).has_value();
}

bool BadgeMgr::CheckBadgeIsInUse(int badgeId) {
  SCRIPTED(BadgeMgr, CheckBadgeIsInUse, badgeId);
  const auto index = IndexOf(badgeId);
  // The flags may be fewer than the owned badges, as the two lists arrive separately sized. With 3
  // badges and 2 flags, the third badge counts as not in use.
  return index && *index < BadgeInUseLst.size() && BadgeInUseLst[*index];
}

// Changes only the local flag and sends nothing. Id 0 and badges that are not owned are ignored.
void BadgeMgr::SetUseFlagById(int badgeId, bool inUse) {
  SCRIPTED(BadgeMgr, SetUseFlagById, badgeId, inUse);
  const auto index = IndexOf(badgeId);
  if (badgeId != 0 && index && *index < BadgeInUseLst.size()) BadgeInUseLst[*index] = inUse;
}

bool BadgeMgr::StoreBadges(const Bytes& answer, int usersn) {
  const auto badges = Message::Read<Qm::CS_PacketBadgeInfoRes>(answer);
  if (badges->targetsn != usersn) return false;
  // Both lists must be replaced together, since a flag belongs to the badge at the same index.
  HasFinishBadgeIdLst = badges->badgeid;
  BadgeInUseLst.assign(badges->inuse.begin(), badges->inuse.end());
  return true;
}

void BadgeMgr::StoreTasks(const Bytes& answer) {
  const auto tasks = Message::Read<Qm::CS_PacketAchInfoRes>(answer);
  BadgeTaskProgressLst = tasks->process_info;
  HasFinishBadgeTaskIdLst = tasks->done_id;
}
