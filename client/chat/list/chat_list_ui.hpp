#pragma once
#include <deque>

#include "client/chat/list/chat_item_base.hpp"
#include "client/ui/lists/chat_update_helper.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/scroll_view.hpp"

namespace ChatInfo {

class CHATCMD : public Object {  // waits for its turn in a chat's list
 public:
  virtual void excu() {}
};

// The lines of a chat, oldest first, on a board (the piece UI/chat/list). It follows the newest line while
// the reader is at the bottom, and keeps the newest ChatManager::kKeptLines. Movements run one after the
// other, ticked by the host.
class ChatListUI : public Object, public std::enable_shared_from_this<ChatListUI> {
 public:
  ChatListUI(std::shared_ptr<ChatItemManagerBase> manager, ChatWindowUpdate* up);
  void Init(Node* board);

  void SwitchChatChannel(ChatMessages list);  // lifts the limit
  void AddChatItem(ChatMessages list);
  void AddChatItem(ChatMessage::Ptr info);
  void ShowNewName(int player);  // above his lines, and those to him
  int NewestIdx() const { return chatItemList.empty() ? 0 : chatItemList.back()->GetSlot(); }
  void SetShowNumLimit(int num);  // how many lines a reader may drag back; -1: all
  void ScrollViewgoBottom();      // at once; movements that wait are dropped
  void ScrollViewgoTop();
  void PrivateScrollViewgoBottom();  // behind those that wait
  void ScrollViewgoMoveButtonSlow();
  void SetViewSize(float h, Pivot point, float time);  // higher by h; that edge stays
  bool ScrollViewisBottom(float dis);
  void CheckAllChatState();  // only the lines in and near the view have widgets
  bool CheckNeedShow(ChatItemBase* item);

  float CalcShowNumLimitProgress();  // 0 is the top, 1 the bottom
  float CalcCurShowNumLimitProgress();
  void SetShowNumLimitProgress(float t);
  void OnDragStarted();
  void OnDragFinished();
  void Update(Value time);
  void TaskUpdate(Value time);
  void ClearTask();
  void ScrollViewgoMoveButtonSlowExcu();  // these two begin a movement whose turn has come
  void SetViewSizeExcu(float h, Pivot point, float time);

  class SimpleCmd : public CHATCMD {  // for steps of scripts, too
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
  struct UIPosInfo {  // where the board and its lines stand
    float boardy = 0, boardh = 0, scrolled = 0;
  };
  using Command = std::shared_ptr<CHATCMD>;
  using Place = std::shared_ptr<UIPosInfo>;
  void AddTask(Command c, int pos);  // -1: behind all others; else before them
  // Moves at once, from one place to the other. Without places it only calls; each callback may be none.
  void AddTask(Place beginpos, Place endpos, float time, MethodCallback1 beginfun, MethodCallback1 tickfun,
               MethodCallback1 endfun);
  void RunningTask(bool flag);  // the next command, or none any more; true: unless one is moving
  void SetViewTick();           // at each step of a new height
  void AlignTime();             // this movement begins with the time that the last one had left

  Held<ChatItemManagerBase> chatItemManager;
  Ref<Node> chatBorad, root;
  Ref<Widget> parent, chatWidget, chatDrag;
  Ref<ScrollView> chatScrollView;
  Ref<Panel> chatPanel;
  int totalheight = 0;
  std::vector<std::shared_ptr<ChatItemBase>> chatItemList;
  bool scrollviewismove = false;            // the reader drags
  bool inbottom = true, likebottom = true;  // new lines scroll into view; and do so without measuring
  int shownumlimit = -1;
  float shownumlimitprogress = 0;

 private:
  struct ChatTask {
    UIPosInfo beginpos, endpos;
    float time = 0;
    MethodCallback1 tickfun, endfun;
    bool moves = false;
    bool Resizes() const { return beginpos.boardh != endpos.boardh; }
  };

  float ViewHeight() const { return chatPanel->BaseClip().w; }
  float Scrolled() const { return root->LocalPosition().y; }
  UIPosInfo Geometry() const { return {chatBorad->LocalPosition().y, ViewHeight(), Scrolled()}; }
  float Farthest(float view) const;
  void ScrollTo(float scrolled);
  void Fit();
  void Append(const ChatMessages& list);
  void DropOldest();
  void StayWithLines(int lower);  // what is read lies lower by that now
  void Tick(void (ChatListUI::*step)(Value), bool on);

  Host chatWindowUpdate;
  std::deque<Command> tasklist;
  Command follow;  // it waits once at the most
  std::optional<ChatTask> curtask;
  float changeViewTick = 0, changeViewLastTick = 0;
};

}  // namespace ChatInfo
