#pragma once
#include "client/babies/baby_on_show.hpp"
#include "client/model/session/awaited_answer.hpp"
#include "client/ui/child_window.hpp"
#include "engine/base/held.hpp"

// One task of the board: free, in progress, or over. Filled in Lua.
class BabyTaskItemInfo : public ChildWindow {
 public:
  explicit BabyTaskItemInfo(Node* row);
  void SetData(Args pars);  // [Qm.BabyTaskObj, the chosen baby's id]
  void OnUpdate();
  void OnBtnStartClicked();
  void OnBtnFinishClicked();
  void OnFinishConfirm(bool yes);
  void OnBtnRewardClicked();
  void OnShowTips1();
  void OnShowTips2();

  Held<Qm::BabyTaskObj> m_task;
  bool m_isFinish = false;     // shows the task as over
  std::vector<BagData> items;  // the reward

 private:
  void ShowOnlyButton(const char* shown);
  void ShowRewardTip(std::size_t slot);
  void RaiseTaskEvent(MsgAction action);
};

// The couple's task board. Opened with [id of the baby to send], or nothing.
class BabyTaskWindow : public UIWindow, public BabyOnShow {
 public:
  BabyTaskWindow() : BabyOnShow(static_cast<UIWindow&>(*this)) {}
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  bool OnUpdate(float seconds) override;
  void onBtnReturnClicked();
  void onBtnHelpClicked();

  // Baby
  void RefreshBabyInfo();  // in Lua: shows the baby's values
  void ChangeBaby();
  void OnChangeBaby();
  void OnBtnLeft();
  void OnBtnRight();
  void OnDrag(Node* area, Vector2 delta);
  void OnBabyInfoRes(const Bytes& stream);
  void ShowLevelUp();
  void OnRewardClosed();

  // Task board
  void RefreshBabyTask();
  void onBtnRefreshClicked();
  void SendBabyTasRefreshReq();
  void TakeTask(Args pars);  // this and the next two get [task id]
  void CompleteTask(Args pars);
  void GetReward(Args pars);
  void SendBabyTakeTaskReq(int taskid);
  void SendBabyCompleteTaskReq(int taskid);
  void SendBabyTaskGetRewardReq(int taskid);
  void OnBabyTaskInfoRes(const Bytes& stream);
  void OnBabyTaskRefreshRes(const Bytes& stream);
  void OnBabyTakeTaskRes(const Bytes& stream);
  void OnBabyTaskGetRewardRes(const Bytes& stream);  // implemented in Lua

  std::map<int, int> m_oldLevels;                            // last known level, by baby
  bool waitTaskInfo = false;                                 // the board was requested
  std::vector<std::shared_ptr<Qm::BabyTaskObj>> shownTasks;  // tasks when asking whether to refresh them

 private:
  void OnBabyShown() override {}
  void RequestTasks();
  std::vector<std::unique_ptr<BabyTaskItemInfo>> m_taskList;
  AwaitedAnswer work;  // pending until the board is updated
  double askedAt = 0;
};
