/*
 * Stacks chat lines from the top down in a scroll view, and lets just those near the view have
 * widgets. Append measures and places new lines; then a follow command slides to the bottom, if
 * the list was there. Movements wait in tasklist: RunningTask starts one, and TaskUpdate advances
 * it at each tick, then starts the next. Item offsets, totalheight and the scroll offset share one
 * scale, measured downwards from the content's top, so a change to the lines above must shift all
 * of them. Init must run before the other methods, as it finds the parts they use.
 */
#include "client/chat/list/chat_list_ui.hpp"

#include "client/model/chat/chat_manager.hpp"
#include "engine/widgets/recent_changes.hpp"

using ChatInfo::ChatListUI, ChatInfo::CHATCMD;

RECORD(ChatListUI);
FIELDS(ChatListUI, chatItemManager, chatBorad, root, parent, chatWidget, chatDrag, chatScrollView, chatPanel,
       totalheight, chatItemList, scrollviewismove, inbottom, likebottom, shownumlimit, shownumlimitprogress);
METHODS(ChatListUI, NewestIdx);
MAY_BE_NONE(ChatListUI, AddTask, beginpos, endpos);
RECORD(ChatListUI::UIPosInfo);
FIELDS(ChatListUI::UIPosInfo, boardy, boardh, scrolled);
CLASS(CHATCMD, Object);
METHODS(CHATCMD, excu);
CLASS(ChatListUI::SimpleCmd, CHATCMD);
CONSTRUCTOR(ChatListUI::SimpleCmd, VoidCallBack);
FIELDS(ChatListUI::SimpleCmd, fun);
CLASS(ChatListUI::SetViewCmd, CHATCMD);
CONSTRUCTOR(ChatListUI::SetViewCmd, float, Pivot, float, ChatListUI::SetViewCmd::Resize);
FIELDS(ChatListUI::SetViewCmd, h, point, time, fun);

namespace {

constexpr float kFollowSpeed = 500, kLongestFollow = 0.4f;  // units per second; seconds
// Distances from the end that still count as the bottom. The wider one applies when a drag comes
// to rest, the narrower one after a queued movement.
constexpr float kBottomAfterDrag = 200, kBottomAfterTask = 50;
constexpr float kMargin = 60;                   // lines this near to the view have widgets
constexpr std::ptrdiff_t kDroppedAtOnce = 100;  // lines removed at a time
constexpr int kBehind = -1;                     // queue position: the end

// Returns the pivot's relative height: 0 at the bottom, 1 at the top.
float RelativeHeight(Pivot point) { return point <= Pivot::TopRight ? 1 : point == Pivot::Center ? 0.5f : 0; }

}  // namespace

// `follow` is a single shared command, so the queue can recognise it by its pointer.
ChatListUI::ChatListUI(std::shared_ptr<ChatItemManagerBase> manager, ChatWindowUpdate* up)
    : chatItemManager(std::move(manager)),
      chatWindowUpdate(up),
      follow(std::make_shared<SimpleCmd>(VoidCallBack{this, &ChatListUI::ScrollViewgoMoveButtonSlowExcu})) {}

void ChatListUI::Init(Node* board) {
  SCRIPTED(ChatListUI, Init, board);
  chatBorad = board;
  root = board->Find("Scroll View");
  parent = board->Get<Widget>();
  chatScrollView = root->Get<ScrollView>();
  chatPanel = root->Get<Panel>();
  chatWidget = Helper::GetElement<Widget>(root.get(), "Container");
  chatDrag = Helper::GetElement<Widget>(root.get(), "Container/Drag");
  chatScrollView->wheelFactor = 0;
  chatScrollView->onDragStarted.Set({this, &ChatListUI::OnDragStarted});
  // Bound to the end of the motion, not to the finger's release, so the drag state lasts while the
  // view still glides.
  chatScrollView->onStoppedMoving.Set({this, &ChatListUI::OnDragFinished});
  parent->onSizeChanged.Add({this, &ChatListUI::FitToBoard});
  FitToBoard();
}

// Geometry. Unscrolled, the content's top is at the view's top.

