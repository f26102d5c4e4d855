/*
 * Runs the window of daily tasks: a row of days, the tasks of the chosen day and that day's main
 * prize. Opening it groups the configured tasks in `_alltask` with blank progress in `_taskcfgs`,
 * then asks the server, whose answer brings progress, the current day and the end time. reFlash
 * redraws the lists from this shared state. Claims leave through getTaskReward and come back in
 * onGetRewardRes, which marks the task and shows the gains. InitData has to run before an answer
 * is handled, since answers update known tasks only.
 */
#include "client/tasks/seven_bat_window.hpp"

#include "client/config/data_manager.hpp"
#include "client/config/seven_days.hpp"
#include "client/core/spans.hpp"
#include "client/core/texts.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/pets/pet_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/model/tasks/seven_bat_mgr.hpp"
#include "client/pieces/item_cell.hpp"
#include "client/pieces/item_picture.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/base/release_later.hpp"

namespace SevenBat {
RECORD(Reward);
FIELDS(Reward, itemid, itemnum);
}  // namespace SevenBat

CLASS(SevenBatWindow, UIWindow);
FIELDS(SevenBatWindow, _createday, _dayselect, _endtime, _curtype, _pretype, _showlist, _CHchar, _dirty,
       _taskscv, _cdLabel, _cdtipLabel, _lastPrgLabel, _lastRewardButton, _lastRewardFinish,
       _lastRewardunFinish, _alltask);
METHODS(SevenBatWindow, FinalTask);

using namespace Qm;
using Spans::kDay;

namespace {
constexpr int kEndsIn = 2506, kDayNumber = 9166;
constexpr int kFirstNumber = 9155, kLastNumber = 9165;  // texts

void Show(Node* cell, const std::string& path, bool on) { cell->Need(path)->SetActive(on); }
void SetTapHandler(Node* node, Callback<void()> step) { node->Need<Button>()->SetClick(std::move(step)); }
}  // namespace

void SevenBatWindow::OnInit() {
  SCRIPTED(SevenBatWindow, OnInit);
  // Listening lasts from OnInit to OnDestroy, not just while the window is open, so the handlers
  // must cope with news that comes while it is closed.
  Listen<CS_PacketSevenDayInfoRes>({this, &SevenBatWindow::onSevenDaysRes});
  Listen<CS_PacketSevenDayGetRes>({this, &SevenBatWindow::onGetRewardRes});
  Listen(MH_Pet, MA_PetResolve, {this, &SevenBatWindow::OnRetResolve});
  auto list = [this](const char* path, void (SevenBatWindow::*fill)(int, Node*)) {
    return std::make_shared<TableUISet>(GetChild(path), TableUISet::FillCellCallback{this, fill});
  };
  _dayTables = list("mask/LeftBoard/Scroll View/Grid", &SevenBatWindow::setDayCell);
  _taskTables = list("mask/Board/Scroll View/Container", &SevenBatWindow::setTaskCell);
  _lastRewardTable = list("mask/GridReward", &SevenBatWindow::setLastRewardCell);
  ReleaseLater(rewardLists);
}

void SevenBatWindow::OnDestroy() {
  SCRIPTED(SevenBatWindow, OnDestroy);
  StopListening();
}

void SevenBatWindow::OnOpen(Args pars) {
  SCRIPTED(SevenBatWindow, OnOpen, pars);
  // Hiding comes first: in the other order HideAll would take the tip part away again.
  TopUI::Instance().HideAll();
  TopUI::Instance().Show({TopName::Tip});
  UIWindow::OnOpen(pars);
  OnTap("mask/ButtonClose", {this, &SevenBatWindow::onCloseClick});
  OnTap("mask/ButtonRecv", {this, &SevenBatWindow::onLastRecvClick});
  _taskscv = GetChildComponent<ScrollView>("mask/Board/Scroll View");
  _cdLabel = GetChildComponent<Label>("mask/cd/Labelcd");
  _cdtipLabel = GetChildComponent<Label>("mask/cd/Labeltip");
  _lastPrgLabel = GetChildComponent<Label>("mask/LabelPrg");
  _lastRewardButton = GetChildComponent<Button>("mask/ButtonRecv");
  _lastRewardFinish = GetChild("mask/SpriteFinish");
  _lastRewardunFinish = GetChild("mask/SpriteunFinish");
  InitData();
  AskWhileOpen::EachDay(Root, {this, &SevenBatWindow::sendInfoReq});
}

