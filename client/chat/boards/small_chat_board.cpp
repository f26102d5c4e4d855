// The boards of the square and of the couple's house. They only show; the player writes in the chat window.
#include "client/chat/boards/chat_board.hpp"
#include "client/protocol/messages/chat.hpp"

class SmallChatBoard : public ChatBoard {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void onLeaveDalabaRes(const Bytes& ms);
  void OnUpClick();
  void OnDownClick();
  void ToMaxType(Value unused);  // expands at once; for AttachUpdate

  int moveupheight = 135;
  bool _isbig = false;

 private:
  void Expand(bool big, float seconds);
};

class SmallChatBoardCoupleHouse : public SmallChatBoard {};

CLASS(SmallChatBoard, ChatBoard);
FIELDS(SmallChatBoard, moveupheight, _isbig);
CLASS(SmallChatBoardCoupleHouse, SmallChatBoard);

void SmallChatBoard::OnInit() {
  SCRIPTED(SmallChatBoard, OnInit);
  laterChannels = {ChatChannel::Channel, ChatChannel::Private, ChatChannel::Room,
                   ChatChannel::Guild,   ChatChannel::Sys,     ChatChannel::Other};
  firstChannels = laterChannels;
  firstChannels.push_back(ChatChannel::Area);
  ChatBoard::OnInit();
  RefreshOn<Qm::CS_PacketChatRoomRes, Qm::CS_PacketBabyRoomTalkRes>();
  Listen<Qm::CS_PacketLeaveDalabaRes>({this, &SmallChatBoard::onLeaveDalabaRes});
  OnTap("Chat_S/ButtonUp/btn", {this, &SmallChatBoard::OnUpClick});
  OnTap("Chat_S/ButtonDown/btn", {this, &SmallChatBoard::OnDownClick});
}

void SmallChatBoard::OnOpen(Args pars) {
  SCRIPTED(SmallChatBoard, OnOpen, pars);
  ChatBoard::OnOpen(pars);
  Child("Chat_S/ButtonUp/btn").SetActive(false);  // scripts may show them
  Child("Chat_S/ButtonDown/btn").SetActive(false);
}

void SmallChatBoard::onLeaveDalabaRes(const Bytes& ms) {
  SCRIPTED(SmallChatBoard, onLeaveDalabaRes, ms);
  OnNewChatReach();
  chatListUI->PrivateScrollViewgoBottom();
}

void SmallChatBoard::Expand(bool big, float seconds) {
  if (isanim || std::exchange(_isbig, big) == big) return;
  const auto by = static_cast<float>(big ? moveupheight : -moveupheight);
  ShowWay(!big);
  chatListUI->SetViewSize(by, Pivot::Bottom, seconds);
  Slide({{"Enlarge", by},
         {"Chat_S/ButtonUp", by},
         {"Chat_S/ButtonDown", by},
         {"Chat_S/paopao", by},
         {"Chat_S/Sprite", 0, by}},
        seconds);
}

void SmallChatBoard::OnUpClick() {
  SCRIPTED(SmallChatBoard, OnUpClick);
  Expand(true, static_cast<float>(moveupheight) / _movespeed);
}

void SmallChatBoard::OnDownClick() {
  SCRIPTED(SmallChatBoard, OnDownClick);
  Expand(false, static_cast<float>(moveupheight) / _movespeed);
}

void SmallChatBoard::ToMaxType(Value unused) {
  SCRIPTED(SmallChatBoard, ToMaxType, unused);
  if (isanim) return;
  Expand(true, 0);
  DettachUpdate({this, &SmallChatBoard::ToMaxType});
}
