// Daily and growth tasks, prizes for the day's points, and gifts for time online. Listed in
// content/scripts/tasks/lists.lua.
#include "client/protocol/messages/quests.hpp"
#include "client/protocol/messages/rewards.hpp"
#include "server/core/days.hpp"
#include "server/core/every.hpp"
#include "server/player/channels.hpp"
#include "server/player/spending.hpp"
#include "server/tasks/deeds.hpp"
#include "server/tasks/tasks_kept.hpp"
#include "server/town/square.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr int kTimeOnline = 1;  // activity id

// One row of a list. What `goal` is measured in depends on the list: deeds for daily and growth
// tasks, points for prizes, minutes for online gifts.
struct Task {
  int id, deed, goal, item, count, points;
};

// Kept in the session's notes, not in the store. `began` is the start of the time not yet saved,
// and 0 means that no visit is running.
struct Visit {
  int began = 0;
};

// Rows are numbered from 1: for `daily`, `TASKS_daily` holds the number of rows and
// `TASKS_daily_1_goal` the goal of the first. The list is read anew on each call.
std::vector<Task> ReadTasks(GameServer& server, const std::string& name) {
  std::vector<Task> tasks;
  for (int row = 1, rows = server.catalogue.Value("TASKS_" + name); row <= rows; ++row) {
    auto cell = [&](const char* column) {
      return server.catalogue.Value(Format("TASKS_{0}_{1}_{2}", name, row, column));
    };
    tasks.push_back({cell("id"), cell("deed"), cell("goal"), cell("item"), cell("count"), cell("points")});
  }
  return tasks;
}

Kept::TasksOfDay& TasksToday(GameServer& server, int usersn) {
  auto& today = server.store.Get<Kept::TasksOfDay>(usersn);
  // A stored record of another day is replaced as a whole, which restarts claimed tasks, prizes,
  // gifts and online seconds together. This happens on the first access of the day, without a job
  // at midnight.
  if (today.day != DayOf(Now())) today = {};
  today.day = DayOf(Now());
  return today;
}

// A player's progress in one of the lists.
struct TaskList {
  std::vector<Task> tasks;
  // A reference into the stored record: what Claim adds is kept, whereas a copy would lose it.
  std::vector<int>& taken;
  std::function<int(const Task&)> progress;

  bool IsTaken(const Task& task) const { return std::ranges::count(taken, task.id); }
  bool HasReward() const {
    return std::ranges::any_of(tasks,
                               [&](auto& task) { return !IsTaken(task) && progress(task) >= task.goal; });
  }
  int Claim(Session& player, int id) {  // claims a reward; returns its item
    auto task = std::ranges::find(tasks, id, &Task::id);
    Require(task != tasks.end() && progress(*task) >= task->goal, ERROR_QUEST_GET_NO_GOAL);
    Require(!IsTaken(*task), ERROR_QUEST_GET_ALREADY);
    taken.push_back(id);
    Bag::Reward(player.server, player.usersn, task->item, task->count);
    return task->item;
  }
};

TaskList DailyTasks(GameServer& server, int usersn) {
  return {ReadTasks(server, "daily"), TasksToday(server, usersn).tasks,
          [&server, usersn](auto& task) { return Deeds::Today(server, usersn, Deed(task.deed)); }};
}

TaskList GrowthTasks(GameServer& server, int usersn) {
  auto& growth = server.store.Get<Kept::Growth>(usersn);
  auto tasks = ReadTasks(server, "growth");
  // Both lists share one record of taken ids, so an id used in `growth` must not appear again in
  // `plan`: claiming one would mark the other as taken.
  if (growth.hasPlan) std::ranges::copy(ReadTasks(server, "plan"), std::back_inserter(tasks));
  return {std::move(tasks), growth.tasks,
          [&server, usersn](auto& task) { return Deeds::Total(server, usersn, Deed(task.deed)); }};
}

// Points come from daily tasks whose reward was claimed; reaching a goal alone adds none.
int PointsToday(GameServer& server, int usersn) {
  const auto daily = DailyTasks(server, usersn);
  int points = 0;
  for (auto& task : daily.tasks) points += daily.IsTaken(task) ? task.points : 0;
  return points;
}

TaskList PointPrizes(GameServer& server, int usersn) {
  // The same value answers for each prize, so the prizes differ only in their goals. It is
  // computed once, when the list is built.
  return {ReadTasks(server, "prizes"), TasksToday(server, usersn).prizes,
          [points = PointsToday(server, usersn)](auto&) { return points; }};
}

// Returns today's total, with the part of this visit since midnight.
int SecondsOnline(Session& player) {
  const int began = player.notes.Of<Visit>().began, now = Now();
  // Time before midnight belongs to the day before: for a visit begun at 23:50, this gives 600
  // seconds at 00:10.
  const int visit = began ? now - std::max(began, Midnight()) : 0;
  // The lower bound of 0 keeps a clock that was set back from reducing the saved total.
  return TasksToday(player.server, player.usersn).secondsOnline + std::max(0, visit);
}