void SevenBatWindow::InitData() {
  SCRIPTED(SevenBatWindow, InitData);
  _alltask.clear();
  _CHchar.clear();
  // The index in `_CHchar` is the day number: text 9155 lands at 0, 9158 at 3. Without the
  // clearing above, another opening would append a second set.
  for (int text = kFirstNumber; text <= kLastNumber; ++text) _CHchar.push_back(Helper::GetLanguage(text));
  for (auto [id, task] : DataManager::Instance()._SevenDaysDatas->GetUnits()) {
    _alltask[task->day].push_back(task);
    // Starts from zero progress and unclaimed, so a new opening doesn't show old progress before
    // the server answers.
    _taskcfgs[task->taskid] = {task->taskid};
  }
  // The order matters: FinalTask takes the last entry, so the highest taskid of a day is its main
  // task.
  for (auto& [day, tasks] : _alltask) std::ranges::sort(tasks, {}, &SevenDays::taskid);
  // A provisional end, one day from now, until onSevenDaysRes computes the real one.
  _endtime = Client::Instance().ServerTime() + kDay;
}

void SevenBatWindow::sendInfoReq() {
  SCRIPTED(SevenBatWindow, sendInfoReq);
  Client::Send<CS_PacketSevenDayInfoReq>();
}

void SevenBatWindow::onCloseClick() {
  SCRIPTED(SevenBatWindow, onCloseClick);
  UIManager::ReturnOpenWindow();
}

void SevenBatWindow::onSevenDaysRes(const Bytes& ms) {
  SCRIPTED(SevenBatWindow, onSevenDaysRes, ms);
  // The answer may come while the window is closed, or before its first opening has found the
  // widgets.
  if (!IsOpen() || !_taskscv) return;
  auto info = Message::Read<CS_PacketSevenDayInfoRes>(ms);
  // The three lists run in parallel, so the shortest one sets the limit. Ids without a configured
  // task are skipped, because `_taskcfgs[...]` would add an entry for them.
  for (std::size_t i = 0; i < std::min({info->taskid.size(), info->process.size(), info->got.size()}); ++i)
    if (_taskcfgs.contains(info->taskid[i]))
      _taskcfgs[info->taskid[i]] = {info->taskid[i], info->process[i], info->got[i]};
  const bool staysOnItsDay = _createday == info->createday;  // other windows' requests keep the chosen day
  _createday = info->createday;
  // A new day moves the choice to it, kept within the days that exist: with seven days, day 9
  // selects 7 and day 0 selects 1.
  if (!staysOnItsDay) _dayselect = std::max(1, std::min(_createday, Days()));
  // Counts the extra days for claiming too. With seven days, an extday of 2 and the third day
  // current, this is 2 + 7 + 1 - 3 = 7; on day 9, the last one, it is 1.
  const int daysLeft = SevenBatMgr::Instance().extday + Days() + 1 - _createday;
  _endtime = static_cast<std::uint32_t>(Client::Instance().Midnight(daysLeft));
  _curtype = Days() < _createday ? kForRewards : kForTasks;
  // Gives OnUpdate its starting point, so that the first frame doesn't take an old value for the
  // passing of a day. The wide signed type lets a time past the end come out negative instead of
  // wrapping.
  wholeDaysLeft = (std::int64_t{_endtime} - Client::Instance().ServerTime()) / kDay;
  reFlash(staysOnItsDay);
  StartUpdate();
}