void ChatListUI::FitToBoard() {
  const Vector2 size = parent->LocalSize();
  chatPanel->SetBaseClip({0, 0, size.x, size.y});
  // The clip area is centred on the panel, so its upper edge lies half a height up: a view of 400
  // puts the content's top at y = 200.
  chatWidget->node->SetLocalPosition({0, size.y / 2, 0});
  chatWidget->SetSize(parent->Width(), std::max(totalheight, 2));
  // At least as high as the view, so that a drag can also start in the empty space below a few
  // lines.
  chatDrag->SetSize(parent->Width(), std::max(totalheight, parent->Height()));
  chatScrollView->InvalidateBounds();
}

float ChatListUI::MaxScroll(float view) const {
  const float beyond = static_cast<float>(totalheight) - view;
  // Lines of 1000 in a view of 400 with a soft edge of 10 scroll up to 610, which brings the last
  // line clear of the edge. Lines that fit do not scroll.
  return beyond > 0 ? beyond + chatPanel->ClipSoftness().y : 0;
}

void ChatListUI::ScrollTo(float scrolled) { chatScrollView->MoveBy({0, scrolled - ScrollOffset()}); }

bool ChatListUI::ScrollViewisBottom(float dis) {
  SCRIPTED(ChatListUI, ScrollViewisBottom, dis);
  // With 1000 of lines, a view of 400 and an offset of 450, 150 remain: that is the bottom after a
  // drag (200), but not after a task (50). likebottom skips the measurement.
  return likebottom || static_cast<float>(totalheight) - ViewHeight() - ScrollOffset() < dis;
}

// Lines

void ChatListUI::Append(const ChatMessages& list) {
  // Older lines beyond the limit would be dropped anyway, so no items are made for them.
  for (auto& line : std::span(list).last(std::min<std::size_t>(list.size(), ChatManager::kKeptLines))) {
    auto& item = *chatItemList.emplace_back(chatItemManager->CreateChatItem(line));
    item.AddToBorad(chatWidget->node, totalheight);
    totalheight += item.height;
  }
  // Each drop moves all remaining lines, so it waits until 100 can go together. It runs before
  // FitToBoard, which needs the final totalheight.
  if (std::ssize(chatItemList) >= ChatManager::kKeptLines + kDroppedAtOnce) DropOldest();
  FitToBoard();
}

void ChatListUI::DropOldest() {
  const auto kept = chatItemList.end() - ChatManager::kKeptLines;
  const int gone = (*kept)->h;
  // Destroy hides the items, which leaves their widgets to be recycled. It must come before the
  // erase, while the list still holds them.
  std::for_each(chatItemList.begin(), kept, [](auto& item) { item->Destroy(); });
  chatItemList.erase(chatItemList.begin(), kept);
  for (auto& item : chatItemList) item->AddToBorad(chatWidget->node, item->h - gone);
  totalheight -= gone;
  KeepLinesInView(-gone);
}

// Scrolls along when the lines in view have moved by `lower`, so the reader sees no jump. If 3000
// of old lines went, an offset of 3500 becomes 500.
void ChatListUI::KeepLinesInView(int lower) {
  if (!lower) return;
  const auto shift = static_cast<float>(lower);
  SpringPanel::Stop(root.get());
  ScrollTo(std::max(0.0f, ScrollOffset() + shift));
  // TaskUpdate sets the scroll from these two places at each tick, so without the shift it would
  // jump back to the old offset.
  if (curtask) curtask->beginpos.scrolled += shift, curtask->endpos.scrolled += shift;
}

// Also refreshes hidden lines, which may keep their widgets.
void ChatListUI::ShowNewName(int player) {
  for (auto& [slot, item] : chatItemManager->chatItemList)
    if (const auto& line = *item->chatInfo; line.sendusersn == player || line.recvusersn == player)
      item->Refresh();
  // The first line that starts at or below the view's top is the anchor. If a line above it grows
  // by 20, its offset goes from 300 to 320, and the view scrolls 20 along. With no such line, the
  // end of the content serves.
  const auto read = std::ranges::find_if(chatItemList, [&](auto& item) { return item->h >= ScrollOffset(); });
  auto top = [&] { return read == chatItemList.end() ? totalheight : (*read)->h; };
  const int before = top();
  totalheight = 0;
  for (auto& item : chatItemList) {
    item->AddToBorad(chatWidget->node, totalheight);
    totalheight += item->height;
  }
  FitToBoard();
  KeepLinesInView(top() - before);
  ScrollViewgoMoveButtonSlow();
  CheckAllChatState();
  SetShowNumLimit(shownumlimit);
}

