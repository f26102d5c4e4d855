// A couple's board of baby tasks. Each lowers a value of the baby, takes minutes to hours, also while the
// parents are offline, and pays once.
#include "client/protocol/messages/babies.hpp"
#include "client/protocol/messages/couple_house.hpp"
#include "engine/base/random.hpp"
#include "server/babies/babies.hpp"
#include "server/core/chance.hpp"
#include "server/core/days.hpp"
#include "server/core/results.hpp"
#include "server/player/news.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

// Taken tasks count too: with three taken, only one new task finds a place.
constexpr std::size_t kOnTheBoard = 4;
constexpr int kMostStars = 3, kWhole = 100;

int TaskValue(GameServer& server, int task, const char* what) {
  // Builds keys such as BABY_TASK_3_SECONDS.
  return server.catalogue.Value(Format("BABY_TASK_{0}_{1}", task, what));
}

int PickRandomStars(GameServer& server) {
  // One draw is compared with each chance in turn, most stars first. With chances of 10 for three
  // stars and 30 for two, a draw of 25 leaves 15, then -15, and gives two stars; a draw of 50
  // leaves 40, then 10, and falls through to one.
  int drawn = Random(0, kWhole);
  for (int stars = kMostStars; stars > 1; --stars)
    if ((drawn -= server.catalogue.Value(Format("BABY_TASK_PROBABILITY{0}", stars))) < 0) return stars;
  return 1;
}

// Replaces the tasks that were not taken. No kind appears twice.
void ReplaceUntakenTasks(GameServer& server, Kept::Nursery& nursery) {
  auto& tasks = nursery.tasks;
  std::vector<int> kinds;
  // Collected before the old tasks are erased, so that a kind just dropped does not return at
  // once. With 6 kinds and a board of 1 to 4 where 2 is taken, only 5 and 6 are left to draw, and
  // the board ends with three tasks.
  for (int kind = 1; kind <= server.catalogue.Value("BABY_TASKS"); ++kind)
    if (std::ranges::none_of(tasks, [&](auto& task) { return task->taskid == kind; })) kinds.push_back(kind);
  std::erase_if(tasks, [](auto& task) { return !task->babyid; });
  while (tasks.size() < kOnTheBoard && !kinds.empty()) {
    auto& task = *tasks.emplace_back(std::make_shared<BabyTaskObj>());
    task.taskid = TakeRandom(kinds);
    task.star = PickRandomStars(server);
  }
}

Kept::Nursery& UpdatedNursery(Session& player) {
  auto& nursery = Babies::Nursery(player);
  // Drops removed kinds of tasks; their babies come home.
  std::erase_if(nursery.tasks, [kinds = player.server.catalogue.Value("BABY_TASKS")](auto& task) {
    // Kinds are numbered from 1 without gaps, so a number above the catalogue's count no longer
    // exists.
    return task->taskid > kinds;
  });
  const int seconds = player.server.catalogue.Value("BABY_TASK_REFRESH_TIME");
  LimitDeadline(nursery.tasksUntil, seconds);
  for (auto& task : nursery.tasks)
    if (task->babyid) LimitDeadline(task->sec, TaskValue(player.server, task->taskid, "SECONDS"));
  // Taken tasks survive the refresh, also finished ones whose reward nobody has collected yet.
  if (Now() >= nursery.tasksUntil) {
    ReplaceUntakenTasks(player.server, nursery);
    nursery.tasksUntil = Now() + seconds;
  }
  return nursery;
}

BabyTaskObj& FindTask(Session& player, int id, ret_error_code gone) {
  // Updates the board first, so a task that was replaced in the meantime counts as gone. A kind is
  // on the board once at most, so its number is enough to find it.
  auto& tasks = UpdatedNursery(player).tasks;
  const auto found = std::ranges::find(tasks, id, &BabyTaskObj::taskid);
  Require(found != tasks.end(), gone);
  return **found;
}

void TellPartner(Session& player) {
  Babies::TellPartner<CS_PacketBabyTaskUpdateRes>(player);
  // Starting a task lowers the baby's values and a reward raises its experience, so the partner
  // needs the babies as well as the board.
  Babies::TellPartner<CS_PacketBabyUpdateRes>(player);
}

