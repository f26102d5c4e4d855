// Badges. The task with a badge's id earns it: a goal for one deed (content/scripts/badges/tasks.lua).
#include "client/config/rows/events.hpp"
#include "client/protocol/messages/quests.hpp"
#include "server/badges/badges_kept.hpp"
#include "server/player/players.hpp"
#include "server/tasks/deeds.hpp"
#include "server/town/inhabitants.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

// One badge's goal and reward, read afresh by TaskOf on each call. A gold or diamonds of 0 means
// no reward of that kind.
struct Task {
  Deed deed;
  int goal, gold, diamonds;
};

// Returns nothing for a badge that has no task and so cannot be earned.
std::optional<Task> TaskOf(GameServer& server, int badge) try {
  // Badge 7 reads BADGE_7_DEED, BADGE_7_GOAL, BADGE_7_GOLD and BADGE_7_DIAMONDS. An exception from
  // any one of them makes the whole task count as absent.
  auto value = [&](const char* what) { return server.catalogue.Value(Format("BADGE_{0}_{1}", badge, what)); };
  return Task{static_cast<Deed>(value("DEED")), value("GOAL"), value("GOLD"), value("DIAMONDS")};
} catch (const std::exception&) {
  return std::nullopt;
}

bool Owns(GameServer& server, int usersn, int badge) {
  return std::ranges::count(server.store.Get<Kept::Badges>(usersn).owned, badge);
}

// Refusing an owned badge is what keeps Claim from paying twice. With a goal of 10, a total of 9
// is refused and 10 is enough.
bool CanClaim(GameServer& server, int usersn, int badge) {
  const auto task = TaskOf(server, badge);
  return task && !Owns(server, usersn, badge) && Deeds::Total(server, usersn, task->deed) >= task->goal;
}

// Works the dot out anew from the whole table, so it may be called after any change. The dot stays
// lit as long as another badge can be claimed.
void UpdateRedDot(GameServer& server, int usersn) {
  const bool waits = std::ranges::any_of(
      server.Rows<BadgeInfo>("badge"), [&](auto& badge) { return CanClaim(server, usersn, badge.badgeid); });
  (waits ? Dots::Light : Dots::Clear)(server, usersn, REDPOINT::REDPOINT_ACH);
}

void ListTasks(Session& player, const CS_PacketAchInfoReq&, CS_PacketAchInfoRes& answer) {
  auto& server = player.server;
  if (!Players::Exists(server, player.usersn)) return;
  answer.done_id = player.My<Kept::Badges>().owned;
  for (auto& badge : server.Rows<BadgeInfo>("badge")) {
    const auto task = TaskOf(server, badge.badgeid);
    if (!task) continue;
    auto& line = *answer.process_info.emplace_back(std::make_shared<QuestProcessInfo>());
    line.id = badge.badgeid;
    // An owned badge shows its full goal whatever the total is now. Otherwise progress stops at
    // the goal: a total of 14 for a goal of 10 is sent as 10.
    line.process = Owns(server, player.usersn, badge.badgeid)
                       ? task->goal
                       : std::min(task->goal, Deeds::Total(server, player.usersn, task->deed));
    line.gcash = task->gold;
    line.mcash = task->diamonds;
  }
}

void Claim(Session& player, const CS_PacketAchGetReq& request, CS_PacketAchGetRes& answer) {
  answer.achid = request.achid;
  auto& server = player.server;
  // CanClaim reads only the catalogue's texts, so the id from the client must also have a row in
  // the table.
  Require(std::ranges::count(server.Rows<BadgeInfo>("badge"), request.achid, &BadgeInfo::badgeid) &&
              CanClaim(server, player.usersn, request.achid),
          ERROR_QUEST_ACH_GET_FAIL);
  const Task task = *TaskOf(server, request.achid);
  // Must come before UpdateRedDot, or the badge just claimed would still count as claimable and
  // keep the dot lit.
  player.My<Kept::Badges>().owned.push_back(request.achid);
  if (task.gold) Wallet::Give(server, player.usersn, MONEYTYPE::GCASH, task.gold);
  if (task.diamonds) Wallet::Give(server, player.usersn, MONEYTYPE::MCASH, task.diamonds);
  UpdateRedDot(server, player.usersn);
}