void ChatListUI::AddChatItem(ChatMessages list) {
  SCRIPTED(ChatListUI, AddChatItem, list);
  Append(list);
  ScrollViewgoMoveButtonSlow();
  CheckAllChatState();
  // The same limit now counts back from a new last line, and totalheight has grown, so its
  // progress must be worked out again.
  SetShowNumLimit(shownumlimit);
}

void ChatListUI::AddChatItem(ChatMessage::Ptr info) {
  SCRIPTED(ChatListUI, AddChatItem, info);
  AddChatItem(ChatMessages{info});
}

void ChatListUI::SwitchChatChannel(ChatMessages list) {
  SCRIPTED(ChatListUI, SwitchChatChannel, list);
  // Ends a drag first, so that its state and limit do not carry over to the new channel's lines.
  OnDragFinished();
  for (auto& item : chatItemList) item->Destroy();
  chatItemList.clear();
  totalheight = 0;
  SetShowNumLimit(-1);
  Append(list);
  ScrollViewgoBottom();
}

bool ChatListUI::CheckNeedShow(ChatItemBase* item) {
  SCRIPTED(ChatListUI, CheckNeedShow, item);
  return true;
}

void ChatListUI::CheckAllChatState() {
  SCRIPTED(ChatListUI, CheckAllChatState);
  // While dragging, the view may not go back above the limit: it is returned to the limit's place
  // before the lines are checked.
  if (scrollviewismove && shownumlimitprogress > 0 && CalcCurShowNumLimitProgress() < shownumlimitprogress)
    SetShowNumLimitProgress(shownumlimitprogress);
  const float top = ScrollOffset() - kMargin, bottom = ScrollOffset() + ViewHeight() + kMargin;
  for (bool show : {false, true})  // hide first, so that widgets can be recycled
    for (auto& item : chatItemList) {
      const bool isNear =
          static_cast<float>(item->h + item->height) > top && static_cast<float>(item->h) < bottom;
      // Just changes are passed on. With a view of 400 at offset 500, lines that reach into 440 to
      // 960 are near; one that ends exactly at 440 is not.
      if (isNear == show && item->bShow != show && CheckNeedShow(item.get())) item->Show(show);
    }
}

// Dragging

void ChatListUI::SetShowNumLimit(int num) {
  SCRIPTED(ChatListUI, SetShowNumLimit, num);
  shownumlimit = num;
  shownumlimitprogress = CalcShowNumLimitProgress();
}

float ChatListUI::CalcShowNumLimitProgress() {
  SCRIPTED(ChatListUI, CalcShowNumLimitProgress);
  const float beyond = static_cast<float>(totalheight) - ViewHeight();
  if (shownumlimit < 0 || shownumlimit >= std::ssize(chatItemList) || beyond <= 0) return 0;
  // Finds the scroll share at which the last `shownumlimit` lines begin. Ten lines of 100 in a
  // view of 400 leave 600 to scroll; a limit of 6 starts at 400 and gives 0.67. A limit of 0 holds
  // the view at the bottom, while a negative one, or one that covers the whole list, gives 0: no
  // limit.
  return shownumlimit ? Clamp01(static_cast<float>(chatItemList.end()[-shownumlimit]->h) / beyond) : 1;
}

float ChatListUI::CalcCurShowNumLimitProgress() {
  SCRIPTED(ChatListUI, CalcCurShowNumLimitProgress);
  const float beyond = static_cast<float>(totalheight) - ViewHeight();
  // The soft edge lets the offset pass `beyond`, hence the clamp. Lines that fit count as fully
  // scrolled.
  return beyond > 0 ? Clamp01(ScrollOffset() / beyond) : 1;
}

void ChatListUI::SetShowNumLimitProgress(float t) {
  SCRIPTED(ChatListUI, SetShowNumLimitProgress, t);
  ScrollTo((static_cast<float>(totalheight) - ViewHeight()) * t);
}

void ChatListUI::OnDragStarted() {
  SCRIPTED(ChatListUI, OnDragStarted);
  // With both flags off, new lines arriving during the drag do not pull the view to the bottom.
  inbottom = likebottom = false;
  scrollviewismove = true;
  Tick(&ChatListUI::Update, true);
}