// Writes finished tasks into both parents' news, once.
void AddNewsOfFinishedTasks(GameServer& server, int couple) {
  auto& nursery = server.store.Get<Kept::Nursery>(couple);
  // Covers the time since the last call, and moves the mark forward. With the mark at 100 and a
  // call at 200, a task that ended at 150 is told now, and one that ends at 250 by a later call.
  // Several finished tasks give one entry, with the latest time.
  const int told = std::exchange(nursery.tasksTold, Now());
  int done = 0;
  for (auto& task : nursery.tasks)
    if (task->babyid && task->sec > told && task->sec <= nursery.tasksTold) done = std::max(done, task->sec);
  if (!done) return;
  for (int partner : Couples::Get(server, couple).partners)
    News::Write(server, partner, MessageType::MessageType_BabyTask, 0, 0, done);
}

void UpdateNews(Session& player, const NewsRequested&) {
  const int couple = Couples::Of(player.server, player.usersn);
  if (!Babies::Of(player.server, couple).empty()) AddNewsOfFinishedTasks(player.server, couple);
}

void ListTasks(Session& player, const CS_PacketBabyTaskInfoReq&, CS_PacketBabyTaskInfoRes& answer) {
  const int couple = Couples::Of(player.server, player.usersn);
  // Also keeps players without a couple or a marriage away from UpdatedNursery, which would refuse
  // them. They see an empty board whose refresh is always a full period ahead.
  if (Babies::Of(player.server, couple).empty()) {
    answer.sec = Now() + player.server.catalogue.Value("BABY_TASK_REFRESH_TIME");
    return;
  }
  auto& nursery = UpdatedNursery(player);
  answer.taskinfo = nursery.tasks;
  answer.sec = nursery.tasksUntil;
}

void BuyNewTasks(Session& player, const CS_PacketBabyTaskRefreshReq& request,
                 CS_PacketBabyTaskRefreshRes& answer) {
  auto& nursery = UpdatedNursery(player);
  Require(!nursery.babies.empty(), ERROR_OPERATE_FAILED);
  // There must be a free place or an untaken task, which has babyid 0; otherwise the player would
  // pay for nothing.
  Require(nursery.tasks.size() < kOnTheBoard || std::ranges::count(nursery.tasks, 0, &BabyTaskObj::babyid),
          kAllTasksTaken);
  // If the board has task 2 taken and 5 and 6 free, a request that lists 5 and 6 pays for new
  // ones. One that lists 1 and 3 comes from an old board, and just gets the current tasks.
  const auto isShown = [&](auto& task) {
    return task->babyid || std::ranges::count(request.taskid, task->taskid);
  };
  // A client that shows old tasks gets the current ones, and pays nothing. An empty `taskid` pays.
  if (request.taskid.empty() || std::ranges::all_of(nursery.tasks, isShown)) {
    Wallet::Pay(player, MONEYTYPE::MCASH, player.server.catalogue.Value("BABY_TASK_REFRESH_COST"),
                ERROR_BABY_TASK_REFRESH_NOMONEY);
    ReplaceUntakenTasks(player.server, nursery);
    TellPartner(player);
  }
  answer.taskinfo = nursery.tasks;
}

// `growth` is in points of experience for the baby, `gift` is an item code and `gifts` its count.
struct Reward {
  int growth, gift, gifts;
};
Reward RewardOf(GameServer& server, const BabyTaskObj& task) {
  // Stars scale the growth and the number of gifts, rounded down. At 150 percent, a growth of 50
  // becomes 75, but a single gift stays one.
  const int percent = server.catalogue.Value(Format("BABY_TASK_STAR{0}", task.star));
  return {TaskValue(server, task.taskid, "GROWTH") * percent / kWhole, TaskValue(server, task.taskid, "GIFT"),
          TaskValue(server, task.taskid, "GIFTS") * percent / kWhole};
}

void StartTask(Session& player, const CS_PacketBabyTaskTakeReq& request, CS_PacketBabyTaskTakeRes& answer) {
  answer.taskid = request.taskid;
  answer.babyid = request.babyid;
  auto& server = player.server;
  auto& baby = Babies::RequireBaby(player, request.babyid);
  auto& task = FindTask(player, request.taskid, ERROR_BABY_TASK_TAKE_TASK_NOTEXISTS);
  Require(!task.babyid, ERROR_BABY_TASK_TAKE_TASK_NOTAVAIL);
  // Refuses a baby that is out or still on another task, so a baby does one task at a time.
  Babies::RequireAtHome(player, baby);
  RewardOf(server, task);  // read now, so that MayCharge checks the reward
  task.babyid = baby.id;
  // Only the time of the end is stored. No timer runs; later calls compare it with the clock,
  // which is how tasks go on while the parents are offline.
  task.sec = Now() + TaskValue(server, task.taskid, "SECONDS");
  // The pairs refer to the baby's own values, so the subtraction in the loop changes the baby.
  const std::pair<int&, int> costs[] = {{baby.feed, TaskValue(server, task.taskid, "FEED")},
                                        {baby.happy, TaskValue(server, task.taskid, "HAPPY")},
                                        {baby.activity, TaskValue(server, task.taskid, "ACTIVITY")}};
  Require(server.MayCharge(player), ERROR_SHOP_BUY_UNKNOWN);
  for (auto& [value, cost] : costs) {
    Require(value >= cost, ERROR_BABY_TASK_TAKE_BABY_NOCONDITION);
    value -= cost;
  }
  TellPartner(player);
}

