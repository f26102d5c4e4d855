/*
 * Runs the board of tasks that babies carry out for rewards, next to a preview of the chosen baby.
 * Each row raises a message with its task id; the window listens, sends the request, and redraws
 * the rows when a new list arrives. The window's update counts down to the next list, asks for it
 * when the time is up, and drives the countdown of the rows. Levels are remembered per baby, so
 * that a rise in later baby data can be celebrated once.
 */
#include "client/babies/baby_task_window.hpp"

#include "client/model/babies/baby_texts.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/protocol/messages/couple_house.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/world/sound/sound_controller.hpp"

CLASS(BabyTaskItemInfo, ChildWindow);
CONSTRUCTOR(BabyTaskItemInfo, Node*);
FIELDS(BabyTaskItemInfo, m_task, m_isFinish, items);
CLASS(BabyTaskWindow, UIWindow);
FIELDS(BabyTaskWindow, m_babyId, CameraBaby, m_Baby, m_oldLevels, waitTaskInfo, shownTasks);

using namespace Qm;

namespace {

enum Language { kTaskIsOver = 8278, kGoodLuck = 8313 };
constexpr int kLevelUpSound = 2077;
constexpr double kBetweenRequests = 1;  // seconds; asks again while the server's clock is behind
constexpr const char *kArea = "Mask/BoardLeft/AvatarShow", *kTimeLeft = "Mask/BoardRight/RefreshTime/time";

// Widened to 64 bits before subtracting, so that distant times cannot overflow, then clamped back
// to int. A time that has passed gives a negative number.
int SecondsUntil(int time) { return ClampToInt(std::int64_t{time} - Client::Instance().ServerTime()); }
std::string FormatDuration(int seconds) {
  return Helper::CovertNumberToHHMMSS(static_cast<float>(seconds), true);
}

}  // namespace

BabyTaskItemInfo::BabyTaskItemInfo(Node* row) : ChildWindow(row) {
  OnTap("btn_Start", {this, &BabyTaskItemInfo::OnBtnStartClicked});
  OnTap("btn_Finish", {this, &BabyTaskItemInfo::OnBtnFinishClicked});
  OnTap("btn_Reward", {this, &BabyTaskItemInfo::OnBtnRewardClicked});
  OnTap("item1/frame", {this, &BabyTaskItemInfo::OnShowTips1});
  OnTap("item2/frame", {this, &BabyTaskItemInfo::OnShowTips2});
}

void BabyTaskItemInfo::SetData(Args pars) { SCRIPTED(BabyTaskItemInfo, SetData, pars); }
void BabyTaskItemInfo::OnBtnFinishClicked() { SCRIPTED(BabyTaskItemInfo, OnBtnFinishClicked); }

// Expects one of the three names below; any other text hides all the buttons.
void BabyTaskItemInfo::ShowOnlyButton(const char* shown) {
  for (std::string_view button : {"btn_Start", "btn_Finish", "btn_Reward"})
    GetChild(std::string(button))->SetActive(button == shown);
}

void BabyTaskItemInfo::OnUpdate() {
  SCRIPTED(BabyTaskItemInfo, OnUpdate);
  // A task without a baby has not been started and has no countdown. Once m_isFinish is set the
  // row is left alone, so the final text and button are written just once.
  if (!m_task || !m_task->babyid || m_isFinish) return;
  // With `sec` at 1000 and the server's clock at 940, the row shows 60 seconds and the finish
  // button; from 1000 on it shows the reward button.
  const int left = SecondsUntil(m_task->sec);
  m_isFinish = left <= 0;
  ShowOnlyButton(m_isFinish ? "btn_Reward" : "btn_Finish");
  GetChildComponent<Label>("LeftTime")
      ->SetText(m_isFinish ? Helper::GetLanguage(kTaskIsOver) : FormatDuration(left));
}

void BabyTaskItemInfo::RaiseTaskEvent(MsgAction action) {
  // The row does not call the window. The message reaches TakeTask, CompleteTask or GetReward
  // through the listeners of BabyTaskWindow::OnInit, which know the chosen baby.
  ClientMsgDispatcher::Instance().Dispatch(MH_Baby, action, {m_task->taskid});
}

void BabyTaskItemInfo::OnBtnStartClicked() {
  SCRIPTED(BabyTaskItemInfo, OnBtnStartClicked);
  RaiseTaskEvent(MA_BabyTakeTask);
}

void BabyTaskItemInfo::OnFinishConfirm(bool yes) {
  SCRIPTED(BabyTaskItemInfo, OnFinishConfirm, yes);
  // Declining sends nothing, and the countdown simply goes on.
  if (yes) RaiseTaskEvent(MA_BabyCompleteTask);
}