void ChatListUI::OnDragFinished() {
  SCRIPTED(ChatListUI, OnDragFinished);
  // Motion can also stop without a drag before it, and SwitchChatChannel calls this in any case;
  // both end here.
  if (!std::exchange(scrollviewismove, false)) return;
  Tick(&ChatListUI::Update, false);
  // ScrollViewisBottom answers true while likebottom is set, so it is cleared first to get the
  // real distance.
  likebottom = false;
  inbottom = likebottom = ScrollViewisBottom(kBottomAfterDrag);
  CheckAllChatState();
}

void ChatListUI::Update(Value time) {
  SCRIPTED(ChatListUI, Update, time);
  CheckAllChatState();
}

// Movements

void ChatListUI::ScrollViewgoBottom() {
  SCRIPTED(ChatListUI, ScrollViewgoBottom);
  // A movement still under way would set its own offset at the next tick and undo this jump.
  ClearTask();
  chatScrollView->StopMoving();
  ScrollTo(MaxScroll(ViewHeight()));
  inbottom = likebottom = true;
  CheckAllChatState();
}

void ChatListUI::ScrollViewgoTop() {
  SCRIPTED(ChatListUI, ScrollViewgoTop);
  ClearTask();
  chatScrollView->StopMoving();
  ScrollTo(0);
  inbottom = false;
  CheckAllChatState();
}

void ChatListUI::PrivateScrollViewgoBottom() {
  SCRIPTED(ChatListUI, PrivateScrollViewgoBottom);
  // Waits its turn instead of jumping at once. When it runs, ScrollViewgoBottom also clears
  // whatever was queued behind it.
  AddTask(std::make_shared<SimpleCmd>(VoidCallBack{this, &ChatListUI::ScrollViewgoBottom}), kBehind);
}

void ChatListUI::ScrollViewgoMoveButtonSlow() {
  SCRIPTED(ChatListUI, ScrollViewgoMoveButtonSlow);
  // One waiting follow is enough, as it reads the geometry when it starts. One already running has
  // left the queue, so another is added after it.
  if (tasklist.empty() || tasklist.back() != follow) AddTask(follow, kBehind);
}

void ChatListUI::SetViewSize(float h, Pivot point, float time) {
  SCRIPTED(ChatListUI, SetViewSize, h, point, time);
  // A running resize goes on, because `h` is a difference: stopping halfway would lose the rest of
  // it.
  if (curtask && !curtask->IsResizing()) curtask.reset();  // cancels scrolling
  // Goes ahead of a waiting follow, so that the bottom is worked out with the final size. Without
  // one, find gives the end of the queue.
  tasklist.insert(
      std::ranges::find(tasklist, follow),
      std::make_shared<SetViewCmd>(h, point, time, SetViewCmd::Resize{this, &ChatListUI::SetViewSizeExcu}));
  ScrollViewgoMoveButtonSlow();
  RunningTask(true);
}

void ChatListUI::AddTask(Command c, int pos) {
  SCRIPTED(ChatListUI, AddTask, c, pos);
  tasklist.insert(pos == kBehind ? tasklist.end() : tasklist.begin(), c);
  RunningTask(true);
}

void ChatListUI::AddTask(Place beginpos, Place endpos, float time, MethodCallback1 beginfun,
                         MethodCallback1 tickfun, MethodCallback1 endfun) {
  SCRIPTED(ChatListUI, AddTask, beginpos, endpos, time, beginfun, tickfun, endfun);
  // Replaces the placeholder that RunningTask set. Without both places the task moves nothing and
  // just lets its time pass.
  curtask = {{}, {}, time, tickfun, endfun, beginpos && endpos};
  if (curtask->moves) curtask->beginpos = *beginpos, curtask->endpos = *endpos;
  changeViewTick = 0;
  if (beginfun) beginfun();
  Tick(&ChatListUI::TaskUpdate, true);
}

void ChatListUI::RunningTask(bool flag) {
  SCRIPTED(ChatListUI, RunningTask, flag);
  // True means start if idle; false means drop the current task and go on to the next.
  if (flag && curtask) return;
  curtask.reset();
  Tick(&ChatListUI::TaskUpdate, !tasklist.empty());
  if (tasklist.empty()) return;
  // Taken off the queue before it runs, since the command may itself add tasks or clear the queue.
  const Command next = tasklist.front();
  tasklist.pop_front();
  curtask = ChatTask{};  // commands without a duration take a frame, too
  next->excu();
}