void FinishAtOnce(Session& player, const CS_PacketBabyTaskCompleteReq& request,
                  CS_PacketBabyTaskCompleteRes& answer) {
  answer.taskid = request.taskid;
  auto& task = FindTask(player, request.taskid, ERROR_BABY_TASK_COMPLETE_NOTASK);
  Require(task.babyid, ERROR_BABY_TASK_COMPLETE_NOTASK);
  // A task that is already over can be collected as it is, so nobody pays to finish it.
  Require(task.sec > Now(), ERROR_BABY_TASK_COMPLETE_NONEED);
  RewardOf(player.server, task);  // read now, so that MayCharge checks the reward
  Wallet::Pay(player, MONEYTYPE::MCASH, player.server.catalogue.Value("BABY_TASK_SPEEDUP"),
              ERROR_BABY_TASK_COMPLETE_NOMONEY);
  // Ends the task but gives no reward; TakeReward accepts it from this moment, and IsOnTask no
  // longer counts it.
  task.sec = Now();
  TellPartner(player);
}

void AddNurseryItems(Kept::Nursery& nursery, int code, int count) {
  const auto known = std::ranges::find(nursery.things, code);
  if (known != nursery.things.end()) {
    // Adds at the same position in `counts`, since the two lists belong together; new codes are
    // appended to both.
    nursery.counts.at(static_cast<std::size_t>(known - nursery.things.begin())) += count;
    return;
  }
  nursery.things.push_back(code);
  nursery.counts.push_back(count);
}

// Growth items go to the nursery, all others to the player who collects.
void TakeReward(Session& player, const CS_PacketBabyTaskGetReq& request, CS_PacketBabyTaskGetRes& answer) {
  answer.taskid = request.taskid;
  auto& server = player.server;
  // A copy on purpose: the stored task is erased below, while its baby is still needed afterwards.
  const auto task = FindTask(player, request.taskid, ERROR_BABY_TASK_COMPLETE_NOTASK);
  Require(task.babyid, ERROR_BABY_TASK_COMPLETE_NOTASK);
  Require(task.sec <= Now(), ERROR_BABY_TASK_GET_NOTTIME);
  // Has to come before the task is erased, or a task collected before anybody asked for news would
  // never appear in it.
  AddNewsOfFinishedTasks(server, Couples::Of(server, player.usersn));
  const auto [growth, thing, count] = RewardOf(server, task);
  auto& nursery = Babies::Nursery(player);
  // Removing the task is what makes it pay only once. Its place stays free until the board is next
  // refilled.
  std::erase_if(nursery.tasks, [&](auto& other) { return other->taskid == request.taskid; });
  answer.itemcode = {server.catalogue.Value("BABY_GROWTH"), thing};
  answer.itemcnt = {growth, count};
  Babies::GainExperience(server, Babies::RequireBaby(player, task.babyid), growth);
  // Decides by the item's type where the gift goes; an item the catalogue does not know takes the
  // player's path.
  const auto gift = server.catalogue.Item(thing);
  if (gift && gift->type == static_cast<int>(BIGTYPE::BIGTYPE_BABY_EVOL_ITEM))
    AddNurseryItems(nursery, thing, count);
  else
    Bag::Reward(server, player.usersn, thing, count);
  TellPartner(player);
}

const Handlers kTasks{Answer(ListTasks),    Answer(BuyNewTasks), Answer(StartTask),
                      Answer(FinishAtOnce), Answer(TakeReward),  When(UpdateNews)};

}  // namespace

bool Babies::IsOnTask(const Kept::Nursery& nursery, int baby) {
  // A finished task stays on the board until its reward is collected, but its baby may already go
  // out or start another.
  return std::ranges::any_of(nursery.tasks,
                             [&](auto& task) { return task->babyid == baby && task->sec > Now(); });
}

}  // namespace Server
