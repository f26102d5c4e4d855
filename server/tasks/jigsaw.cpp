// The jigsaw: each of four kinds of deed has one open task, which lights a piece. The whole picture wins a
// prize.
#include "client/config/rows/guilds.hpp"
#include "client/protocol/messages/quests.hpp"
#include "server/core/days.hpp"
#include "server/player/players.hpp"
#include "server/tasks/deeds.hpp"
#include "server/tasks/progress.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

const std::vector<PicTaskInfo>& Tasks(GameServer& server) { return server.Rows<PicTaskInfo>("pictask"); }

Kept::Jigsaw& JigsawOf(GameServer& server, int usersn) {
  auto& jigsaw = server.store.Get<Kept::Jigsaw>(usersn);
  if (SetToToday(jigsaw.day)) jigsaw.litToday = 0;
  return jigsaw;
}

// Returns the deed's first task with a dark piece, or null.
const PicTaskInfo* FindOpenTask(GameServer& server, Kept::Jigsaw& jigsaw, int deed) {
  for (auto& task : Tasks(server))
    if (task.task_type == deed && !ProgressOf(jigsaw.tasks, task.id).isTaken) return &task;
  return nullptr;
}

// Progress beyond a task's goal carries over to the next of its kind once the piece is lit.
void Advance(GameServer& server, int usersn, Deed deed, int times) {
  auto& jigsaw = JigsawOf(server, usersn);
  if (auto* task = FindOpenTask(server, jigsaw, static_cast<int>(deed)))
    ProgressOf(jigsaw.tasks, task->id).done += times;
}

void DescribeJigsaw(Session& player, const CS_PacketPicTaskInfoReq&, CS_PacketPicTaskInfoRes& answer) {
  auto& jigsaw = JigsawOf(player.server, player.usersn);
  answer.todaycnt = jigsaw.litToday;
  for (auto& task : Tasks(player.server)) {
    auto& progress = ProgressOf(jigsaw.tasks, task.id);
    if (progress.isTaken) answer.completeid.push_back(task.puznum);
    if (FindOpenTask(player.server, jigsaw, task.task_type) != &task) continue;
    auto& line = *answer.taskprocess.emplace_back(std::make_shared<PicTaskProcess>());
    line.taskid = task.id;
    line.process = std::min(progress.done, task.values1);
  }
}

void LightPiece(Session& player, const CS_PacketPicTaskGetReq& request, CS_PacketQuestGetRes& answer) {
  answer.id2 = request.id2;  // uses the answer message of quests, for lack of its own
  answer.questid = request.taskid;
  auto& server = player.server;
  auto& jigsaw = JigsawOf(server, player.usersn);
  auto task = std::ranges::find(Tasks(server), request.taskid, &PicTaskInfo::id);
  Require(task != Tasks(server).end(), PIC_TASK_GET_NOT_REACH);
  auto& progress = ProgressOf(jigsaw.tasks, task->id);
  Require(progress.done >= task->values1, PIC_TASK_GET_NOT_REACH);
  Require(!std::exchange(progress.isTaken, true), ERROR_QUEST_GET_ALREADY);
  Require(jigsaw.litToday++ < server.catalogue.Value("PIC_DAILY_CNT"), PIC_TASK_GET_TODAY_FULL);
  const int beyond = std::exchange(progress.done, task->values1) - task->values1;
  Advance(server, player.usersn, Deed(task->task_type), beyond);
  Bag::Reward(server, player.usersn, task->giftid, 1);
  if (std::ranges::count(jigsaw.tasks, true, &Kept::TaskProgress::isTaken) == std::ssize(Tasks(server)))
    Bag::Reward(server, player.usersn, server.catalogue.Value("PICTASK_GIFTID"), 1);
}

const Handlers kJigsaw{Answer(DescribeJigsaw), Answer(LightPiece)};
const DeedListener kPieces{{.counted = Advance}};

}  // namespace

}  // namespace Server
