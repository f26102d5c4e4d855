#pragma once
#include "client/chat/boards/chat_board.hpp"
#include "engine/base/held.hpp"

// The board in a room: the room's messages, a text input or a voice button and, if expanded, the other
// channels above.
class SmallChatBoardRoom : public ChatBoard {
 public:
  enum Layout { kMini = 0, kNormal = 2, kExpanded = 3 };  // rooms use kMini and kExpanded

  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void OnNewChatReach() override;
  void OnNewChatReach2();  // updates the room's list
  void ShowNewName(int player) override;
  int CalcCurChatMaxIdx2();
  void OnEnlargeClick() override;
  void onBgClick() override { onEmptyClick(); }
  void onBg1Click() override { onEmpty1Click(); }
  void onEmptyClick();           // a tap on either list
  void onEmpty1Click();          // tap on the unread mark
  void onKSongStart(Args pars);  // only a hook for Lua
  void OnUpClick();
  void OnDownClick();
  void beginMoveUp(bool recalcanimtime);  // false: without animation
  void beginMoveDown(bool recalcanimtime);
  void HandleWithKTV();           // in a room, starts with the layout kMini
  void ToMiniType(Value unused);  // changes to kMini once no slide runs; for AttachUpdate

  Held<ChatInfo::ChatListUI> chatListUIRoom;
  Ref<Node> chat_r;
  int _chatuitype = kNormal;
  int moveupheight1 = 32, moveupheight2 = 107;  // height gained when expanded: upper list, room's list

 private:
  void MoveTo(Layout layout, bool atOnce);
  void ShowUpperList(bool shown);
  float upperHeight = 0;  // height that the upper list loses when hidden
};
