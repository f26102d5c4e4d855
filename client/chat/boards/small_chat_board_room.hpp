#pragma once
#include "client/chat/boards/chat_board.hpp"
#include "engine/base/held.hpp"

// The board in a room: the room's own lines, a line to write or a button to speak, and, when it is expanded,
// the other channels above them.
class SmallChatBoardRoom : public ChatBoard {
 public:
  enum Layout { kMini = 0, kNormal = 2, kExpanded = 3 };  // a room shows the first and the last

  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void OnNewChatReach() override;
  void OnNewChatReach2();  // of the room's list
  void ShowNewName(int player) override;
  int CalcCurChatMaxIdx2();
  void OnEnlargeClick() override;
  void onBgClick() override { onEmptyClick(); }
  void onBg1Click() override { onEmpty1Click(); }
  void onEmptyClick();           // a tap on either list
  void onEmpty1Click();          // on the mark of private lines
  void onKSongStart(Args pars);  // scripts raise the event, and say what it does
  void OnUpClick();
  void OnDownClick();
  void beginMoveUp(bool recalcanimtime);  // false: at once
  void beginMoveDown(bool recalcanimtime);
  void HandleWithKTV();           // in a room it opens small
  void ToMiniType(Value unused);  // as soon as no slide runs; for AttachUpdate

  Held<ChatInfo::ChatListUI> chatListUIRoom;
  Ref<Node> chat_r;
  int _chatuitype = kNormal;
  int moveupheight1 = 32, moveupheight2 = 107;  // that expanding adds to the upper list and to the room's

 private:
  void MoveTo(Layout layout, bool atOnce);
  void ShowUpperList(bool shown);
  float upperHeight = 0;  // that the upper list gives up when it hides
};