void ListBadges(Session& player, const CS_PacketBadgeInfoReq& request, CS_PacketBadgeInfoRes& answer) {
  answer.targetsn = request.targetsn;
  auto& server = player.server;
  if (!Players::Exists(server, request.targetsn)) return;
  answer.badgeid = server.store.Get<Kept::Badges>(request.targetsn).owned;
  // Sorted before inuse is filled, since the two lists match by position: owned 7 and 3 with 7
  // worn gives 3, 7 and false, true.
  std::ranges::sort(answer.badgeid);
  auto& worn = Players::Base(server, request.targetsn).badgeid;
  for (int badge : answer.badgeid) answer.inuse.push_back(std::ranges::count(worn, badge) > 0);
}

// Puts a badge on, or takes it off. If too many are worn, takes off the oldest.
void Wear(Session& player, const CS_PacketBadgeEquipReq& request, CS_PacketBadgeEquipRes& answer) {
  answer.badgeid = request.badgeid;
  Require(Owns(player.server, player.usersn, request.badgeid), ERROR_OPERATE_FAILED);
  answer.inuse = request.inuse;
  auto& worn = Players::Base(player.server, player.usersn).badgeid;
  // Erasing first keeps a badge from being worn twice and makes one put on again the newest: 1, 2,
  // 3 becomes 1, 3, 2. If three may be worn, putting on 4 then takes off 1.
  std::erase(worn, request.badgeid);
  if (request.inuse) worn.push_back(request.badgeid);
  if (std::ssize(worn) > player.server.catalogue.Value("BADGES_WORN")) {
    answer.unequipid = worn.front();
    worn.erase(worn.begin());
  }
  Raise(player, LooksChanged{});
}

// Gives an inhabitant all badges it can claim, and puts on the best badges of some deeds.
void GrantInhabitantBadges(Session& me, const PendingRequests&) {
  constexpr int kLevelsToWearOne = 12;
  auto& server = me.server;
  std::map<Deed, int> best;
  auto& owned = me.My<Kept::Badges>().owned;
  // Clearing must also come before the loop because CanClaim refuses owned badges, which would
  // then be missing from best.
  owned.clear();  // old versions gave badges without a task
  for (auto& badge : server.Rows<BadgeInfo>("badge"))
    if (CanClaim(server, me.usersn, badge.badgeid)) {
      owned.push_back(badge.badgeid);
      // A later row replaces an earlier one of the same deed, so the best badge is the last
      // claimable one in table order. Rows of a deed must therefore go from easy to hard.
      best[TaskOf(server, badge.badgeid)->deed] = badge.badgeid;
    }
  auto& base = Players::Base(server, me.usersn);
  std::vector<int> worn;
  for (auto [deed, badge] : best) worn.push_back(badge);
  // Lets inhabitants with the same badges wear different ones after the cut below. With three
  // badges, usersn 7 starts at index 7 % 3 = 1. An empty list would divide by zero.
  if (!worn.empty()) std::ranges::rotate(worn, worn.begin() + me.usersn % std::ssize(worn));
  // Level 30 allows 30 / 12 = 2 badges, and a level below 12 none. The minimum keeps resize from
  // filling up the list with zeros.
  worn.resize(std::min(worn.size(), static_cast<std::size_t>(base.level / kLevelsToWearOne)));
  // The exchange stores the new list and returns the former one, so the event is raised only if
  // something changed.
  if (std::exchange(base.badgeid, worn) != worn) Raise(me, LooksChanged{});
}

// A player without a session still gets the dot updated; only inhabitants with a session are
// skipped.
void UpdateRedDotOnDeed(GameServer& server, int usersn, Deed, int) {
  if (Session* player = server.FindPlayer(usersn); !player || !player->isInhabitant)
    UpdateRedDot(server, usersn);
}

const Handlers kBadges{Answer(ListTasks), Answer(Claim), Answer(ListBadges), Answer(Wear),
                       When(GrantInhabitantBadges)};
const DeedListener kProgress{{.counted = UpdateRedDotOnDeed}};

}  // namespace

}  // namespace Server
