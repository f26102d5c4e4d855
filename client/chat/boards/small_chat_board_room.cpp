#include "client/chat/boards/small_chat_board_room.hpp"

#include "client/chat/list/chat_items.hpp"
#include "client/chat/voice/chat_record.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/room/room.hpp"
#include "client/protocol/messages/chat.hpp"
#include "client/ui/entrance.hpp"
#include "client/ui/overlay/top_ui.hpp"

CLASS(SmallChatBoardRoom, ChatBoard);
FIELDS(SmallChatBoardRoom, chatListUIRoom, chat_r, sendmultiarea, sendmultitxt, sendmultisound,
       sendmultiInput, multisoundpress, soundRecordTag, _chatuitype, moveupheight1, moveupheight2);
MAY_BE_NONE(SmallChatBoardRoom, OnMultiSoundRecordPress, button);

namespace {

constexpr float kLeastHeight = 2;  // of a widget
constexpr float kMiniDrop = 24;    // of the buttons, when no plate lies below them

bool RefusesVoice() {
  const bool refuses = ChatRecord::Instance().IsRefuseWork();
  if (refuses) TopUI::Instance().ShowTip(9167);
  return refuses;
}

}  // namespace

void SmallChatBoardRoom::OnInit() {
  SCRIPTED(SmallChatBoardRoom, OnInit);
  firstChannels = laterChannels = {ChatChannel::Channel, ChatChannel::Private, ChatChannel::Guild,
                                   ChatChannel::Sys, ChatChannel::Other};
  ChatBoard::OnInit();
  Listen<Qm::CS_PacketChatRoomRes>({this, &SmallChatBoardRoom::TellOfRefusal});
  Listen(MH_TickBeat, MA_SOUND, {this, &SmallChatBoardRoom::chatsoundTickBeat});
  Listen(MH_KSong, MA_Start, {this, &SmallChatBoardRoom::onKSongStart});
  OnTap("Chat_S/ButtonUp/btn", {this, &SmallChatBoardRoom::OnUpClick});
  OnTap("Chat_S/ButtonDown/btn", {this, &SmallChatBoardRoom::OnDownClick});
  OnTap("Chat_Input/txt/ButtonSend", {this, &SmallChatBoardRoom::OnSendMultiSendButtonClick});
  OnTap("Chat_Input/txt/ButtonExpression", {this, &SmallChatBoardRoom::OnExpressionButtonClick});
  OnTap("Chat_Input/txt/ButtonSound", {this, &SmallChatBoardRoom::OnMultiGoSoundButtonClick});
  OnTap("Chat_Input/sound/Buttontxt", {this, &SmallChatBoardRoom::OnMultiGoTxtButtonClick});
  ListenerOf("Chat_Input/sound/SpriteTalk")
      ->onPress.Set({this, &SmallChatBoardRoom::OnMultiSoundRecordPress});
  chat_r = &Child("Chat_R");
  sendmultiarea = &Child("Chat_Input");
  sendmultitxt = &Child("Chat_Input/txt");
  sendmultisound = &Child("Chat_Input/sound");
  sendmultiInput = Child("Chat_Input/txt/InputChat").Get<InputField>();
  sendmultiInput->onChange.Set({this, &SmallChatBoardRoom::SendMultiInputOnChange});
  sendmultiInput->onSubmit.Set({this, &SmallChatBoardRoom::OnSendMultiSendButtonClick});
  upperHeight = Child("Chat_S/ChatBorad").Need<Widget>()->LocalSize().y - kLeastHeight;
}

void SmallChatBoardRoom::OnOpen(Args pars) {
  SCRIPTED(SmallChatBoardRoom, OnOpen, pars);
  ChatBoard::OnOpen(pars);
  auto items = std::make_shared<ChatInfo::ChatItemManagerRoom>();
  items->SetTemplet(&Child(kLine), &Child(kLine), &Child(kSystemLine));
  chatListUIRoom = MakeList("Chat_R/ChatBorad", items);
  chatListUIRoom->SwitchChatChannel(ChatManager::Instance().GetChatMessageList(ChatChannel::Room, 0, 0));
  HandleWithKTV();
}

