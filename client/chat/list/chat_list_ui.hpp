#pragma once
#include <deque>

#include "client/chat/list/chat_item_base.hpp"
#include "client/ui/lists/chat_update_helper.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/scroll_view.hpp"

namespace ChatInfo {

class CHATCMD : public Object {  // a queued command of a chat list
 public:
  virtual void excu() {}
};

// A chat's lines, oldest first, on a board (UI/chat/list). Follows new lines while scrolled to the bottom,
// and keeps at least the newest ChatManager::kKeptLines. Movements run one at a time, ticked by the host.
class ChatListUI : public Object, public std::enable_shared_from_this<ChatListUI> {
 public:
  ChatListUI(std::shared_ptr<ChatItemManagerBase> manager, ChatWindowUpdate* up);
  void Init(Node* board);

  void SwitchChatChannel(ChatMessages list);  // shows `list` instead, and lifts the scroll limit
  void AddChatItem(ChatMessages list);
  void AddChatItem(ChatMessage::Ptr info);
  void ShowNewName(int player);  // refreshes the lines from and to `player`
  int NewestIdx() const { return chatItemList.empty() ? 0 : chatItemList.back()->GetSlot(); }
  void SetShowNumLimit(int num);  // how many lines back one can scroll; -1: all
  void ScrollViewgoBottom();      // at once; drops pending movements
  void ScrollViewgoTop();
  void PrivateScrollViewgoBottom();  // after pending movements
  void ScrollViewgoMoveButtonSlow();
  void SetViewSize(float h, Pivot point, float time);  // grows by `h`; the edge at `point` stays
  bool ScrollViewisBottom(float dis);
  void CheckAllChatState();  // creates widgets only for lines in and near the view
  bool CheckNeedShow(ChatItemBase* item);

  float CalcShowNumLimitProgress();  // where the scroll limit is: 0 is the top, 1 the bottom
  float CalcCurShowNumLimitProgress();
  void SetShowNumLimitProgress(float t);
  void OnDragStarted();
  void OnDragFinished();
  void Update(Value time);
  void TaskUpdate(Value time);
  void ClearTask();
  void ScrollViewgoMoveButtonSlowExcu();  // queued commands call this and SetViewSizeExcu
  void SetViewSizeExcu(float h, Pivot point, float time);

  class SimpleCmd : public CHATCMD {  // scripts can create it, too
   public:
    explicit SimpleCmd(VoidCallBack step) : fun(std::move(step)) {}
    void excu() override { fun(); }
    VoidCallBack fun;
  };
  class SetViewCmd : public CHATCMD {
   public:
    using Resize = Callback<void(float, Pivot, float)>;
    SetViewCmd(float h, Pivot point, float time, Resize fun)
        : h(h), point(point), time(time), fun(std::move(fun)) {}
    void excu() override { fun(h, point, time); }
    float h;
    Pivot point;
    float time;
    Resize fun;
  };
  struct UIPosInfo {  // position of the board and its lines
    float boardy = 0, boardh = 0, scrolled = 0;
  };
  using Command = std::shared_ptr<CHATCMD>;
  using Place = std::shared_ptr<UIPosInfo>;
  void AddTask(Command c, int pos);  // -1: append; else prepend
  // Starts moving at once. Without positions, only runs the callbacks, each of which may be none.
  void AddTask(Place beginpos, Place endpos, float time, MethodCallback1 beginfun, MethodCallback1 tickfun,
               MethodCallback1 endfun);
  void RunningTask(bool flag);  // starts the next command, if any; true: only if idle
  void SetViewTick();           // called at each step of a resize
  void AlignTime();             // starts with the time left over from the previous movement

  Held<ChatItemManagerBase> chatItemManager;
  Ref<Node> chatBorad, root;
  Ref<Widget> parent, chatWidget, chatDrag;
  Ref<ScrollView> chatScrollView;
  Ref<Panel> chatPanel;
  int totalheight = 0;
  std::vector<std::shared_ptr<ChatItemBase>> chatItemList;
  bool scrollviewismove = false;            // being dragged
  bool inbottom = true, likebottom = true;  // scrolled to the bottom; `likebottom` skips measuring
  int shownumlimit = -1;
  float shownumlimitprogress = 0;

 private:
  struct ChatTask {
    UIPosInfo beginpos, endpos;
    float time = 0;
    MethodCallback1 tickfun, endfun;
    bool moves = false;
    bool IsResizing() const { return beginpos.boardh != endpos.boardh; }
  };

  float ViewHeight() const { return chatPanel->BaseClip().w; }
  float ScrollOffset() const { return root->LocalPosition().y; }
  UIPosInfo Geometry() const { return {chatBorad->LocalPosition().y, ViewHeight(), ScrollOffset()}; }
  float MaxScroll(float view) const;
  void ScrollTo(float scrolled);
  void FitToBoard();
  void Append(const ChatMessages& list);
  void DropOldest();
  void KeepLinesInView(int lower);
  void Tick(void (ChatListUI::*step)(Value), bool on);

  Host chatWindowUpdate;
  std::deque<Command> tasklist;
  Command follow;  // a scroll to the bottom, never queued twice in a row
  std::optional<ChatTask> curtask;
  float changeViewTick = 0, changeViewLastTick = 0;
};

}  // namespace ChatInfo
