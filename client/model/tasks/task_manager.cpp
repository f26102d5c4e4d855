/*
 * Requests quests, growth tasks and achievements, and keeps the lists of their state. GetTaskInfos
 * sends three separate requests, and each answer comes back through its own listener from the
 * constructor. Only the push notice is read here; the other three handlers do nothing beyond their
 * script hook.
 */
#include "client/model/tasks/task_manager.hpp"

#include "client/protocol/messages/quests.hpp"
#include "client/protocol/messages/rewards.hpp"

CLASS(TaskManager, LuaObjectBase);
FIELDS(TaskManager, growTaskInfos, dailyTask, badgeTask, finishiTasks, canGetTasks);

using namespace Qm;

TaskManager::TaskManager() {
  Listen(MH_RESET, MA_RESET, {this, &TaskManager::AppReset});
  Listen<CS_PacketQuestInfoRes>({this, &TaskManager::onGetQuestInfoRes});
  Listen<CS_PacketGrowTaskInfoRes>({this, &TaskManager::onGetGrowthInfoRes});
  Listen<CS_PacketAchInfoRes>({this, &TaskManager::onGetQuestAchInfoRes});
  Listen<CS_PacketIntroPushRes>({this, &TaskManager::onQuestNoticeRes});
}

void TaskManager::Init() { SCRIPTED(TaskManager, Init); }

void TaskManager::GetTaskInfos() {
  SCRIPTED(TaskManager, GetTaskInfos);
  RequestQuestInfoList();
  RequestGrowthTaskInfo();
  RequestQuestAchInfoList();
}

void TaskManager::RequestQuestInfoList() {
  SCRIPTED(TaskManager, RequestQuestInfoList);
  Client::Send<CS_PacketQuestInfoReq>();
}

void TaskManager::RequestGrowthTaskInfo() {
  SCRIPTED(TaskManager, RequestGrowthTaskInfo);
  Client::Send<CS_PacketGrowTaskInfoReq>();
}

void TaskManager::RequestQuestAchInfoList() {
  SCRIPTED(TaskManager, RequestQuestAchInfoList);
  Client::Send<CS_PacketAchInfoReq>();
}

// Without a script in its place, this handler leaves the lists as they are.
void TaskManager::onGetQuestInfoRes(const Bytes& ms) { SCRIPTED(TaskManager, onGetQuestInfoRes, ms); }

void TaskManager::onGetGrowthInfoRes(const Bytes& ms) { SCRIPTED(TaskManager, onGetGrowthInfoRes, ms); }

void TaskManager::onGetQuestAchInfoRes(const Bytes& ms) { SCRIPTED(TaskManager, onGetQuestAchInfoRes, ms); }

void TaskManager::onQuestNoticeRes(const Bytes& ms) {
  SCRIPTED(TaskManager, onQuestNoticeRes, ms);
  auto push = Message::Read<CS_PacketIntroPushRes>(ms);
  // Growth tasks and quests share one list, and known ids are skipped. With 5 in the list, a push
  // of growth task 7 and quests 5 and 7 leaves 5, 7.
  for (auto* ids : {&push->growtaskid, &push->questid})
    for (int id : *ids)
      if (!std::ranges::count(canGetTasks, id)) canGetTasks.push_back(id);
}

void TaskManager::Clear() {
  SCRIPTED(TaskManager, Clear);
  growTaskInfos.clear();
  // The loop goes over addresses, since a list of the vectors themselves would hold copies and
  // leave the members full.
  for (auto* list : {&dailyTask, &badgeTask, &finishiTasks, &canGetTasks}) list->clear();
}

void TaskManager::AppReset(Args args) {
  SCRIPTED(TaskManager, AppReset, args);
  Clear();
}
