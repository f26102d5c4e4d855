// Friendship points: daily tasks earn them, and certain totals bring rewards.
#include "client/config/rows/guilds.hpp"
#include "client/protocol/messages/invitations.hpp"
#include "server/core/days.hpp"
#include "server/player/players.hpp"
#include "server/player/portrait.hpp"
#include "server/player/relations.hpp"
#include "server/social/rankings.hpp"
#include "server/social/social_kept.hpp"
#include "server/tasks/deeds.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

// Deeds that the rows of the table "friendtask" count, from the first on.
constexpr Deed kTasks[] = {Deed::DanceWithFriend, Deed::GiveFriendPresent, Deed::Follow,
                           Deed::SingWithFriend};

// The first access on a new day clears the steps, while points and claimed rewards stay. Code that
// reads or adds steps must get the record here, or it would count those of an earlier day.
Kept::Friendship& TodaysRecord(GameServer& server, int usersn) {
  auto& record = server.store.Get<Kept::Friendship>(usersn);
  if (SetToToday(record.day)) record.steps.clear();
  return record;
}

// A task's number is stored once for each counted deed, so steps of {1, 1, 3} give task 1 a
// progress of 2.
int Progress(const Kept::Friendship& record, int task) {
  return static_cast<int>(std::ranges::count(record.steps, task));
}

void UpdateRewardDot(GameServer& server, int usersn) {
  // Reads the store directly, since points and rewards do not depend on the day.
  auto& record = server.store.Get<Kept::Friendship>(usersn);
  const bool waits = std::ranges::any_of(server.Rows<FriendGift>("friendgift"), [&](auto& gift) {
    return gift.friendpoint <= record.points && !std::ranges::count(record.rewards, gift.id);
  });
  (waits ? Dots::Light : Dots::Clear)(server, usersn, REDPOINT::REDPOINT_FRIENDPOINT);
}

std::shared_ptr<FriendPointInfo> MakeEntry(GameServer& server, int usersn) {
  auto line = std::make_shared<FriendPointInfo>();
  FillPlayerFields(*line, Players::Base(server, usersn));
  line->point = server.store.Get<Kept::Friendship>(usersn).points;
  return line;
}

void ListTasks(Session& player, const CS_PacketFriendQuestInfoReq&, CS_PacketFriendQuestInfoRes& answer) {
  auto& server = player.server;
  if (!Players::Exists(server, player.usersn)) return;
  auto& record = TodaysRecord(server, player.usersn);
  answer.mypoint = record.points;
  answer.gotrewardid = record.rewards;
  for (auto& task : server.Rows<FriendTask>("friendtask")) {
    answer.questid.push_back(task.id);
    answer.process.push_back(Progress(record, task.id));
  }
  // The player's own line goes in first and outside SkipIfDamaged, so the search for myrank below
  // finds it.
  auto& lines = answer.friendinfo = {MakeEntry(server, player.usersn)};
  for (int usersn : Relations::Followed(server, player.usersn))
    SkipIfDamaged(server, [&] { lines.push_back(MakeEntry(server, usersn)); });
  // A stable sort keeps the player ahead of friends with equal points: with 50 points against
  // friends at 80 and 50, myrank is 2.
  std::ranges::stable_sort(lines, std::greater(), &FriendPointInfo::point);
  answer.myrank =
      1 + static_cast<int>(std::ranges::find(lines, player.usersn, &FriendPointInfo::usersn) - lines.begin());
}

void ClaimReward(Session& player, const CS_PacketFriendQuestGetReq& request,
                 CS_PacketFriendQuestGetRes& answer) {
  answer.id = request.id;
  auto& server = player.server;
  auto& record = player.My<Kept::Friendship>();
  auto& gifts = server.Rows<FriendGift>("friendgift");
  auto gift = std::ranges::find(gifts, request.id, &FriendGift::id);
  // A gift that does not exist gives the same error as one that needs more points.
  Require(gift != gifts.end() && gift->friendpoint <= record.points, ERROR_FRIEND_GIFT_NOPOINT);
  Require(!std::ranges::count(record.rewards, gift->id), ERROR_FRIEND_GIFT_ALREADY);
  // Once recorded, a repeated request fails the check above. Points are a threshold here and are
  // not spent.
  record.rewards.push_back(gift->id);
  const bool isMale = Players::Base(server, player.usersn).gender == GENDER::GENDER_MALE;
  Bag::Reward(server, player.usersn, isMale ? gift->malerewardid : gift->femalerewardid, Bag::kForEver);
  UpdateRewardDot(server, player.usersn);
}

void AdvanceTask(GameServer& server, int usersn, Deed deed, int) {
  auto& tasks = server.Rows<FriendTask>("friendtask");
  // A deed's place in kTasks plus one is its task number: Deed::Follow is third and gives 3. A
  // deed not in the array gives 5, which the next check turns away.
  const int id = 1 + static_cast<int>(std::ranges::find(kTasks, deed) - std::begin(kTasks));
  auto task = std::ranges::find(tasks, id, &FriendTask::id);
  if (id > std::ssize(kTasks) || task == tasks.end()) return;
  auto& record = TodaysRecord(server, usersn);
  // Deeds below the needed level are not stored, nor are those after the task is complete, so the
  // steps of a task stop at condition1.
  if (Players::Base(server, usersn).level < task->needlevel || Progress(record, id) >= task->condition1)
    return;
  record.steps.push_back(id);
  // Points are paid on the one deed that completes the task. With a condition1 of 3, the first two
  // deeds end here, the third pays, and a fourth already returned above.
  if (Progress(record, id) < task->condition1) return;
  record.points += task->friendpoint;
  Rankings::Report(server, RANK_TYPE::RANK_TYPE_FRIEND, usersn, record.points);
  UpdateRewardDot(server, usersn);
}

const Handlers kFriendship{Answer(ListTasks), Answer(ClaimReward)};
const DeedListener kFriendlyDeeds{{.counted = AdvanceTask}};

}  // namespace

}  // namespace Server