TaskList OnlineGifts(Session& player) {
  // Whole minutes: 119 seconds count as 1, so a gift for 2 minutes is not due yet.
  return {ReadTasks(player.server, "online"), TasksToday(player.server, player.usersn).gifts,
          [minutes = SecondsOnline(player) / kMinute](auto&) { return minutes; }};
}

void UpdateRedDots(GameServer& server, int usersn) {
  if (!Players::Exists(server, usersn)) return;  // still in the avatar maker
  auto show = [&](REDPOINT dot, bool isLit) { (isLit ? Dots::Light : Dots::Clear)(server, usersn, dot); };
  // Null when the player has no session; the gifts for time online are then left out of the
  // decision.
  Session* player = server.FindPlayer(usersn);
  // One dot stands for three lists: it goes out only when none of them has a reward left to claim.
  show(REDPOINT::REDPOINT_QUEST, DailyTasks(server, usersn).HasReward() ||
                                     PointPrizes(server, usersn).HasReward() ||
                                     (player && OnlineGifts(*player).HasReward()));
  show(REDPOINT::REDPOINT_GROWTASK, GrowthTasks(server, usersn).HasReward());
}

void DescribeDaily(Session& player, const CS_PacketQuestInfoReq&, CS_PacketQuestInfoRes& answer) {
  const auto daily = DailyTasks(player.server, player.usersn);
  answer.done_id = daily.taken;
  for (auto& task : daily.tasks) {
    if (daily.IsTaken(task)) continue;
    auto& line = *answer.process_info.emplace_back(std::make_shared<QuestProcessInfo>());
    line.id = task.id;
    line.process = daily.progress(task);
  }
  answer.activitypoint = PointsToday(player.server, player.usersn);
  answer.gotactivitypoint = TasksToday(player.server, player.usersn).prizes;
}

void DescribeGrowth(Session& player, const CS_PacketGrowTaskInfoReq&, CS_PacketGrowTaskInfoRes& answer) {
  if (!Players::Exists(player.server, player.usersn)) return;
  const auto growth = GrowthTasks(player.server, player.usersn);
  for (auto& task : growth.tasks) {
    if (growth.IsTaken(task)) continue;
    answer.taskid.push_back(task.id);
    answer.process.push_back(growth.progress(task));
  }
}

void DescribeTimeOnline(Session& player, const CS_PacketActivityInfoReq&, CS_PacketActivityInfoRes& answer) {
  answer.server_process = SecondsOnline(player);
  answer.val = TasksToday(player.server, player.usersn).gifts;
  answer.buygrow = player.My<Kept::Growth>().hasPlan;
}

void ClaimDailyReward(Session& player, const CS_PacketQuestGetReq& request, CS_PacketQuestGetRes& answer) {
  answer.questid = request.questid;
  DailyTasks(player.server, player.usersn).Claim(player, request.questid);
  // Claiming a reward is a deed itself and can advance other tasks, so the dots are refreshed
  // after it.
  Deeds::Count(player.server, player.usersn, Deed::FinishTask);
  UpdateRedDots(player.server, player.usersn);
}

void ClaimGrowthReward(Session& player, const CS_PacketGrowTaskGetReq& request,
                       CS_PacketGrowTaskGetRes& answer) {
  answer.taskid = request.taskid;
  GrowthTasks(player.server, player.usersn).Claim(player, request.taskid);
  Deeds::Count(player.server, player.usersn, Deed::FinishTask);
  UpdateRedDots(player.server, player.usersn);
}

// Sells the growth plan. It costs diamonds, and returns more as levels rise.
void BuyPlan(Session& player, const CS_PacketBuyGrowReq&, CS_PacketBuyGrowRes&) {
  auto& growth = player.My<Kept::Growth>();
  auto& values = player.server.catalogue;
  Require(!growth.hasPlan, ERROR_QUEST_GET_ALREADY);
  Require(Players::Base(player.server, player.usersn).vip >= values.Value("FUNDS_VIP"), ERROR_BUYPEN_VIP);
  // The plan is marked as owned after the payment, so an error in paying leaves the player without
  // it.
  Spending::Buy(player, MONEYTYPE::MCASH, values.Value("FUNDS_COST"), ERROR_SHOP_BUY_NO_MONEY);
  growth.hasPlan = true;
  // Plan tasks measure total deeds, including those before the purchase, so some rewards can be
  // due at once.
  UpdateRedDots(player.server, player.usersn);
}

void CountAppRating(Session& player, const CS_PacketActivityHaopingReq&, CS_PacketActivityHaopingRes&) {
  Deeds::Count(player.server, player.usersn, Deed::RateGame);
}

