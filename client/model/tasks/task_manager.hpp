#pragma once
#include "client/net/ears.hpp"

// Finished tasks, and tasks with a reward to take. The scripts read the server's answers
// (content/scripts/tasks/tasks.lua). The lists are never replaced, so the guide may hold them.
class TaskManager : public Singleton<TaskManager>, public Ears {
 public:
  TaskManager();
  void Init();
  void GetTaskInfos();
  void RequestQuestInfoList();
  void RequestGrowthTaskInfo();
  void RequestQuestAchInfoList();
  void onGetQuestInfoRes(const Bytes& ms);
  void onGetGrowthInfoRes(const Bytes& ms);
  void onGetQuestAchInfoRes(const Bytes& ms);
  void onQuestNoticeRes(const Bytes& ms);
  void Clear();
  void AppReset(Args args);

  std::map<int, std::vector<int>> growTaskInfos;  // progress and goal of open growth tasks
  std::vector<int> dailyTask, badgeTask, finishiTasks, canGetTasks;
};