void BabyTaskItemInfo::OnBtnRewardClicked() {
  SCRIPTED(BabyTaskItemInfo, OnBtnRewardClicked);
  RaiseTaskEvent(MA_BabyTaskGetReward);
}

void BabyTaskItemInfo::ShowRewardTip(std::size_t slot) {
  // A task may have fewer rewards than the row has slots; a tap on an unused slot is ignored.
  if (slot < items.size())
    UIManager::OpenWindow("ItemTip", {false, ItemDataManager::Instance().GetItem(items[slot].ID), Value()});
}

void BabyTaskItemInfo::OnShowTips1() {
  SCRIPTED(BabyTaskItemInfo, OnShowTips1);
  ShowRewardTip(0);
}
void BabyTaskItemInfo::OnShowTips2() {
  SCRIPTED(BabyTaskItemInfo, OnShowTips2);
  ShowRewardTip(1);
}

void BabyTaskWindow::OnInit() {
  SCRIPTED(BabyTaskWindow, OnInit);
  OnTap("Mask/TopLeft/Return", {this, &BabyTaskWindow::onBtnReturnClicked});
  OnTap("Mask/TopLeft/btnHelp", {this, &BabyTaskWindow::onBtnHelpClicked});
  OnTap("Mask/BoardRight/bg/btn_Refresh", {this, &BabyTaskWindow::onBtnRefreshClicked});
  OnTap("Mask/BoardLeft/select/btnLeft", {this, &BabyTaskWindow::OnBtnLeft});
  OnTap("Mask/BoardLeft/select/btnRight", {this, &BabyTaskWindow::OnBtnRight});
  ListenerOf(kArea)->onDrag.Set({this, &BabyTaskWindow::OnDrag});
  // These three come from the rows on this client, while the listeners below them wait for the
  // server.
  Listen(MH_Baby, MA_BabyTakeTask, {this, &BabyTaskWindow::TakeTask});
  Listen(MH_Baby, MA_BabyCompleteTask, {this, &BabyTaskWindow::CompleteTask});
  Listen(MH_Baby, MA_BabyTaskGetReward, {this, &BabyTaskWindow::GetReward});
  Listen<CS_PacketBabyInfoRes>({this, &BabyTaskWindow::OnBabyInfoRes});
  Listen<CS_PacketBabyTaskInfoRes>({this, &BabyTaskWindow::OnBabyTaskInfoRes});
  Listen<CS_PacketBabyTaskRefreshRes>({this, &BabyTaskWindow::OnBabyTaskRefreshRes});
  Listen<CS_PacketBabyTaskTakeRes>({this, &BabyTaskWindow::OnBabyTakeTaskRes});
  Listen<CS_PacketBabyTaskGetRes>({this, &BabyTaskWindow::OnBabyTaskGetRewardRes});
}

void BabyTaskWindow::OnOpen(Args pars) {
  SCRIPTED(BabyTaskWindow, OnOpen, pars);
  TopUI::Instance().Show({TopName::Riches});
  OpenPreview(pars.Get<int>(0, 0));
  // Set after OpenPreview, which creates the list of toggles and selects the first baby itself;
  // ChangeBaby below then shows that baby.
  for (auto& toggle : m_ToggleBaby) toggle->SetChange({this, &BabyTaskWindow::OnChangeBaby});
  ChangeBaby();
  GetChildComponent<Label>("Mask/BoardRight/bg/btn_Refresh/labPrice")
      ->SetText(std::to_string(Helper::GetGlobalConfig("BABY_TASK_REFRESH_COST")));
  AskWhileOpen::Now(Root, [] { BabyManager::GetBabyInfo(); });  // current levels, to detect level-ups later
  AskWhileOpen::EachDay(Root, {this, &BabyTaskWindow::RequestTasks});
  StartUpdate();
}

void BabyTaskWindow::OnClose() {
  SCRIPTED(BabyTaskWindow, OnClose);
  ClosePreview();
  TopUI::Instance().HideAll();
}

void BabyTaskWindow::onBtnReturnClicked() {
  SCRIPTED(BabyTaskWindow, onBtnReturnClicked);
  UIManager::ReturnOpenWindow();
}

void BabyTaskWindow::onBtnHelpClicked() {
  SCRIPTED(BabyTaskWindow, onBtnHelpClicked);
  Box::Tell("baby_tasks", Texts::kAboutTasks);
}

// The baby

void BabyTaskWindow::RefreshBabyInfo() { SCRIPTED(BabyTaskWindow, RefreshBabyInfo); }