bool SevenBatWindow::OnUpdate(float seconds) {
  SCRIPTED(SevenBatWindow, OnUpdate, seconds);
  if (!IsOpen()) return true;
  const std::int64_t left = std::int64_t{_endtime} - Client::Instance().ServerTime();
  // The last stretch before `_endtime` is for claiming only. With an extday of 2 and three and a
  // half days left, the tasks still run and the label counts down their remaining day and a half.
  const int forRewards = SevenBatMgr::Instance().extday * kDay;
  // Keeps the previous phase in `_pretype`, so the check below redraws once, in the frame where
  // tasks (0) give way to rewards (1).
  _pretype = std::exchange(_curtype, left > forRewards ? kForTasks : kForRewards);
  _cdtipLabel->SetText(Helper::GetLanguage(kEndsIn));
  _cdLabel->SetText(Helper::CovertNumberToHHMMSS(
      static_cast<float>(_curtype == kForTasks ? left - forRewards : left), true));
  if (left < 0) {
    onCloseClick();
    return true;
  }
  if (_pretype < _curtype) reFlash(true);
  // Refreshes after the chat closes, since messages there count for tasks.
  const auto chat = UIManager::GetWindow("ChatWindow");
  // True only in the frame after the chat was last seen open: exchange returns the old state and
  // stores the new one, which the right side then reads.
  const bool hasChatted = std::exchange(wasChatting, chat && chat->IsOpen()) && !wasChatting;
  // Asks again when a whole day has run off, for example when `left / kDay` drops from 3 to 2. The
  // exchange stands on the left of `||` so that the stored value is updated in each frame that
  // gets here.
  if (std::exchange(wholeDaysLeft, left / kDay) > left / kDay || hasChatted) sendInfoReq();
  return false;
}

// Looks up without `_alltask[day]`, which would insert an empty day and so raise Days(). The
// shared empty list gives callers a valid reference for a day without tasks.
const std::vector<SevenBatWindow::Task>& SevenBatWindow::TasksForDay(int day) const {
  static const std::vector<Task> none;
  return _alltask.contains(day) ? _alltask.at(day) : none;
}

SevenBatWindow::Task SevenBatWindow::FinalTask() {
  return TasksForDay(_dayselect).empty() ? nullptr : TasksForDay(_dayselect).back();
}

void SevenBatWindow::ShowProgress(const Task& task, Label& label, Node& bar) {
  // Progress beyond the goal is shown as the goal: 12 of 10 reads "10/10". For a goal of 0 the
  // divisor below becomes 1, which leaves the bar empty instead of dividing by zero.
  const int done = std::min(_taskcfgs[task->taskid].prgid, task->goal);
  label.SetText(Format("{0}/{1}", done, task->goal));
  bar.Need<ProgressBar>()->SetValue(static_cast<float>(done) / static_cast<float>(std::max(1, task->goal)));
}

void SevenBatWindow::reFlash(bool save) {
  SCRIPTED(SevenBatWindow, reFlash, save);
  const Task last = FinalTask();
  _dayTables->setData(Days());
  // The day's last task is left out of the list, because it has its own area with the main prize.
  // Five tasks make four cells.
  _taskTables->setData(last ? static_cast<int>(TasksForDay(_dayselect).size()) - 1 : 0);
  if (!save) _taskscv->ResetPosition();
  _lastRewardTable->setData(last ? static_cast<int>(getRewardNum(last).size()) : 0);
  // Without tasks, or before the day has begun, this is false; then the button stays visible but
  // disabled. A prize counts as missed only in the reward phase, since until then the goal can
  // still be reached.
  const bool hasBegun = last && _createday >= _dayselect;
  const bool isTaken = hasBegun && IsRewardTaken(last),
             isMissed = hasBegun && !IsGoalReached(last) && _curtype == kForRewards;
  _lastRewardButton->node->SetActive(!isTaken && !isMissed);
  _lastRewardButton->SetIsEnabled(hasBegun && IsGoalReached(last));
  _lastRewardFinish->SetActive(isTaken);
  _lastRewardunFinish->SetActive(isMissed);
  if (!last) return;
  GetChildComponent<Label>("mask/Explain")->SetText(last->explain);
  ShowProgress(last, *_lastPrgLabel, *GetChild("mask/Bar"));
}

