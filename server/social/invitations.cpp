#include "server/social/invitations.hpp"

#include "client/config/rows/guilds.hpp"
#include "client/protocol/messages/invitations.hpp"
#include "server/player/listener.hpp"
#include "server/player/players.hpp"
#include "server/social/friend_lists.hpp"
#include "server/social/social_kept.hpp"
#include "server/town/square.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

// A task counts the newcomers of the level `val2` or above.
int Progress(GameServer& server, int inviter, const InviteTaskInfo& task) {
  return static_cast<int>(
      std::ranges::count_if(server.store.Get<Kept::Invitations>(inviter).newcomers,
                            [&](int usersn) { return Players::Base(server, usersn).level >= task.val2; }));
}

// Those that are not done with, and whose forerunner is.
std::vector<InviteTaskInfo> OpenTasks(GameServer& server, int inviter) {
  auto& taken = server.store.Get<Kept::Invitations>(inviter).tasks;
  auto tasks = server.Rows<InviteTaskInfo>("invitetask");
  std::erase_if(tasks, [&](auto& task) {
    return std::ranges::count(taken, task.id) || (task.preid && !std::ranges::count(taken, task.preid));
  });
  return tasks;
}

void ShowWhetherARewardWaits(GameServer& server, int inviter) {
  const bool waits = std::ranges::any_of(
      OpenTasks(server, inviter), [&](auto& task) { return Progress(server, inviter, task) >= task.val1; });
  (waits ? Dots::Light : Dots::PutOut)(server, inviter, REDPOINT::REDPOINT_INVITE);
}

void ListTasks(Session& player, const CS_PacketInviteMaskTaskInfoReq&,
               CS_PacketInviteMaskTaskInfoRes& answer) {
  for (auto& task : OpenTasks(player.server, player.usersn)) {
    answer.taskid.push_back(task.id);
    answer.process.push_back(Progress(player.server, player.usersn, task));
  }
}

void Claim(Session& player, const CS_PacketInviteMaskTaskGetReq& request,
           CS_PacketInviteMaskTaskGetRes& answer) {
  answer.taskid = request.taskid;
  auto& server = player.server;
  const auto tasks = OpenTasks(server, player.usersn);
  auto task = std::ranges::find(tasks, request.taskid, &InviteTaskInfo::id);
  Require(task != tasks.end() && Progress(server, player.usersn, *task) >= task->val1,
          ERROR_INVITE_TASK_NOTEXISTS);
  player.My<Kept::Invitations>().tasks.push_back(task->id);
  Bag::Reward(server, player.usersn, task->giftid, Bag::kForEver);
  ShowWhetherARewardWaits(server, player.usersn);
}

void ListNewcomers(Session& player, const CS_PacketInviteMaskListReq& request,
                   CS_PacketInviteMaskListRes& answer) {
  answer.page = request.page;
  answer.userinfo = FriendLists::Page(player, player.My<Kept::Invitations>().newcomers, request.page);
}

// His newcomers may have reached a level meanwhile.
void LookAtNewcomers(Session& player, const Square::Arrived&) {
  if (!player.isInhabitant) ShowWhetherARewardWaits(player.server, player.usersn);
}

const Handlers kInvitations{Answer(ListTasks), Answer(Claim), Answer(ListNewcomers), When(LookAtNewcomers)};
const PlayerListener kNewcomers{{.brings = Invitations::Welcome}};

}  // namespace

void Invitations::Welcome(GameServer& server, int inviter, int newcomer) {
  server.store.Get<Kept::Invitations>(inviter).newcomers.push_back(newcomer);
  ShowWhetherARewardWaits(server, inviter);
}

}  // namespace Server
