#pragma once
#include "client/config/rows/events.hpp"
#include "client/core/singleton.hpp"
#include "client/protocol/records/media.hpp"

// The badges by category, and the latest answers. It sends no requests: the windows store their answers here,
// so the owned badges are those of the player last asked about.
class BadgeMgr : public Singleton<BadgeMgr> {
 public:
  using Badge = std::shared_ptr<Qm::BadgeInfo>;
  using Category = std::vector<Badge>;       // never empty; all have the same `pos`
  using Categories = std::vector<Category>;  // in order of first occurrence

  static BadgeMgr& Ins() { return Instance(); }
  BadgeMgr() { Group(); }
  void InitData();
  void ClearData();

  const Categories& BadgePreviewDic() const { return badgePreviewDic; }
  Category BadgesAt(int pos) const;
  Badge GetBadgeInfoByPos(int pos);
  std::string GetBadgeNameByPos(int pos);
  Badge GetBadgeInfoById(int badgeId);
  Categories GetBadgeLstByOwneIds(std::vector<int> badgeIdLst);  // skips unknown ids

  int FinishCountByPosition(int pos);
  bool CheckShowRedDotByPos(int pos);
  Held<Qm::QuestProcessInfo> GetQuestProgressInfoById(int id);
  bool CheckIfOwneBadge(int badgeId);
  bool CheckBadgeIsInUse(int badgeId);
  void SetUseFlagById(int badgeId, bool inUse);

  bool StoreBadges(const Bytes& answer, int usersn);  // false, storing nothing, for another player's badges
  void StoreTasks(const Bytes& answer);

  std::optional<std::vector<int>> HasFinishBadgeIdLst;  // none until the first answer
  std::vector<bool> BadgeInUseLst;                      // worn or not, by index of HasFinishBadgeIdLst
  std::vector<std::shared_ptr<Qm::QuestProcessInfo>> BadgeTaskProgressLst;
  std::vector<int> HasFinishBadgeTaskIdLst;
  int OpenTaskReturnType = 0;  // the category last opened from the hall

 private:
  void Group();
  std::optional<std::size_t> IndexOf(int badgeId) const;
  Categories badgePreviewDic;
};
