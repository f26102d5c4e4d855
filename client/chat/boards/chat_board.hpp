#pragma once
#include "client/chat/boards/talk_window.hpp"
#include "client/chat/list/chat_item_managers.hpp"
#include "client/chat/list/chat_list_ui.hpp"
#include "engine/base/held.hpp"

class Button;
class Sprite;

// Base of the boards at the lower left: a list of several channels, a button for the chat window, the mark of
// unread private messages, and animated layout changes. The overlay opens and closes them.
class ChatBoard : public TalkWindow {
 public:
  ChatBoard() : TalkWindow("small_chat_window/BottomLeft/") {}
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void OnDestroy() override;

  void OnNewChatReach() override;
  void setRedIcon() override;
  virtual void ShowNewName(int player);
  int CalcCurChatMaxIdx();  // the number of the newest line shown
  virtual void OnEnlargeClick();
  void dlgAnim(Value time);

  Held<ChatInfo::ChatListUI> chatListUI;
  Ref<Node> chat_s, chatborad, chatelement, upButton, downButton;
  Ref<Button> enlargeButton, paopaobtn;
  Ref<Sprite> newMsgRedSprite;
  bool isanim = false;
  float _movespeed = 1000;

 protected:
  // A widget that a slide moves up or makes higher.
  struct Move {
    std::string path;
    float up = 0, higher = 0;
  };

  std::shared_ptr<ChatInfo::ChatListUI> MakeList(const std::string& board,
                                                 std::shared_ptr<ChatInfo::ChatItemManagerBase> items);
  void Slide(const std::vector<Move>& moves, float seconds, MethodCallback1 then = nullptr);
  void ShowResizeButton(bool up);  // shows the up or down button

  std::vector<ChatChannel> channels;  // shown in the list

 private:
  struct Leg {
    Ref<Widget> widget;
    float y, height, up, higher;
  };
  std::vector<Leg> legs;
  MethodCallback1 afterSlide;
  float _animtime = 0, _timedelay = 0;
};
