/*
 * Tracks the newcomers a player has invited and rewards the player when enough of them reach
 * certain levels. Counts are kept per level in `reached`, so progress is a single lookup instead
 * of a walk over all newcomers. A new newcomer or a rise in level updates these counts and then
 * the inviter's red dot and task window. Claiming a task can open the one that names it as
 * predecessor.
 */
#include "server/social/invitations.hpp"

#include "client/config/rows/guilds.hpp"
#include "client/protocol/messages/invitations.hpp"
#include "server/player/listener.hpp"
#include "server/player/players.hpp"
#include "server/social/friend_lists.hpp"
#include "server/social/social_kept.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

// Adds one newcomer to each level from `from` to `to`, both included, so reached[n - 1] holds how
// many are at level n or above. Newcomers at levels 2 and 3 give {2, 2, 1}. Levels start at 1, and
// the array only grows.
void CountReachedLevels(Kept::Invitations& invitations, int from, int to) {
  invitations.reached.resize(std::max(invitations.reached.size(), static_cast<std::size_t>(to)));
  for (int level = from; level <= to; ++level) ++invitations.reached[static_cast<std::size_t>(level - 1)];
}

// Newcomers may be thousands, so `reached` is updated with each level; older records are counted here once.
Kept::Invitations& Of(GameServer& server, int inviter) {
  auto& invitations = server.store.Get<Kept::Invitations>(inviter);
  // Empty means not yet counted, or no newcomers at all, in which case the loop does nothing.
  if (invitations.reached.empty())
    for (int usersn : invitations.newcomers)
      CountReachedLevels(invitations, 1, Players::Base(server, usersn).level);
  return invitations;
}

// Counts the newcomers at level `val2` or above.
int Progress(GameServer& server, int inviter, const InviteTaskInfo& task) {
  auto& reached = Of(server, inviter).reached;
  // A val2 of 0 or less is read as level 1. A level beyond the array has been reached by nobody
  // and gives 0.
  const auto level = static_cast<std::size_t>(std::max(task.val2, 1));
  return level <= reached.size() ? reached[level - 1] : 0;
}

// Returns the unclaimed tasks whose predecessor, if any, is claimed.
std::vector<InviteTaskInfo> FindOpenTasks(GameServer& server, int inviter) {
  auto& taken = server.store.Get<Kept::Invitations>(inviter).tasks;
  // A copy of the rows, since the erasing below must not touch the shared table.
  auto tasks = server.Rows<InviteTaskInfo>("invitetask");
  std::erase_if(tasks, [&](auto& task) {
    // A preid of 0 means that the task has no predecessor.
    return std::ranges::count(taken, task.id) || (task.preid && !std::ranges::count(taken, task.preid));
  });
  return tasks;
}

void FillTasks(Session& player, CS_PacketInviteMaskTaskInfoRes& tasks) {
  // Puts each task's number and progress at the same index of the two lists.
  for (auto& task : FindOpenTasks(player.server, player.usersn)) {
    tasks.taskid.push_back(task.id);
    tasks.process.push_back(Progress(player.server, player.usersn, task));
  }
}

// Updates the dot on the square and an open task window.
void UpdateRewardDot(GameServer& server, int inviter) {
  constexpr double kBetweenNews = 1;
  const bool waits = std::ranges::any_of(FindOpenTasks(server, inviter), [&](auto& task) {
    return Progress(server, inviter, task) >= task.val1;
  });
  (waits ? Dots::Light : Dots::Clear)(server, inviter, REDPOINT::REDPOINT_INVITE);
  // An inviter without a session gets only the dot. The tasks are gathered when the message is
  // sent, so changes held back by the rate limit are included.
  if (Session* player = server.FindPlayer(inviter))
    player->RunRateLimited("tasks of invitations", kBetweenNews, [](Session& player) {
      player.Send<CS_PacketInviteMaskTaskInfoRes>([&](auto& push) { FillTasks(player, push); });
    });
}

void ListTasks(Session& player, const CS_PacketInviteMaskTaskInfoReq&,
               CS_PacketInviteMaskTaskInfoRes& answer) {
  FillTasks(player, answer);
}

void ClaimReward(Session& player, const CS_PacketInviteMaskTaskGetReq& request,
                 CS_PacketInviteMaskTaskGetRes& answer) {
  answer.taskid = request.taskid;
  auto& server = player.server;
  // Searching only the open tasks refuses claimed and still locked ones with the same error as
  // unfinished ones. The list is a local copy, so `task` stays valid when the claim is recorded.
  const auto tasks = FindOpenTasks(server, player.usersn);
  auto task = std::ranges::find(tasks, request.taskid, &InviteTaskInfo::id);
  Require(task != tasks.end() && Progress(server, player.usersn, *task) >= task->val1,
          ERROR_INVITE_TASK_NOTEXISTS);
  player.My<Kept::Invitations>().tasks.push_back(task->id);
  Bag::Reward(server, player.usersn, task->giftid, Bag::kForEver);
  // The claim may have opened a successor that is already fulfilled, so the dot is worked out
  // again and not simply cleared.
  UpdateRewardDot(server, player.usersn);
}

void ListNewcomers(Session& player, const CS_PacketInviteMaskListReq& request,
                   CS_PacketInviteMaskListRes& answer) {
  answer.page = request.page;
  answer.userinfo = FriendLists::Page(player, player.My<Kept::Invitations>().newcomers, request.page);
}

void CountNewLevels(GameServer& server, int newcomer, int levels) {
  const int inviter = server.store.Get<Kept::Character>(newcomer).invitedBy;
  if (!inviter || !levels) return;
  auto& invitations = server.store.Get<Kept::Invitations>(inviter);
  const int level = Players::Base(server, newcomer).level;
  // The character already has the new level: at level 7 after a rise of 2, levels 6 and 7 are
  // counted. An empty array is left alone, because Of will later count this newcomer from the
  // current level, and adding here would stop that full count.
  if (!invitations.reached.empty()) CountReachedLevels(invitations, level - levels + 1, level);
  UpdateRewardDot(server, inviter);
}

const Handlers kInvitations{Answer(ListTasks), Answer(ClaimReward), Answer(ListNewcomers)};
const PlayerListener kNewcomers{{.rises = CountNewLevels, .brings = Invitations::AddNewcomer}};

}  // namespace

void Invitations::AddNewcomer(GameServer& server, int inviter, int newcomer) {
  // Must come before the push_back. If the record was still uncounted, Of would otherwise include
  // the newcomer, and the call below would count them a second time.
  auto& invitations = Of(server, inviter);
  invitations.newcomers.push_back(newcomer);
  CountReachedLevels(invitations, 1, Players::Base(server, newcomer).level);
  UpdateRewardDot(server, inviter);
}

}  // namespace Server
