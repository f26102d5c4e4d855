// The lower row of the chat window: target channel, inputs, voice, and the automatic horn.
#include "client/chat/boards/talk_window.hpp"
#include "client/chat/chat_sender.hpp"
#include "client/chat/list/chat_channel_pop.hpp"
#include "client/chat/voice/chat_record.hpp"
#include "client/chat/window/chat_window.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/chat/chat_texts.hpp"
#include "client/model/items/item.hpp"
#include "client/ui/drafts.hpp"
#include "client/ui/overlay/top_ui.hpp"

using Qm::UIManager;

namespace {

const std::string kFloor = "Container/Bottom/RightFloorArea/", kLayer = "Container/AutoLaba";

// `limit` is the name of a global setting, not a number. Called from the change callbacks, so text
// is cut while it is being typed.
void Shorten(const Ref<InputField>& input, const char* limit) {
  input->SetValue(ChatManager::Shortened(input->Value(), input->label.get(), Helper::GetGlobalConfig(limit)));
}

// Adds at the end of the text. Does nothing without an input, which GetActiveInput may return, or
// when the callback brings something other than a string.
void AppendTo(InputField* input, const Value& sequence) {
  if (input && sequence.Is<std::string>()) input->SetValue(input->Value() + sequence.To<std::string>());
}

}  // namespace

void ChatWindow::BuildInputs() {
  using Self = ChatWindow;
  // Looks up an input and sets its callbacks. Without `submitted`, as for the automatic horn's
  // text, Return gets no handler.
  auto field = [&](const std::string& path, MethodCallback1 changed, MethodCallback1 submitted = nullptr) {
    auto input = GetChildComponent<InputField>(path);
    input->onChange.Set(changed);
    if (!submitted) return input;
    // Text of blanks alone counts as empty here. The send buttons call their handlers directly,
    // without this check.
    const auto submit = [input, submitted] {  // ignores Return in an empty input
      if (!Trim(input->Value()).empty()) submitted();
    };
    input->onSubmit.Set({input.get(), submit});
    TalkWindow::KeepFocusAfterReturn(input.get());
    return input;
  };
  reselectBtn = GetChildComponent<ChatChannelPop>(kFloor + "SwitchChannel/Popup Menu");
  reselectBtn->onChange.Set({this, &Self::onReselectBtnChange});
  sendsamplearea = GetChild(kFloor + "single");
  sendsampleInput = field(kFloor + "single/InputChat", {this, &Self::SendSampleInputOnChange},
                          {this, &Self::OnSendSampleSendButtonClick});
  sendsampleNumLabel =
      GetChildComponent<Label>(kFloor + "single/ButtonSend/SpriteBell/Sprite/HornCountLabel");
  OnTap(kFloor + "single/ButtonSend", {this, &Self::OnSendSampleSendButtonClick});
  OnTap(kFloor + "single/ButtonExpression", {this, &Self::OnExpressionButtonClick});
  sendmultiarea = GetChild(kFloor + "multi");
  sendmultitxt = GetChild(kFloor + "multi/txt");
  sendmultisound = GetChild(kFloor + "multi/sound");
  sendmultiInput = field(kFloor + "multi/txt/InputChat", {this, &Self::SendMultiInputOnChange},
                         {this, &Self::OnSendMultiSendButtonClick});
  OnTap(kFloor + "multi/txt/ButtonSend", {this, &Self::OnSendMultiSendButtonClick});
  OnTap(kFloor + "multi/txt/ButtonExpression", {this, &Self::OnExpressionButtonClick});
  OnTap(kFloor + "multi/txt/ButtonSound", {this, &Self::OnMultiGoSoundButtonClick});
  OnTap(kFloor + "multi/sound/Buttontxt", {this, &Self::OnMultiGoTxtButtonClick});
  // Recording lasts as long as the area is held, so it needs both press and release, which a tap
  // wouldn't report.
  ListenerOf(kFloor + "multi/sound/SpriteTalk")->SetPress({this, &Self::OnMultiSoundRecordPress});
  OnTap("Container/Bottom/btnAutoLaba", {this, &Self::OnAutoLabaClicked});
  OnTap("Container/Bottom/btnBanner", {this, &Self::OnBannerClicked});

  layerAutoLaba = GetChild(kLayer);
  // The layer is part of this window, not a window of its own, so it has to be hidden by hand here
  // and in OnAutoLabaCloseClicked.
  layerAutoLaba->SetActive(false);
  inputLabaText = field(kLayer + "/SendText", {this, &Self::OnAutoLabaTextChanged});
  leftLabaCount = GetChildComponent<Label>(kLayer + "/LeftLaba/LeftLabaLabel");
  // Fetched without `field`, as the number needs no cutting and no draft.
  sendLabaCount = GetChildComponent<InputField>(kLayer + "/SendCount");
  labaAutoCount = GetChildComponent<Toggle>(kLayer + "/AutoCount/ToggleAutoCount");
  btnStartAutoLaba = GetChild(kLayer + "/btnStart");
  btnStopAutoLaba = GetChild(kLayer + "/btnStop");
  OnTap(kLayer + "/btnStart", {this, &Self::OnAutoLabaStartClicked});
  OnTap(kLayer + "/btnStop", {this, &Self::OnAutoLabaStopClicked});
  OnTap(kLayer + "/btnClose", {this, &Self::OnAutoLabaCloseClicked});
  OnTap(kLayer + "/LeftLaba/btnBuy", {this, &Self::OnAutoLabaBuyClicked});
  OnTap(kLayer + "/btnExpression", {this, &Self::OnAutoLabaExpressionClick});
}