// Formats a reward's count. A negative one means no limit: -1 gives the text of kForEver, 5 gives
// "5".
std::string SevenBatWindow::IntToDay(int day) {
  SCRIPTED(SevenBatWindow, IntToDay, day);
  return day < 0 ? Helper::GetLanguage(Texts::kForEver) : std::to_string(day);
}

// The rewards depend on the character's gender. While there is no character data, the ones for
// other than Boy are used.
std::vector<SevenBat::Reward> SevenBatWindow::getRewardNum(Task day) {
  SCRIPTED(SevenBatWindow, getRewardNum, day);
  auto self = RoleManager::Instance().SelfData();
  std::vector<SevenBat::Reward> rewards;
  for (auto [code, count] : SevenDaysTaskRewards(*day, self && self->Gender == Gender::Boy))
    rewards.push_back({code, count});
  return rewards;
}

void SevenBatWindow::setDayCell(int slot, Node* root) {
  SCRIPTED(SevenBatWindow, setDayCell, slot, root);
  // Cells stand for days 1 to Days(), which is merely the number of groups in `_alltask`. This
  // relies on configured days that start at 1 and leave no gap.
  const int day = slot + 1;
  // Days beyond the loaded texts fall back to digits: the list has entries 0 to 10, so day 11
  // shows "11".
  const auto number =
      day >= 0 && day < std::ssize(_CHchar) ? _CHchar[static_cast<std::size_t>(day)] : std::to_string(day);
  // The text goes into all three looks, since only their visibility is switched below.
  for (std::string look : {"normal", "select", "disable"})
    root->Need(look + "/Label_dengji")
        ->Need<Label>()
        ->SetText(Format(Helper::GetLanguage(kDayNumber), number));
  const auto choose = [this, day] {
    _dayselect = day;
    reFlash(false);
  };
  SetTapHandler(root->Need("btn"), {this, choose});
  const bool hasBegun = day <= _createday, isSelected = day == _dayselect;
  // A taken reward also counts as reached, so fewer taken than reached means something waits to be
  // claimed. With five tasks, three reached and two taken, the red mark shows; with five taken,
  // the finish mark does. The main task is included in both counts.
  const auto reached =
      std::ranges::count_if(TasksForDay(day), [this](auto& task) { return IsGoalReached(task); });
  const auto taken =
      std::ranges::count_if(TasksForDay(day), [this](auto& task) { return IsRewardTaken(task); });
  Show(root, "btn", true);
  Show(root, "lock", false);
  // These three conditions exclude one another and cover every case, so exactly one look is
  // visible.
  Show(root, "normal", hasBegun && !isSelected);
  Show(root, "disable", !hasBegun && !isSelected);
  Show(root, "select", isSelected);
  Show(root, "icon", std::ranges::count(_showlist, day));
  Show(root, "red", hasBegun && taken < reached);
  Show(root, "finish", hasBegun && taken == std::ssize(TasksForDay(day)));
}

void SevenBatWindow::ShowRewards(const Task& task, Node* list) {
  // One table for each list node, made at first use and kept, because the same cells are filled
  // again at each refresh.
  auto& cells = rewardLists[list];
  if (!cells) cells = std::make_unique<TableUISet>(list);
  const auto rewards = getRewardNum(task);
  cells->setData(static_cast<int>(rewards.size()));
  auto reward = rewards.begin();
  for (Node* cell : list->Children()) {
    // Inactive children are passed over without using up a reward, so rewards and visible cells
    // stay paired.
    if (!cell->Active() || reward == rewards.end()) continue;
    auto item = ItemCell::ThingOf(reward->itemid);
    ItemPicture::Show(cell->Need("Texture")->Need<Image>(), item);
    Helper::SetCommomItemQuality(cell->Need<Sprite>(), std::max(1, item->Quality));
    cell->Need("Anchor/Num")->Need<Label>()->SetText(IntToDay(reward->itemnum));
    // Steps to the next reward while copying the code for the tap. This has to remain the last use
    // of `reward` in the loop, or a picture would get the count of its neighbour.
    SetTapHandler(cell, [code = reward++->itemid] { ItemCell::ShowTip(code); });
  }
}