void ClaimPointPrize(Session& player, const CS_PacketPointRewardGetReq& request,
                     CS_PacketPointRewardGetRes& answer) {
  answer.point = request.point;
  // The prize is looked up by the requested points, so the id of each row in `prizes` must be the
  // value that the client sends here.
  answer.rewardid = PointPrizes(player.server, player.usersn).Claim(player, static_cast<int>(request.point));
  UpdateRedDots(player.server, player.usersn);
}

void ClaimOnlineGift(Session& player, const CS_PacketActivityGetReq& request,
                     CS_PacketActivityGetRes& answer) {
  answer.id = request.id;
  answer.getid = request.getid;
  Require(request.id == kTimeOnline, ERROR_QUEST_GET_NO_GOAL);
  OnlineGifts(player).Claim(player, request.getid);
  UpdateRedDots(player.server, player.usersn);
}

void AnnounceReachedGoals(GameServer& server, int usersn, Deed deed, int times) {
  Session* player = server.FindPlayer(usersn);
  if (player && player->isInhabitant) return;
  auto justReached = [&](const TaskList& standing) {
    std::vector<int> ids;
    for (auto& task : standing.tasks) {
      // Relies on progress that already includes `times`. With a goal of 10 and a step of 3 from 8
      // to 11, `beyond` is 1 and the task is announced. A further step of 1 makes it 2, which is
      // not below 1, so the task is not announced twice.
      const int beyond = Deed(task.deed) == deed ? standing.progress(task) - task.goal : -1;
      if (beyond >= 0 && beyond < times) ids.push_back(task.id);
    }
    return ids;
  };
  const auto daily = justReached(DailyTasks(server, usersn)),
             growth = justReached(GrowthTasks(server, usersn));
  if (daily.empty() && growth.empty()) return;
  Tell<CS_PacketIntroPushRes>(server, usersn,
                              [&](auto& push) { push.questid = daily, push.growtaskid = growth; });
  UpdateRedDots(server, usersn);
}

int SaveTimeOnline(Session& player) {
  const int seconds = SecondsOnline(player);
  TasksToday(player.server, player.usersn).secondsOnline = seconds;
  // Restarts the span at now, since the seconds up to here are in the saved total and would
  // otherwise count twice.
  player.notes.Of<Visit>().began = Now();
  return seconds;
}

// Runs each minute. Saves the time online against crashes, and lights the dot for each gift that is due
// before the next run, at its exact second.
void UpdateTimeOnline(Session& player) {
  const auto gifts = OnlineGifts(player).tasks;  // read first: if this fails, no time is lost
  // `before` must be read before saving changes the total. For a gift of 5 minutes, `due` is 300:
  // with `before` at 230 and `seconds` at 290, the dots are updated in 10 seconds. A gift that
  // came due between the two totals is handled at once, and one due by `before` is skipped.
  const int before = TasksToday(player.server, player.usersn).secondsOnline, seconds = SaveTimeOnline(player);
  for (auto& gift : gifts)
    if (const int due = gift.goal * kMinute; due > before && due <= seconds + kMinute)
      player.After(std::max(due - seconds, 0),
                   [](Session& player) { UpdateRedDots(player.server, player.usersn); });
}

// Called on the square, and after reconnecting, when the player may be in a room.
template <class Occasion>
void BeginVisit(Session& player, const Occasion&) {
  if (player.isInhabitant) return;
  // Both occasions can occur in one visit. The check on `began` keeps the second from restarting
  // the time and adding another minute job.
  if (auto& visit = player.notes.Of<Visit>(); !visit.began) {
    visit.began = Now();
    Every(player, kMinute, UpdateTimeOnline);
  }
  // A job of its own: if the tasks cannot be read, the visit still begins.
  player.After(0, [](Session& player) { UpdateRedDots(player.server, player.usersn); });
}

void UpdateRedDotsOnNewDay(Session& player, const NewDay&) { UpdateRedDots(player.server, player.usersn); }

void EndVisit(Session& player) {
  if (!player.notes.Of<Visit>().began) return;
  SaveTimeOnline(player);
  // Back to 0, so that a second call saves nothing and a later arrival can begin a new visit.
  player.notes.Of<Visit>() = {};
}

const Handlers kTasks{Answer(DescribeDaily),
                      Answer(DescribeGrowth),
                      Answer(DescribeTimeOnline),
                      Answer(ClaimDailyReward),
                      Answer(ClaimGrowthReward),
                      Answer(ClaimPointPrize),
                      Answer(ClaimOnlineGift),
                      Answer(BuyPlan),
                      Answer(CountAppRating),
                      When(UpdateRedDotsOnNewDay),
                      OnPlayerLeaving(EndVisit),
                      When<MissedMessagesRequested>(BeginVisit),
                      When<Square::Arrived>(BeginVisit)};
const DeedListener kReachedGoals{{.counted = AnnounceReachedGoals}};

}  // namespace

}  // namespace Server
