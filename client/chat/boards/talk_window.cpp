/*
 * Passes chat replies and events on to the virtual hooks OnNewChatReach and setRedIcon, and runs
 * the text input and voice button of windows in a room. BindInput has to run before the writing
 * and speaking methods, since it finds the nodes they use. Typed text is kept in a draft shared
 * through Drafts, and ShowDraft copies it back into the input. For speech, multisoundpress follows
 * the button while soundRecordTag is set only once recording begins, because the permission may
 * come later than the press.
 */
#include "client/chat/boards/talk_window.hpp"

#include "client/chat/list/user_name_label_click.hpp"
#include "client/chat/voice/chat_record.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/chat/chat_texts.hpp"
#include "client/protocol/messages/chat.hpp"
#include "client/ui/drafts.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/widgets/widgets.hpp"

using namespace Qm;

CLASS(TalkWindow, ListWindow);
FIELDS(TalkWindow, sendmultiarea, sendmultitxt, sendmultisound, sendmultiInput, multisoundpress,
       soundRecordTag);
METHODS(TalkWindow, StartWriting);
// ReleaseVoiceButton calls this method with a null button.
MAY_BE_NONE(TalkWindow, OnMultiSoundRecordPress, button);

namespace {

// Also shows the tip, so call it only in answer to something the player did.
bool RefuseVoiceDuringSong() {
  const bool refuses = ChatRecord::Instance().IsRefuseWork();
  if (refuses) TopUI::Instance().ShowTip(Texts::kNoTalkDuringSongs);
  return refuses;
}

}  // namespace

void TalkWindow::OnInit() {
  SCRIPTED(TalkWindow, OnInit);
  Listen<CS_PacketChatXiaolabaRes>({this, &TalkWindow::onXiaoLaBaRes});
  Listen<CS_PacketChatDalabaRes>({this, &TalkWindow::onDaLaBaRes});
  Listen<CS_PacketChatPrivateRes>({this, &TalkWindow::onChatPrivateRes});
  Listen<CS_PacketChatRoomRes>({this, &TalkWindow::onChatRoomRes});
  Listen<CS_PacketChatGuildRes>({this, &TalkWindow::onChatGuildRes});
  Listen<CS_PacketChatLobbyRes>({this, &TalkWindow::onLoggyRes});
  Listen(MH_Chat, MA_Refresh, {this, &TalkWindow::cusMsgReach});
  Listen(MH_Chat, MA_SetIcon, {this, &TalkWindow::RedIconReSet});
  Listen(MH_Chat, MA_SOUND, {this, &TalkWindow::onSoundNotice});
}

void TalkWindow::OnNewChatReach() { SCRIPTED(TalkWindow, OnNewChatReach); }
void TalkWindow::setRedIcon() { SCRIPTED(TalkWindow, setRedIcon); }

void TalkWindow::onXiaoLaBaRes(const Bytes& ms) {
  SCRIPTED(TalkWindow, onXiaoLaBaRes, ms);
  OnNewChatReach();
}

void TalkWindow::onDaLaBaRes(const Bytes& ms) {
  SCRIPTED(TalkWindow, onDaLaBaRes, ms);
  OnNewChatReach();
}

void TalkWindow::onChatPrivateRes(const Bytes& ms) {
  SCRIPTED(TalkWindow, onChatPrivateRes, ms);
  OnNewChatReach();
  // The mark stands for unread private messages, so the other replies do not touch it.
  setRedIcon();
}

void TalkWindow::onChatRoomRes(const Bytes& ms) {
  SCRIPTED(TalkWindow, onChatRoomRes, ms);
  OnNewChatReach();
}

void TalkWindow::onChatGuildRes(const Bytes& ms) {
  SCRIPTED(TalkWindow, onChatGuildRes, ms);
  OnNewChatReach();
}

void TalkWindow::onLoggyRes(const Bytes& ms) {
  SCRIPTED(TalkWindow, onLoggyRes, ms);
  OnNewChatReach();
}

