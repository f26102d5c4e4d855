#pragma once
#include <deque>

#include "client/chat/list/chat_item_base.hpp"
#include "client/ui/lists/chat_update_helper.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/scroll_view.hpp"

namespace ChatInfo {

// The lines of a chat, oldest first, on a board (the piece UI/chat/list). It follows the newest line while
// the reader is at the bottom, and keeps the newest ChatManager::kKeptLines. Movements run one after the
// other, ticked by the host.
class ChatListUI : public Object {
 public:
  ChatListUI(std::shared_ptr<ChatItemManagerBase> manager, ChatWindowUpdate* up);
  void Init(Node* board);

  void SwitchChatChannel(ChatMessages list);  // lifts the limit
  void AddChatItem(ChatMessages list);
  void AddChatItem(ChatMessage::Ptr info);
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
  struct UIPosInfo {
    float boardy, boardh, scrolled;
  };
  struct ChatTask {
    UIPosInfo beginpos, endpos;
    float time = 0;
    bool follows = false;  // only scrolls
  };
  struct Command {
    enum { Follow, Resize, Jump } kind;
    float h = 0, time = 0;
    Pivot point{};
  };

  float ViewHeight() const { return chatPanel->BaseClip().w; }
  float Scrolled() const { return root->LocalPosition().y; }
  UIPosInfo Geometry() const { return {chatBorad->LocalPosition().y, ViewHeight(), Scrolled()}; }
  float Farthest(float view) const;
  void ScrollTo(float scrolled);
  void Fit();
  void Append(const ChatMessages& list);
  void DropOldest();
  void AddTask(Command command);
  void RunningTask();
  void Begin(UIPosInfo end, float time, bool follows);
  void Tick(void (ChatListUI::*step)(Value), bool on);

  Host chatWindowUpdate;
  std::deque<Command> tasklist;
  std::optional<ChatTask> curtask;
  float changeViewTick = 0;
};

}  // namespace ChatInfo
