// The tasks of a character's first seven days. Each counts from its day on; rewards stay for one more day.
#include "client/config/seven_days.hpp"
#include "client/protocol/messages/quests.hpp"
#include "server/core/days.hpp"
#include "server/player/players.hpp"
#include "server/tasks/deeds.hpp"
#include "server/tasks/progress.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

// With tasks up to day 7, claims are accepted through day 8, while progress already stops counting
// after day 7.
constexpr int kDaysForRewards = 1;

const std::vector<SevenDays>& Tasks(GameServer& server) { return server.Rows<SevenDays>("sevenday"); }

int LastDay(GameServer& server) {
  return Tasks(server).empty() ? 0 : std::ranges::max_element(Tasks(server), {}, &SevenDays::day)->day;
}

// The day of creation is day 1: equal values of DayOf give 1, and the next value gives 2.
int DayOfCharacter(GameServer& server, int usersn) {
  int since = static_cast<int>(Players::Base(server, usersn).buildsec);
  if (since > Now()) {  // the clock was ahead then, or is behind now
    // A creation time in the future could give a day below 1. The first moment seen here stands in
    // for it and is kept, so the days still advance; if the clock moves back further, the minimum
    // lowers it too.
    int& seen = server.store.Get<Kept::SevenDayTasks>(usersn).since;
    since = seen = seen ? std::min(seen, Now()) : Now();
  }
  return 1 + DayOf(Now()) - DayOf(since);
}

Kept::TaskProgress& Progress(GameServer& server, int usersn, const SevenDays& task) {
  return ProgressOf(server.store.Get<Kept::SevenDayTasks>(usersn).tasks, task.taskid);
}

// A task without a deed counts that day's finished tasks.
int CountDone(GameServer& server, int usersn, const SevenDays& task) {
  if (task.taskdirectid) return Progress(server, usersn, task).done;
  // Only tasks with a deed are counted here, so the recursion ends after one level and such a task
  // never counts itself.
  return static_cast<int>(std::ranges::count_if(Tasks(server), [&](auto& other) {
    return other.day == task.day && other.taskdirectid && CountDone(server, usersn, other) >= other.goal;
  }));
}

void Advance(GameServer& server, int usersn, Deed deed, int times) {
  const int today = DayOfCharacter(server, usersn);
  if (today > LastDay(server)) return;
  for (auto& task : Tasks(server)) {
    // Tasks of earlier days still gain progress up to the last day, but a task of day 3 ignores
    // deeds done on day 2.
    if (Deed(task.taskdirectid) != deed || task.day > today) continue;
    int& done = Progress(server, usersn, task).done;
    // Stops at the goal: with a goal of 5 and 3 done, a deed counted 4 times adds 2.
    done += std::min(times, task.goal - done);
  }
}

void ListTasks(Session& player, const CS_PacketSevenDayInfoReq&, CS_PacketSevenDayInfoRes& answer) {
  auto& server = player.server;
  if (!Players::Exists(server, player.usersn)) return;
  answer.createday = DayOfCharacter(server, player.usersn);
  for (auto& task : Tasks(server)) {
    answer.taskid.push_back(task.taskid);
    answer.process.push_back(CountDone(server, player.usersn, task));
    answer.got.push_back(Progress(server, player.usersn, task).isTaken);
  }
}

void Claim(Session& player, const CS_PacketSevenDayGetReq& request, CS_PacketSevenDayGetRes& answer) {
  auto& server = player.server;
  answer.taskid = request.taskid;
  auto task = std::ranges::find(Tasks(server), request.taskid, &SevenDays::taskid);
  Require(DayOfCharacter(server, player.usersn) <= LastDay(server) + kDaysForRewards, ERROR_QUEST_GET_FAIL);
  Require(task != Tasks(server).end() && CountDone(server, player.usersn, *task) >= task->goal,
          ERROR_QUEST_GET_NO_GOAL);
  // Marks the task as taken only after the checks above, so an early claim leaves it open. For a
  // task without a deed, the record exists just to hold this mark.
  Require(!std::exchange(Progress(server, player.usersn, *task).isTaken, true), ERROR_SEVENDAY_ALREADY);
  for (auto& reward :
       SevenDaysTaskRewards(*task, Players::Base(server, player.usersn).gender == GENDER::GENDER_MALE))
    Bag::Reward(server, player.usersn, reward.first, reward.second);
}

const Handlers kSevenDays{Answer(ListTasks), Answer(Claim)};
const DeedListener kFirstDeeds{{.counted = Advance}};

}  // namespace

}  // namespace Server