void TalkWindow::cusMsgReach(Args pars) {
  SCRIPTED(TalkWindow, cusMsgReach, pars);
  OnNewChatReach();
  // Rereads the shared draft, so the input follows text that another window has kept.
  ShowDraft();
}

void TalkWindow::RedIconReSet(Args pars) {
  SCRIPTED(TalkWindow, RedIconReSet, pars);
  setRedIcon();
}

void TalkWindow::onSoundNotice(Args pars) {
  SCRIPTED(TalkWindow, onSoundNotice, pars);
  if (pars.Get<ChatSoundEventType>(0) == ChatSoundEventType::BeginPlayHost) setRedIcon();
}

void TalkWindow::onBgClick() {
  SCRIPTED(TalkWindow, onBgClick);
  UserNameLabelClick::OpenChat();
}

void TalkWindow::onBg1Click() {
  SCRIPTED(TalkWindow, onBg1Click);
  // The unread mark leads to the private channel, with the partner that the chat manager names
  // first.
  UserNameLabelClick::OpenChat({ChatChannel::Private, ChatManager::Instance().GetFirstPrivateChatSn()});
}

// Writing

void TalkWindow::BindInput() {
  // A second listener beside onChatRoomRes: that one updates the lists, this one looks only at the
  // result code.
  Listen<CS_PacketChatRoomRes>({this, &TalkWindow::ShowRefusal});
  Listen(MH_TickBeat, MA_SOUND, {this, &TalkWindow::chatsoundTickBeat});
  OnTap("Chat_Input/txt/ButtonSend", {this, &TalkWindow::OnSendMultiSendButtonClick});
  OnTap("Chat_Input/txt/ButtonExpression", {this, &TalkWindow::OnExpressionButtonClick});
  OnTap("Chat_Input/txt/ButtonSound", {this, &TalkWindow::OnMultiGoSoundButtonClick});
  OnTap("Chat_Input/sound/Buttontxt", {this, &TalkWindow::OnMultiGoTxtButtonClick});
  // Needs presses and releases, not taps, because recording lasts only while the button is held.
  ListenerOf("Chat_Input/sound/SpriteTalk")->onPress.Set({this, &TalkWindow::OnMultiSoundRecordPress});
  sendmultiarea = &Child("Chat_Input");
  sendmultitxt = &Child("Chat_Input/txt");
  sendmultisound = &Child("Chat_Input/sound");
  sendmultiInput = Child("Chat_Input/txt/InputChat").Get<InputField>();
  sendmultiInput->onChange.Set({this, &TalkWindow::SendMultiInputOnChange});
  sendmultiInput->onSubmit.Set({this, &TalkWindow::OnSendMultiSendButtonClick});
  // Follows onSubmit.Set because it adds a second handler to the same event, after the one that
  // sends.
  KeepFocusAfterReturn(sendmultiInput.get());
  ShowDraft();
}

// All windows of a room share this draft, so it survives the start and end of a song.
static std::string RoomDraft() { return ChatManager::DraftOf(ChatChannel::Room, 0); }

void TalkWindow::ShowDraft() {
  // Windows that never call BindInput have no input, yet cusMsgReach still comes here.
  if (sendmultiInput) sendmultiInput->SetValue(Drafts::Instance().Of(RoomDraft()));
}

void TalkWindow::StartWriting() {
  // Switches to text first, as a hidden input cannot be written in; this also ends a voice press
  // that is still held.
  OnMultiGoTxtButtonClick();
  sendmultiInput->SetFocus(true);
}

void TalkWindow::KeepFocusAfterReturn(InputField* line) {
  // The input may be gone or hidden by the time of a later return, so both are checked on each
  // one.
  line->onSubmit.Add([written = Ref<InputField>(line)] {
    if (written && written->node->IsActive()) written->SetFocus(true);
  });
}

void TalkWindow::SendMultiInputOnChange() {
  SCRIPTED(TalkWindow, SendMultiInputOnChange);
  Label* measure = Child(Format("{0}/LabelContent", kLine)).Need<Label>();  // this label can draw faces
  sendmultiInput->SetValue(
      ChatManager::Shortened(sendmultiInput->Value(), measure, Helper::GetGlobalConfig("CHAT_MAX_NUM")));
  // Kept after the shortening, so the draft matches what the input shows.
  Drafts::Instance().Keep(RoomDraft(), sendmultiInput->Value());
}