void BabyTaskWindow::ChangeBaby() {
  SCRIPTED(BabyTaskWindow, ChangeBaby);
  // Without a record no model is loaded, but the texts are still refreshed.
  if (auto record = Record()) Show(std::make_shared<BabyData>(record));
  RefreshBabyInfo();
}

void BabyTaskWindow::OnChangeBaby() {
  SCRIPTED(BabyTaskWindow, OnChangeBaby);
  const int chosen = SelectedBabyId();
  // Ignores a toggle change that leaves the same baby or none selected, which would only load the
  // same model again.
  if (!chosen || chosen == m_babyId) return;
  m_babyId = chosen;
  ChangeBaby();
}

// Switches to the other baby: there are at most two.
void BabyTaskWindow::OnBtnLeft() {
  SCRIPTED(BabyTaskWindow, OnBtnLeft);
  // Leaves the toggle of an only child switched on.
  if (!OtherBabyId()) return;
  SelectBabyToggle(OtherBabyId());
  OnChangeBaby();
}
void BabyTaskWindow::OnBtnRight() {
  SCRIPTED(BabyTaskWindow, OnBtnRight);
  OnBtnLeft();
}

void BabyTaskWindow::OnDrag(Node* area, Vector2 delta) {
  SCRIPTED(BabyTaskWindow, OnDrag, area, delta);
  RotateBaby(delta);
}

void BabyTaskWindow::OnBabyInfoRes(const Bytes& stream) {
  SCRIPTED(BabyTaskWindow, OnBabyInfoRes, stream);
  // The listener can still be called while the window is closed, when there is nothing to refresh.
  if (!IsOpen()) return;
  RefreshBabyInfo();
  // While the reward window is open the level-up has to wait; OnRewardClosed then calls
  // ShowLevelUp.
  if (!UIManager::GetWindow("CommonRewardWindow")) ShowLevelUp();
}

void BabyTaskWindow::ShowLevelUp() {
  SCRIPTED(BabyTaskWindow, ShowLevelUp);
  for (auto& baby : BabyManager::Instance().MyBabyInfo()) {
    // A baby met for the first time only has its level stored, so opening the board does not
    // announce levels gained earlier.
    auto [known, isNew] = m_oldLevels.try_emplace(baby->id, baby->level);
    if (isNew || known->second >= baby->level) continue;
    // If the window does not open, the old level is kept and a later call tries again. With 3
    // stored and a level of 5, the window receives 3 as the old level, and only then is 5 stored.
    if (!UIManager::OpenWindow("BabyLevelUpWindow", {known->second, baby})) return;  // shows one at a time
    known->second = baby->level;
    SoundController::Instance->PlaySoundEffect(kLevelUpSound);
    // The other baby can gain a level too, but only the one on screen has a model to animate.
    if (m_Baby && baby->id == m_babyId) m_Baby->PlayAnimation("lvup");
  }
}

void BabyTaskWindow::OnRewardClosed() {
  SCRIPTED(BabyTaskWindow, OnRewardClosed);
  ShowLevelUp();
}

// Task board

void BabyTaskWindow::RefreshBabyTask() {
  SCRIPTED(BabyTaskWindow, RefreshBabyTask);
  auto& tasks = BabyManager::Instance().m_TaskList;
  // Each row is given the chosen baby along with its task, so that Lua can fill it for that baby.
  FillRows(GetChild("Mask/BoardRight/bg/task_list/Grid/TaskInfo"), m_taskList, tasks,
           [this](BabyTaskItemInfo& row, auto& task) { row.SetData({task, m_babyId}); });
  GetChild("Mask/BoardRight/Empty")->SetActive(tasks.empty());
}

void BabyTaskWindow::RequestTasks() {
  // Set before sending: while it is true, OnUpdate does not ask again and SendBabyTasRefreshReq
  // returns. The answer clears it.
  waitTaskInfo = true;
  askedAt = Time::Real();
  BabyManager::SendBabyTaskInfoReq();
}

bool BabyTaskWindow::OnUpdate(float seconds) {
  SCRIPTED(BabyTaskWindow, OnUpdate, seconds);
  if (!IsOpen()) return true;
  const int left = SecondsUntil(BabyManager::Instance().m_TaskRefreshTime);
  // The clock is written only while no list is awaited; during a request the last text stays.
  if (!waitTaskInfo && left > 0) {
    GetChild(kTimeLeft)->SetActive(true);
    GetChildComponent<Label>(kTimeLeft)->SetText(FormatDuration(left));
  } else if (!waitTaskInfo && Time::Real() - askedAt >= kBetweenRequests) {
    // The time is up. If the answer brings another time that has already passed, the next request
    // goes out a second after this one, not in the next frame.
    RequestTasks();
  }
  // The rows have no update of their own here and depend on this call for their countdowns.
  for (auto& row : m_taskList) row->OnUpdate();
  return false;
}