void SmallChatBoardRoom::OnClose() {
  SCRIPTED(SmallChatBoardRoom, OnClose);
  if (multisoundpress) OnMultiSoundRecordPress(nullptr, false);  // the button goes from under the finger
  ChatBoard::OnClose();
}

void SmallChatBoardRoom::OnNewChatReach() {
  SCRIPTED(SmallChatBoardRoom, OnNewChatReach);
  ChatBoard::OnNewChatReach();
  if (chatListUIRoom) OnNewChatReach2();
}

void SmallChatBoardRoom::OnNewChatReach2() {
  SCRIPTED(SmallChatBoardRoom, OnNewChatReach2);
  auto lines = ChatManager::Instance().GetChatMessageList(ChatChannel::Room, CalcCurChatMaxIdx2(), 0);
  if (!lines.empty()) chatListUIRoom->AddChatItem(std::move(lines));
}

int SmallChatBoardRoom::CalcCurChatMaxIdx2() {
  SCRIPTED(SmallChatBoardRoom, CalcCurChatMaxIdx2);
  return chatListUIRoom->NewestIdx();
}

void SmallChatBoardRoom::OnEnlargeClick() {
  SCRIPTED(SmallChatBoardRoom, OnEnlargeClick);
  if (ChatInfo::IsSongSung()) return TopUI::Instance().ShowTip(9169);
  ChatBoard::OnEnlargeClick();
}

// The song's words need the room.
void SmallChatBoardRoom::onKSongStart(Args pars) {
  SCRIPTED(SmallChatBoardRoom, onKSongStart, pars);
  OnMultiGoTxtButtonClick();
  AttachUpdate({this, &SmallChatBoardRoom::ToMiniType});
}

// Layouts

void SmallChatBoardRoom::OnUpClick() {
  SCRIPTED(SmallChatBoardRoom, OnUpClick);
  beginMoveUp(true);
}

void SmallChatBoardRoom::OnDownClick() {
  SCRIPTED(SmallChatBoardRoom, OnDownClick);
  beginMoveDown(true);
}

void SmallChatBoardRoom::beginMoveUp(bool recalcanimtime) {
  SCRIPTED(SmallChatBoardRoom, beginMoveUp, recalcanimtime);
  MoveTo(kExpanded, !recalcanimtime);
}

void SmallChatBoardRoom::beginMoveDown(bool recalcanimtime) {
  SCRIPTED(SmallChatBoardRoom, beginMoveDown, recalcanimtime);
  MoveTo(Room::CurrentRoom() ? kMini : kNormal, !recalcanimtime);
}

void SmallChatBoardRoom::HandleWithKTV() {
  SCRIPTED(SmallChatBoardRoom, HandleWithKTV);
  if (Room::CurrentRoom()) ToMiniType({});
}

void SmallChatBoardRoom::ToMiniType(Value unused) {
  SCRIPTED(SmallChatBoardRoom, ToMiniType, unused);
  if (isanim) return;
  MoveTo(kMini, true);
  DettachUpdate({this, &SmallChatBoardRoom::ToMiniType});
}

void SmallChatBoardRoom::MoveTo(Layout layout, bool atOnce) {
  if (isanim || layout == _chatuitype) return;
  auto upperOf = [&](int of) {
    return of == kMini ? -upperHeight : of == kExpanded ? static_cast<float>(moveupheight1) : 0;
  };
  auto lowerOf = [&](int of) { return of == kExpanded ? static_cast<float>(moveupheight2) : 0; };
  const float upper = upperOf(layout) - upperOf(_chatuitype), lower = lowerOf(layout) - lowerOf(_chatuitype);
  const float buttons = upper + kMiniDrop * static_cast<float>((_chatuitype == kMini) - (layout == kMini));
  const float seconds = atOnce ? 0 : std::abs(upper + lower) / _movespeed;
  _chatuitype = layout;
  ShowWay(layout != kExpanded);
  ShowUpperList(true);
  chatListUI->SetViewSize(upper, Pivot::Bottom, seconds);
  chatListUIRoom->SetViewSize(lower, Pivot::Bottom, seconds);
  Slide({{"Chat_R/Sprite", 0, lower},
         {"Chat_S", lower},
         {"Chat_S/Sprite", 0, upper},
         {"Chat_S/ButtonUp", buttons},
         {"Chat_S/ButtonDown", buttons},
         {"Chat_S/paopao", buttons},
         {"Enlarge", buttons + lower}},
        seconds, [this] { ShowUpperList(_chatuitype != kMini); });
}

