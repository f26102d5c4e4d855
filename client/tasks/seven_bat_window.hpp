#pragma once
#include "client/config/rows/events.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"

namespace SevenBat {
struct TaskCfg {
  int taskid = 0, prgid = 0;
  bool got = false;
};
struct Reward {
  int itemid = 0, itemnum = 0;
};
}  // namespace SevenBat

// Tasks of a character's first seven days. The last task of each day has the main prize.
class SevenBatWindow : public UIWindow {
 public:
  using Task = std::shared_ptr<Qm::SevenDays>;

  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  bool OnUpdate(float seconds) override;
  void InitData();
  void sendInfoReq();
  void onCloseClick();
  void reFlash(bool save);  // `save`: the list stays scrolled
  std::string IntToDay(int day);
  std::vector<SevenBat::Reward> getRewardNum(Task day);
  Task FinalTask();  // main task of the selected day; none if it has no tasks
  void setDayCell(int slot, Node* root);
  void setTaskCell(int slot, Node* root);
  void setLastRewardCell(int slot, Node* root);
  void onLastRecvClick();
  void getTaskReward(int taskid);
  void onSevenDaysRes(const Bytes& ms);
  void onGetRewardRes(const Bytes& ms);
  void OnRetResolve(Args pars);  // handles an event that scripts may raise

  std::map<int, std::vector<Task>> _alltask;  // by day
  std::map<int, SevenBat::TaskCfg> _taskcfgs;
  int _createday = 0, _dayselect = 1;
  std::uint32_t _endtime = 0;
  int _curtype = kForTasks, _pretype = kForTasks;
  std::vector<int> _showlist{2, 5, 7};  // days with a picture
  std::vector<std::string> _CHchar;
  bool _dirty = false;
  Ref<ScrollView> _taskscv;
  Ref<Label> _cdLabel, _cdtipLabel, _lastPrgLabel;
  Ref<Button> _lastRewardButton;
  Ref<Node> _lastRewardFinish, _lastRewardunFinish;

 private:
  static constexpr int kForTasks = 0, kForRewards = 1;  // values of `_curtype`
  int Days() const { return static_cast<int>(_alltask.size()); }
  const std::vector<Task>& TasksForDay(int day) const;
  bool IsGoalReached(const Task& task) { return _taskcfgs[task->taskid].prgid >= task->goal; }
  bool IsRewardTaken(const Task& task) { return IsGoalReached(task) && _taskcfgs[task->taskid].got; }
  void ShowProgress(const Task& task, Label& label, Node& bar);
  void ShowRewards(const Task& task, Node* list);

  Held<TableUISet> _dayTables, _taskTables, _lastRewardTable;
  std::map<Node*, std::unique_ptr<TableUISet>> rewardLists;  // rewards of each task cell
  std::int64_t wholeDaysLeft = 0;
  bool wasChatting = false;
};