void BabyTaskWindow::onBtnRefreshClicked() { SCRIPTED(BabyTaskWindow, onBtnRefreshClicked); }

void BabyTaskWindow::SendBabyTasRefreshReq() {
  SCRIPTED(BabyTaskWindow, SendBabyTasRefreshReq);
  // Tests and sets the flag in one step, so a second tap, or a tap while the list is already on
  // its way, sends nothing.
  if (std::exchange(waitTaskInfo, true)) return;
  AskedOnce::Ask<CS_PacketBabyTaskRefreshReq>([this](auto& request) {
    // Names the tasks the player was looking at, taken from shownTasks and not from the manager's
    // current list.
    for (auto& task : shownTasks) request.taskid.push_back(task->taskid);
  });
}

void BabyTaskWindow::TakeTask(Args pars) {
  SCRIPTED(BabyTaskWindow, TakeTask, pars);
  // `pars` is captured by reference, so Ask has to run this before TakeTask returns; the same
  // holds for the two methods below. `work` is ended when a task list arrives, not by the answer
  // to the single request.
  work.Ask([&] { SendBabyTakeTaskReq(pars.Get<int>(0)); });
}
void BabyTaskWindow::CompleteTask(Args pars) {
  SCRIPTED(BabyTaskWindow, CompleteTask, pars);
  work.Ask([&] { SendBabyCompleteTaskReq(pars.Get<int>(0)); });
}
void BabyTaskWindow::GetReward(Args pars) {
  SCRIPTED(BabyTaskWindow, GetReward, pars);
  work.Ask([&] { SendBabyTaskGetRewardReq(pars.Get<int>(0)); });
}

void BabyTaskWindow::SendBabyTakeTaskReq(int taskid) {
  SCRIPTED(BabyTaskWindow, SendBabyTakeTaskReq, taskid);
  Client::Send<CS_PacketBabyTaskTakeReq>([&](auto& request) {
    request.taskid = taskid;
    // Only taking a task names the baby. Completing it and collecting the reward go by the task id
    // alone.
    request.babyid = m_babyId;
  });
}

void BabyTaskWindow::SendBabyCompleteTaskReq(int taskid) {
  SCRIPTED(BabyTaskWindow, SendBabyCompleteTaskReq, taskid);
  Client::Send<CS_PacketBabyTaskCompleteReq>([&](auto& request) { request.taskid = taskid; });
}

void BabyTaskWindow::SendBabyTaskGetRewardReq(int taskid) {
  SCRIPTED(BabyTaskWindow, SendBabyTaskGetRewardReq, taskid);
  Client::Send<CS_PacketBabyTaskGetReq>([&](auto& request) { request.taskid = taskid; });
}

void BabyTaskWindow::OnBabyTaskInfoRes(const Bytes& stream) {
  SCRIPTED(BabyTaskWindow, OnBabyTaskInfoRes, stream);
  // Both waits end even if the window is closed by now; otherwise the flag would still block
  // requests when it opens again.
  waitTaskInfo = false;
  work.End();
  if (IsOpen()) RefreshBabyTask();
}

void BabyTaskWindow::OnBabyTaskRefreshRes(const Bytes& stream) {
  SCRIPTED(BabyTaskWindow, OnBabyTaskRefreshRes, stream);
  // Cleared before the result is checked, so that a refused refresh does not stop the countdown or
  // the next attempt.
  waitTaskInfo = false;
  if (IsOpen() && Message::Read<CS_PacketBabyTaskRefreshRes>(stream)->res == ret_error_code{})
    RefreshBabyTask();
}

void BabyTaskWindow::OnBabyTakeTaskRes(const Bytes& stream) {
  SCRIPTED(BabyTaskWindow, OnBabyTakeTaskRes, stream);
  // Shows only the tip and the animation; the rows change when a new task list is drawn.
  if (!IsOpen() || Message::Read<CS_PacketBabyTaskTakeRes>(stream)->res != ret_error_code{}) return;
  TopUI::Instance().ShowTip(kGoodLuck);
  // The model may still be loading, and the tip is then shown without the animation.
  if (m_Baby) m_Baby->PlayAnimation("daiji_02");
}

void BabyTaskWindow::OnBabyTaskGetRewardRes(const Bytes& stream) {
  // Adds nothing to the script hook: the task list is redrawn by OnBabyTaskInfoRes, and level-ups
  // are found in OnBabyInfoRes.
  SCRIPTED(BabyTaskWindow, OnBabyTaskGetRewardRes, stream);
}