void SmallChatBoardRoom::ShowUpperList(bool shown) {
  Child("Chat_S/Sprite").SetActive(shown);
  chatborad->SetActive(shown);
}

// Writing

void SmallChatBoardRoom::SendMultiInputOnChange() {
  SCRIPTED(SmallChatBoardRoom, SendMultiInputOnChange);
  Label* measure = Child(Format("{0}/LabelContent", kLine)).Get<Label>();  // it knows the faces
  sendmultiInput->SetValue(
      ChatManager::Shortened(sendmultiInput->Value(), measure, Helper::GetGlobalConfig("CHAT_MAX_NUM")));
}

void SmallChatBoardRoom::OnSendMultiSendButtonClick() {
  SCRIPTED(SmallChatBoardRoom, OnSendMultiSendButtonClick);
  if (!Trim(sendmultiInput->Value()).empty())
    ChatManager::Instance().SendChatRoomReq(sendmultiInput->Value(), ChatMessage::kText);
  sendmultiInput->SetValue("");
}

// The manager tells of a ban, and the chat window of every refusal.
void SmallChatBoardRoom::TellOfRefusal(const Bytes& ms) {
  using enum Qm::ret_error_code;
  const auto code = Message::Read<Qm::CS_PacketChatRoomRes>(ms)->res;
  if (code != ERROR_CHAT_NOTICE && code != ERROR_CHAT_BANTALK && !Qm::UIManager::GetWindow("ChatWindow"))
    Helper::CheckServerErrorCode(code);
}

void SmallChatBoardRoom::OnExpressionButtonClick() {
  SCRIPTED(SmallChatBoardRoom, OnExpressionButtonClick);
  Entrance::Open("InputExpression", {MethodCallback2(this, &SmallChatBoardRoom::InsertExpression)});
}

void SmallChatBoardRoom::InsertExpression(Value code) {
  SCRIPTED(SmallChatBoardRoom, InsertExpression, code);
  if (sendmultiInput && code.Is<std::string>())
    sendmultiInput->SetValue(sendmultiInput->Value() + code.To<std::string>());
}

// Speaking

void SmallChatBoardRoom::OnMultiGoSoundButtonClick() {
  SCRIPTED(SmallChatBoardRoom, OnMultiGoSoundButtonClick);
  if (RefusesVoice()) return;
  sendmultitxt->SetActive(false);
  sendmultisound->SetActive(true);
}

void SmallChatBoardRoom::OnMultiGoTxtButtonClick() {
  SCRIPTED(SmallChatBoardRoom, OnMultiGoTxtButtonClick);
  if (multisoundpress) OnMultiSoundRecordPress(nullptr, false);
  sendmultitxt->SetActive(true);
  sendmultisound->SetActive(false);
}

void SmallChatBoardRoom::OnMultiSoundRecordPress(Node* button, bool press) {
  SCRIPTED(SmallChatBoardRoom, OnMultiSoundRecordPress, button, press);
  multisoundpress = press;
  if (!press) {
    if (std::exchange(soundRecordTag, false)) ChatRecord::Tell(ChatSoundEventType::CancelRecord);
  } else if (!RefusesVoice() && !Qm::UIManager::GetWindow("ChatRecordWindow")) {
    ChatRecord::Instance().IsValid({this, &SmallChatBoardRoom::BeginRecording});
  }
}

void SmallChatBoardRoom::BeginRecording() {
  if (!multisoundpress) return;  // the permission came after the finger had left
  soundRecordTag = true;
  Qm::UIManager::OpenWindow("ChatRecordWindow", {ChatChannel::Room, 0});
}

void SmallChatBoardRoom::chatsoundTickBeat(Args pars) {
  SCRIPTED(SmallChatBoardRoom, chatsoundTickBeat, pars);
  if (pars.size() && pars[0].Is<std::vector<bool>>())
    pars[0].As<std::vector<bool>>().push_back(soundRecordTag);
}