void ChatListUI::ScrollViewgoMoveButtonSlowExcu() {
  SCRIPTED(ChatListUI, ScrollViewgoMoveButtonSlowExcu);
  const auto end = std::make_shared<UIPosInfo>(Geometry());
  if (inbottom) end->scrolled = MaxScroll(end->boardh);
  // A way of 100 takes 0.2 seconds; 500 would take 1 second and is cut to 0.4. Away from the
  // bottom the way is 0, so the task ends at its first tick.
  const float time = std::min(std::abs(end->scrolled - ScrollOffset()) / kFollowSpeed, kLongestFollow);
  AddTask(std::make_shared<UIPosInfo>(Geometry()), end, time, nullptr, nullptr, nullptr);
}

void ChatListUI::SetViewSizeExcu(float h, Pivot point, float time) {
  SCRIPTED(ChatListUI, SetViewSizeExcu, h, point, time);
  const auto end = std::make_shared<UIPosInfo>(Geometry());
  end->boardh += h;
  // `point` is the edge that stays in place. Growing by 100 with the pivot at the bottom and
  // `point` at the top gives 100 * (0 - 1), so the board moves down by 100.
  end->boardy += h * (RelativeHeight(parent->GetPivot()) - RelativeHeight(point));
  end->scrolled -= h;  // keeps lines at the lower edge
  AddTask(std::make_shared<UIPosInfo>(Geometry()), end, time, nullptr, {this, &ChatListUI::SetViewTick},
          nullptr);
}

void ChatListUI::SetViewTick() {
  SCRIPTED(ChatListUI, SetViewTick);
  if (ViewHeight() >= static_cast<float>(totalheight)) ScrollTo(0);
}

void ChatListUI::AlignTime() {
  SCRIPTED(ChatListUI, AlignTime);
  // Carries over the time by which the last task overran. It has to run after AddTask has zeroed
  // the clock, for example as its beginfun.
  changeViewTick = changeViewLastTick;
}

void ChatListUI::TaskUpdate(Value time) {
  SCRIPTED(ChatListUI, TaskUpdate, time);
  if (!curtask) return;
  const auto kept = shared_from_this();  // keeps this list alive: a callback may reopen the board
  changeViewTick += time.To<float>();
  // Works on a copy, because the callbacks below may replace or clear curtask.
  const auto [from, to, seconds, tick, end, moves] = *curtask;
  const Vector3 before = chatWidget->node->Position();
  const float done = seconds > 0 ? Clamp01(changeViewTick / seconds) : 1;
  // The height changes before the scroll, whose upper limit depends on the current view. A drag
  // suspends the scrolling, but not the resizing.
  if (curtask->IsResizing()) {
    parent->SetHeight(static_cast<int>(std::lerp(from.boardh, to.boardh, done)));
    chatBorad->SetLocalPosition({chatBorad->LocalPosition().x, std::lerp(from.boardy, to.boardy, done), 0});
  }
  if (moves && !scrollviewismove)
    ScrollTo(std::clamp(std::lerp(from.scrolled, to.scrolled, done), 0.0f, MaxScroll(ViewHeight())));
  if (const Vector3 way = chatWidget->node->Position() - before; way != Vector3(0))
    RecentChanges::NoteSlide(root.get(), way);
  if (tick) tick();
  CheckAllChatState();
  if (done < 1) return;
  // A task of 0.3 seconds that ends at 0.32 leaves 0.02 for AlignTime.
  changeViewLastTick = changeViewTick - seconds;
  SetShowNumLimit(shownumlimit);
  if (end) end();
  if (!scrollviewismove) inbottom = ScrollViewisBottom(kBottomAfterTask);
  RunningTask(false);
}

void ChatListUI::ClearTask() {
  SCRIPTED(ChatListUI, ClearTask);
  // Emptied first, so that RunningTask finds nothing to start and just drops the current task and
  // stops the ticks.
  tasklist.clear();
  RunningTask(false);
}

void ChatListUI::Tick(void (ChatListUI::*step)(Value), bool on) {
  auto* host = chatWindowUpdate.get();
  // Without a host there are no ticks, so queued movements do not advance.
  if (host) on ? host->AttachUpdate({this, step}) : host->DettachUpdate({this, step});
}