// This method and the six after it have no native steps; look for their behaviour in the Lua
// scripts.
void ChatWindow::setSendChatInputType() { SCRIPTED(ChatWindow, setSendChatInputType); }
void ChatWindow::InitInputContent() { SCRIPTED(ChatWindow, InitInputContent); }
void ChatWindow::InitReSelectBtnValue() { SCRIPTED(ChatWindow, InitReSelectBtnValue); }
void ChatWindow::onSendChatClick(InputField* input) { SCRIPTED(ChatWindow, onSendChatClick, input); }
void ChatWindow::CheckLabaNum() { SCRIPTED(ChatWindow, CheckLabaNum); }
void ChatWindow::OnAutoLabaClicked() { SCRIPTED(ChatWindow, OnAutoLabaClicked); }
void ChatWindow::OnAutoLabaStartClicked() { SCRIPTED(ChatWindow, OnAutoLabaStartClicked); }

// Without an answer from the script there is no active input, so callers have to check the result,
// as OnOpen and AppendTo do.
Maybe<InputField> ChatWindow::GetActiveInput() {
  SCRIPTED(ChatWindow, GetActiveInput);
  return nullptr;
}

// Compares with the titles the chat manager gives. Channel is not in the list because it is the
// result for its own title and for every unknown one.
ChatChannel ChatWindow::ReConvertTochannel(std::string title) {
  SCRIPTED(ChatWindow, ReConvertTochannel, title);
  for (auto channel :
       {ChatChannel::World, ChatChannel::Area, ChatChannel::Private, ChatChannel::Room, ChatChannel::Guild})
    if (title == ChatManager::Instance().TitleOf(channel)) return channel;
  return ChatChannel::Channel;
}

void ChatWindow::onReselectBtnChange() {
  SCRIPTED(ChatWindow, onReselectBtnChange);
  // exchange stores the new title and returns the old one. The inputs are set up again only if the
  // two differ, and selectchatchannel is already up to date by then.
  if (std::exchange(selectchatchannel, reselectBtn->value()) != reselectBtn->value()) setSendChatInputType();
}

// Shared by both inputs. The order matters: the text is shortened first, so that editsendcontent
// and the draft hold what the input really shows.
void ChatWindow::Limit(InputField* input) {
  const auto channel = ReConvertTochannel(selectchatchannel);
  // Both kinds of horn have a limit of their own; the other channels share CHAT_MAX_NUM.
  const bool isHorn = channel == ChatChannel::World || channel == ChatChannel::Area;
  Shorten(input, isHorn ? "HORN_MAX_NUM" : "CHAT_MAX_NUM");
  editsendcontent = input->Value();
  // The key is made from the channel and the selected partner, so both must be current when the
  // text changes.
  Drafts::Instance().Keep(ChatManager::DraftOf(channel, privateChatSelectUserId), editsendcontent);
}

void ChatWindow::SendSampleInputOnChange() {
  SCRIPTED(ChatWindow, SendSampleInputOnChange);
  Limit(sendsampleInput.get());
}

void ChatWindow::SendMultiInputOnChange() {
  SCRIPTED(ChatWindow, SendMultiInputOnChange);
  Limit(sendmultiInput.get());
}

// Reached from the send button as well as from Return; the script's onSendChatClick does the
// sending and needs to know which input to read.
void ChatWindow::OnSendSampleSendButtonClick() {
  SCRIPTED(ChatWindow, OnSendSampleSendButtonClick);
  onSendChatClick(sendsampleInput.get());
}

void ChatWindow::OnSendMultiSendButtonClick() {
  SCRIPTED(ChatWindow, OnSendMultiSendButtonClick);
  onSendChatClick(sendmultiInput.get());
}

void ChatWindow::OnExpressionButtonClick(Node* button) {
  SCRIPTED(ChatWindow, OnExpressionButtonClick, button);
  UIManager::OpenWindow("InputExpression", {MethodCallback2(this, &ChatWindow::InsertExpression)});
}

// Asks for the active input when the expression is chosen, not when the window was opened, so it
// follows a change of channel in between.
void ChatWindow::InsertExpression(Value sequence) {
  SCRIPTED(ChatWindow, InsertExpression, sequence);
  AppendTo(GetActiveInput(), sequence);
}

// Shows the reason as a tip if speaking is not possible now. A refusal by the recorder comes
// first, whatever the channel; after that an empty text from WhyNot means yes.
bool ChatWindow::CheckMaySpeak() {
  if (ChatRecord::Instance().IsRefuseWork())
    return TopUI::Instance().ShowTip(Texts::kNoVoiceDuringSongs), false;
  const auto channel = ReConvertTochannel(selectchatchannel);
  const auto why = ChatSender::WhyNot(channel, privateChatSelectUserId);
  TopUI::Instance().ShowTip(why);
  return why.empty();
}

