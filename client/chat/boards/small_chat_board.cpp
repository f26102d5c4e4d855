// The boards of the square and of the couple's house. Read-only; the player writes in the chat window.
#include "client/chat/boards/chat_board.hpp"
#include "client/protocol/messages/chat.hpp"

// A chat board with a small and an expanded layout. All changes of size go through SetExpanded,
// which the buttons reach by beginMoveUp and beginMoveDown; chat answers only make the board fetch
// new lines.
class SmallChatBoard : public ChatBoard {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void onLeaveDalabaRes(const Bytes& ms);
  void onChatCoupleHouseRes(const Bytes& ms);
  void onDaLaBaHengFuRes(const Bytes& ms);  // never called; for scripts
  void beginMoveUp(bool recalcanimtime);    // false: without animation
  void beginMoveDown(bool recalcanimtime);
  void OnUpClick();
  void OnDownClick();
  void ToMaxType(Value unused);  // expands without animation; for AttachUpdate

  // The distance between the two layouts, added when expanding and subtracted when shrinking.
  // Changing it while expanded would make the way back differ from the way up.
  int moveupheight = 135;
  // Changes when a slide starts, not when it ends, so it tells the layout that the board is
  // heading for.
  bool _isbig = false;

 private:
  void SetExpanded(bool big, bool slides);
};

// Behaves like its base; the separate class gives the board its own registered name.
class SmallChatBoardCoupleHouse : public SmallChatBoard {};

CLASS(SmallChatBoard, ChatBoard);
FIELDS(SmallChatBoard, moveupheight, _isbig);
CLASS(SmallChatBoardCoupleHouse, SmallChatBoard);

void SmallChatBoard::OnInit() {
  SCRIPTED(SmallChatBoard, OnInit);
  // ChatBoard::OnOpen reads these to fill the list, so they must be set by then.
  channels = {ChatChannel::Area,  ChatChannel::Channel, ChatChannel::Private, ChatChannel::Room,
              ChatChannel::Guild, ChatChannel::Sys,     ChatChannel::Other};
  ChatBoard::OnInit();
  Listen<Qm::CS_PacketBabyRoomTalkRes>({this, &SmallChatBoard::onChatCoupleHouseRes});
  Listen<Qm::CS_PacketLeaveDalabaRes>({this, &SmallChatBoard::onLeaveDalabaRes});
  OnTap("Chat_S/ButtonUp/btn", {this, &SmallChatBoard::OnUpClick});
  OnTap("Chat_S/ButtonDown/btn", {this, &SmallChatBoard::OnDownClick});
}

void SmallChatBoard::OnOpen(Args pars) {
  SCRIPTED(SmallChatBoard, OnOpen, pars);
  ChatBoard::OnOpen(pars);
  // ShowResizeButton switches only the parent nodes, so these inner ones stay hidden whichever
  // parent it shows.
  Child("Chat_S/ButtonUp/btn").SetActive(false);  // hides both slide buttons; scripts may show them
  Child("Chat_S/ButtonDown/btn").SetActive(false);
}

void SmallChatBoard::onLeaveDalabaRes(const Bytes& ms) {
  SCRIPTED(SmallChatBoard, onLeaveDalabaRes, ms);
  OnNewChatReach();
  // After the new lines are added, so that the scroll reaches the last of them.
  chatListUI->PrivateScrollViewgoBottom();
}

void SmallChatBoard::onChatCoupleHouseRes(const Bytes& ms) {
  SCRIPTED(SmallChatBoard, onChatCoupleHouseRes, ms);
  OnNewChatReach();
}

void SmallChatBoard::onDaLaBaHengFuRes(const Bytes& ms) { SCRIPTED(SmallChatBoard, onDaLaBaHengFuRes, ms); }

void SmallChatBoard::SetExpanded(bool big, bool slides) {
  // The order matters: during a slide the test stops at isanim and leaves _isbig untouched, so a
  // refused change is not recorded as done. A request for the present layout does nothing.
  if (isanim || std::exchange(_isbig, big) == big) return;
  const auto by = static_cast<float>(big ? moveupheight : -moveupheight);
  // With 135 to move at a speed of 1000, the slide lasts 0.135 seconds. The absolute value keeps
  // the time positive when shrinking, where the distance is -135.
  const float seconds = slides ? std::abs(by) / _movespeed : 0;
  ShowResizeButton(!big);
  // Gets the same distance and time as the slide below, so the list and the widgets around it
  // change together.
  chatListUI->SetViewSize(by, Pivot::Bottom, seconds);
  // The buttons and the bubble move by the distance; the last entry does not move but changes its
  // height by it.
  Slide({{"Enlarge", by},
         {"Chat_S/ButtonUp", by},
         {"Chat_S/ButtonDown", by},
         {"Chat_S/paopao", by},
         {"Chat_S/Sprite", 0, by}},
        seconds);
}

void SmallChatBoard::beginMoveUp(bool recalcanimtime) {
  SCRIPTED(SmallChatBoard, beginMoveUp, recalcanimtime);
  SetExpanded(true, recalcanimtime);
}

void SmallChatBoard::beginMoveDown(bool recalcanimtime) {
  SCRIPTED(SmallChatBoard, beginMoveDown, recalcanimtime);
  SetExpanded(false, recalcanimtime);
}

void SmallChatBoard::OnUpClick() {
  SCRIPTED(SmallChatBoard, OnUpClick);
  beginMoveUp(true);
}

void SmallChatBoard::OnDownClick() {
  SCRIPTED(SmallChatBoard, OnDownClick);
  beginMoveDown(true);
}

void SmallChatBoard::ToMaxType(Value unused) {
  SCRIPTED(SmallChatBoard, ToMaxType, unused);
  // Runs on each update, so a slide in progress only delays it: it stays attached and tries again
  // next time.
  if (isanim) return;
  beginMoveUp(false);
  // Detaches after one try, as the move without animation is complete by then and needs no further
  // updates.
  DettachUpdate({this, &SmallChatBoard::ToMaxType});
}