void TalkWindow::OnSendMultiSendButtonClick() {
  SCRIPTED(TalkWindow, OnSendMultiSendButtonClick);
  const std::string words = sendmultiInput->Value();
  sendmultiInput->SetValue("");
  // Trim serves only the test: a line of spaces is not sent, while " hi " goes out with its
  // spaces.
  if (!Trim(words).empty()) ChatManager::Instance().SendChatRoomReq(words, ChatMessage::kText);
  ShowDraft();  // restores unsent text
}

// Shows why a message was refused, unless the chat manager or the chat window shows it.
void TalkWindow::ShowRefusal(const Bytes& ms) {
  using enum ret_error_code;
  const auto code = Message::Read<CS_PacketChatRoomRes>(ms)->res;
  if (code != ERROR_CHAT_NOTICE && code != ERROR_CHAT_BANTALK && !UIManager::GetWindow("ChatWindow"))
    Helper::CheckServerErrorCode(code);
}

void TalkWindow::OnExpressionButtonClick() {
  SCRIPTED(TalkWindow, OnExpressionButtonClick);
  UIManager::OpenWindow("InputExpression", {MethodCallback2(this, &TalkWindow::InsertExpression)});
}

void TalkWindow::InsertExpression(Value code) {
  SCRIPTED(TalkWindow, InsertExpression, code);
  // Adds the code at the end of the text; a value that is not a string changes nothing.
  if (sendmultiInput && code.Is<std::string>())
    sendmultiInput->SetValue(sendmultiInput->Value() + code.To<std::string>());
}

// Speaking

void TalkWindow::OnMultiGoSoundButtonClick() {
  SCRIPTED(TalkWindow, OnMultiGoSoundButtonClick);
  if (RefuseVoiceDuringSong()) return;
  sendmultitxt->SetActive(false);
  sendmultisound->SetActive(true);
}

void TalkWindow::OnMultiGoTxtButtonClick() {
  SCRIPTED(TalkWindow, OnMultiGoTxtButtonClick);
  // Comes before the button is hidden, so that a held press still gets its release.
  ReleaseVoiceButton();
  sendmultitxt->SetActive(true);
  sendmultisound->SetActive(false);
}

void TalkWindow::ReleaseVoiceButton() {
  // Acts as a release the player did not make; without a held press it does nothing.
  if (multisoundpress) OnMultiSoundRecordPress(nullptr, false);
}

void TalkWindow::OnMultiSoundRecordPress(Node* button, bool press) {
  SCRIPTED(TalkWindow, OnMultiSoundRecordPress, button, press);
  // Stored before IsValid is called, since BeginRecording reads it even if the answer comes at
  // once.
  multisoundpress = press;
  if (!press) {
    // The exchange clears the flag, so one recording raises CancelRecord once. A press released
    // before the permission came raises nothing, because the flag was not yet set.
    if (std::exchange(soundRecordTag, false)) ChatRecord::RaiseEvent(ChatSoundEventType::CancelRecord);
  } else if (!RefuseVoiceDuringSong() && !UIManager::GetWindow("ChatRecordWindow")) {
    ChatRecord::Instance().IsValid({this, &TalkWindow::BeginRecording});
  }
}

void TalkWindow::BeginRecording() {
  if (!multisoundpress) return;  // button released before the permission came
  soundRecordTag = true;
  UIManager::OpenWindow("ChatRecordWindow", {ChatChannel::Room, 0});
}

void TalkWindow::chatsoundTickBeat(Args pars) {
  SCRIPTED(TalkWindow, chatsoundTickBeat, pars);
  // Answers through the vector the sender passed in: the index is its current size, so after two
  // entries this window's flag goes to index 2 and overwrites neither.
  if (pars.size() && pars[0].Is<std::vector<bool>>())
    reflect::SetEntry(pars[0], pars.Get<std::vector<bool>>(0).size(), soundRecordTag);
}