void ChatWindow::OnMultiGoSoundButtonClick(Node* button) {
  SCRIPTED(ChatWindow, OnMultiGoSoundButtonClick, button);
  // Checked before the switch, so the player keeps the text input when voice can't be used. The
  // way back needs no check.
  if (!CheckMaySpeak()) return;
  sendmultitxt->SetActive(false);
  sendmultisound->SetActive(true);
}

void ChatWindow::OnMultiGoTxtButtonClick(Node* button) {
  SCRIPTED(ChatWindow, OnMultiGoTxtButtonClick, button);
  sendmultitxt->SetActive(true);
  sendmultisound->SetActive(false);
}

// Starts recording on press and cancels it on release. multisoundpress tells whether the area is
// still held, soundRecordTag whether recording was really started.
void ChatWindow::OnMultiSoundRecordPress(Node* area, bool press) {
  SCRIPTED(ChatWindow, OnMultiSoundRecordPress, area, press);
  multisoundpress = press;
  if (!press) {  // handles a release even if the state has changed since
    // exchange clears the tag and tells whether there is anything to cancel; a press that never
    // led to a recording raises no event.
    if (std::exchange(soundRecordTag, false)) ChatRecord::RaiseEvent(ChatSoundEventType::CancelRecord);
    return;
  }
  if (!CheckMaySpeak() || UIManager::GetWindow("ChatRecordWindow")) return;
  // The answer may come later. If the area was released by then, multisoundpress is false and no
  // recording starts; if the window is gone, `self` is empty.
  ChatRecord::Instance().IsValid([self = Ref<ChatWindow>(this)] {
    if (!self || !self->multisoundpress) return;
    self->soundRecordTag = true;
    UIManager::OpenWindow("ChatRecordWindow",
                          {self->ReConvertTochannel(self->selectchatchannel), self->privateChatSelectUserId});
  });
}

void ChatWindow::chatsoundTickBeat(Args pars) {
  SCRIPTED(ChatWindow, chatsoundTickBeat, pars);
  // Answers by adding to the list that came with the event. The size is the index after the last
  // entry: with two entries, the tag is written at index 2.
  reflect::SetEntry(pars[0], pars.Get<std::vector<bool>>(0).size(), soundRecordTag);
}

void ChatWindow::OnBannerClicked() {
  SCRIPTED(ChatWindow, OnBannerClicked);
  UIManager::OpenWindow("BannerWindow", {static_cast<int>(ItemID::NormalBanner), Value()});
}

// Leaves the buttons alone; OnAutoLabaStop swaps them when the stop event arrives.
void ChatWindow::OnAutoLabaStopClicked() {
  SCRIPTED(ChatWindow, OnAutoLabaStopClicked);
  ChatManager::Instance().StopAutoLaba();
}

// Only hides the layer. An automatic horn that is running goes on.
void ChatWindow::OnAutoLabaCloseClicked() {
  SCRIPTED(ChatWindow, OnAutoLabaCloseClicked);
  layerAutoLaba->SetActive(false);
}

void ChatWindow::OnAutoLabaBuyClicked() {
  SCRIPTED(ChatWindow, OnAutoLabaBuyClicked);
  UIManager::OpenWindow("HornWindow", {ChatManager::kBigHorn, false});
}

void ChatWindow::OnAutoLabaExpressionClick() {
  SCRIPTED(ChatWindow, OnAutoLabaExpressionClick);
  UIManager::OpenWindow("InputExpression", {MethodCallback2(this, &ChatWindow::InsertAutoLabaExpression)});
}

// Writes to the layer's own input, whichever input of the lower row is active.
void ChatWindow::InsertAutoLabaExpression(Value sequence) {
  SCRIPTED(ChatWindow, InsertAutoLabaExpression, sequence);
  AppendTo(inputLabaText.get(), sequence);
}

// Uses the horn limit whatever channel is selected, and unlike Limit keeps no draft.
void ChatWindow::OnAutoLabaTextChanged() {
  SCRIPTED(ChatWindow, OnAutoLabaTextChanged);
  Shorten(inputLabaText, "HORN_MAX_NUM");
}

void ChatWindow::OnAutoLaba(Args pars) {
  SCRIPTED(ChatWindow, OnAutoLaba, pars);
  // The field in which the player enters the number of horns also shows the manager's count while
  // they are being sent.
  sendLabaCount->SetValue(std::to_string(ChatManager::Instance().autoLabaCount));
}

void ChatWindow::OnAutoLabaStop(Args pars) {
  SCRIPTED(ChatWindow, OnAutoLabaStop, pars);
  // A run stopped early keeps its number: with "4" left, the next start begins with 4.
  if (sendLabaCount->Value() == "0") sendLabaCount->SetValue("1");  // default for the next start
  btnStartAutoLaba->SetActive(true);
  btnStopAutoLaba->SetActive(false);
}