void SevenBatWindow::setTaskCell(int slot, Node* root) {
  SCRIPTED(SevenBatWindow, setTaskCell, slot, root);
  const Task task = TasksForDay(_dayselect).at(static_cast<std::size_t>(slot));
  root->Need("icon")->Need<Sprite>()->SetSprite(task->title);
  root->Need("LabelTitle")->Need<Label>()->SetText(task->explain);
  ShowProgress(task, *root->Need("LabelPrg")->Need<Label>(), *root->Need("Bar"));
  ShowRewards(task, root->Need("Table"));
  SetTapHandler(root->Need("ButtonRecv"), {this, [this, task] { getTaskReward(task->taskid); }});
  SetTapHandler(root->Need("ButtonGo"), [task] { Helper::OpenTraceWindowById(task->taskdirectid, [] {}); });
  // The order decides: a day that hasn't begun is locked whatever its progress, and taken is
  // tested before reached because it implies it. A goal of 5 with progress 5 and nothing claimed
  // gives ButtonRecv.
  const std::string state = _createday < _dayselect ? "Spritelock"
                            : IsRewardTaken(task)   ? "SpriteFinish"
                            : IsGoalReached(task)   ? "ButtonRecv"
                            : _curtype == kForTasks ? "ButtonGo"
                                                    : "SpriteunFinish";
  for (auto* each : {"Spritelock", "SpriteFinish", "ButtonRecv", "ButtonGo", "SpriteunFinish"})
    Show(root, each, each == state);
}

void SevenBatWindow::setLastRewardCell(int slot, Node* root) {
  SCRIPTED(SevenBatWindow, setLastRewardCell, slot, root);
}

void SevenBatWindow::onLastRecvClick() {
  SCRIPTED(SevenBatWindow, onLastRecvClick);
  if (auto last = FinalTask()) getTaskReward(last->taskid);
}

// Task cells and the main prize both claim here. Nothing is marked as taken yet; that waits for
// the server's consent in onGetRewardRes.
void SevenBatWindow::getTaskReward(int taskid) {
  SCRIPTED(SevenBatWindow, getTaskReward, taskid);
  AskedOnce::Ask<CS_PacketSevenDayGetReq>([&](auto& request) { request.taskid = taskid; });
}

void SevenBatWindow::onGetRewardRes(const Bytes& ms) {
  SCRIPTED(SevenBatWindow, onGetRewardRes, ms);
  auto answer = Message::Read<CS_PacketSevenDayGetRes>(ms);
  // A refusal changes nothing. The second test also covers the time before the first opening, when
  // `_taskcfgs` is still empty and reFlash would have no widgets to work on.
  if (!Helper::CheckServerErrorCode(answer->res) || !_taskcfgs.contains(answer->taskid)) return;
  // Marks the reward here, so that the redraw shows it as taken without asking for the whole list
  // again.
  _dirty = _taskcfgs[answer->taskid].got = true;
  reFlash(true);
  // Parallel lists: the count at an index belongs to the code at the same index.
  std::vector<int> codes, counts;
  for (auto& reward : getRewardNum(DataManager::Instance()._SevenDaysDatas->GetUnit(answer->taskid))) {
    codes.push_back(reward.itemid);
    counts.push_back(reward.itemnum);
  }
  UIManager::OpenWindow("CommonRewardWindow", {codes, counts});
  PetManager::Instance().openPetResolve(codes, counts);
}

void SevenBatWindow::OnRetResolve(Args pars) {
  SCRIPTED(SevenBatWindow, OnRetResolve, pars);
  std::vector<int> lists[2];  // codes and counts
  try {
    // Missing values leave their list empty. If the second value has another type, the first list
    // is kept and the call below still happens.
    for (std::size_t i = 0; i < std::min<std::size_t>(pars.size(), 2); ++i)
      lists[i] = pars.Get<std::vector<int>>(i);
  } catch (const std::runtime_error&) {  // bag entries are for other windows
  }
  PetManager::Instance().openPetResolve(lists[0], lists[1]);
}
