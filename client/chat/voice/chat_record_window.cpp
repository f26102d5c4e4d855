/*
 * Takes one voice message from the held button to the sent line. OnOpen() starts the recording;
 * OnUpdate() polls the buttons and raises FinishRecord or CancelRecord, which come back to the
 * window's own onSoundNotice(). After that the events of ChatRecord drive it: Record2File shows
 * the replay controls or uploads at once, and File2WWW with the matching work id leads to
 * sendMsg() and the closing. _nowrecording separates the recording phase from the later ones.
 */
#include "client/chat/chat_sender.hpp"
#include "client/chat/voice/chat_sound_record.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/base/nested_names.hpp"
#include "engine/physics/physics.hpp"

constexpr int kTooShort = 2292;

// Records while a record button is held, then offers to play, discard or send the message. Opened with
// [channel, partner], or with a callback that gets the voice content at once, without an offer.
//
// While recording, it raises MH_TickBeat, MA_SOUND in each frame with a list of bool, to which held buttons
// add true.
class ChatRecordWindow : public UIWindow {
 public:
  enum class RecordType { Normal, Custom };  // for a chat channel, or for `_customcallfun`

  void OnInit() override;
  void OnOpen(Args pars) override;
  bool OnUpdate(float seconds) override;
  void OnClose() override;
  void onSoundNotice(Args pars);
  void setAnim();
  void onPlayClick();
  void onNoClick();
  void onOkClick();
  void sendMsg(std::string url, std::string md5);

  Ref<BoxCollider> _bgwall;
  Ref<Node> _recordArea, _replayArea;
  Ref<ProgressBar> _timebar;
  Ref<SpriteAnimation> _volAnim;
  Ref<Label> _timeLabel;
  Ref<Button> _okButton;
  ChatChannel _channel{};
  int _targetsn = 0, _recordtime = 0, _workid = 0;
  float _totaltime = 0, _curtime = 0;
  bool _nowrecording = false, _needclose = false;
  std::string _recordfilepath;
  RecordType _recordType = RecordType::Normal;
  OnStringChange _customcallfun;

 private:
  void EndRecording();
  void HandleRecording();
  bool IsRecordButtonHeld();
  void CloseSelf() { Qm::UIManager::CloseWindow(Name()); }
};

CLASS(ChatRecordWindow, UIWindow);
FIELDS(ChatRecordWindow, _bgwall, _recordArea, _replayArea, _timebar, _volAnim, _timeLabel, _okButton,
       _channel, _targetsn, _recordtime, _workid, _totaltime, _curtime, _nowrecording, _needclose,
       _recordfilepath, _recordType, _customcallfun);
NAMES_OF(ChatRecordWindow::RecordType, Normal, Custom);

using enum ChatSoundEventType;

void ChatRecordWindow::OnInit() {
  SCRIPTED(ChatRecordWindow, OnInit);
  _bgwall = GetChildComponent<BoxCollider>("bg");
  _recordArea = GetChild("bg/record");
  _replayArea = GetChild("bg/replay");
  _timebar = GetChildComponent<ProgressBar>("bg/record/ProgressBar");
  _volAnim = GetChildComponent<SpriteAnimation>("bg/replay/Spritelaba");
  _timeLabel = GetChildComponent<Label>("bg/replay/LabelTime");
  _okButton = GetChildComponent<Button>("bg/replay/ButtonOK");
  OnTap("bg/replay/ButtonPlay", {this, &ChatRecordWindow::onPlayClick});
  OnTap("bg/replay/ButtonNO", {this, &ChatRecordWindow::onNoClick});
  OnTap("bg/replay/ButtonOK", {this, &ChatRecordWindow::onOkClick});
  Listen(MH_Chat, MA_SOUND, {this, &ChatRecordWindow::onSoundNotice});
  Listen<Qm::CS_PacketGameStartRes>([this](const Bytes&) { CloseSelf(); });  // it would cover the notes
}

void ChatRecordWindow::OnOpen(Args pars) {
  SCRIPTED(ChatRecordWindow, OnOpen, pars);
  // Decided by the count alone: two parameters mean a channel and a partner, fewer mean a
  // callback.
  _recordType = pars.size() >= 2 ? RecordType::Normal : RecordType::Custom;
  if (_recordType == RecordType::Normal) {
    _channel = pars.Get<ChatChannel>(0);
    _targetsn = pars.Get<int>(1);
  } else {
    // Without a callback nothing could receive the content, so no recording starts and the window
    // closes in its first OnUpdate().
    _customcallfun = pars.Get<OnStringChange>(0, nullptr);
    _needclose = !_customcallfun;
  }
  _recordArea->SetActive(true);
  _replayArea->SetActive(false);
  _totaltime = static_cast<float>(ChatRecord::Instance().maxtime());
  _curtime = 0;
  _timebar->SetValue(0);
  // Off while recording; onSoundNotice() turns it on when the recording ends.
  _bgwall->SetEnabled(false);
  StartUpdate();
  _nowrecording = !_needclose;
  if (_nowrecording) ChatRecord::Instance().begin();
}

bool ChatRecordWindow::OnUpdate(float seconds) {
  SCRIPTED(ChatRecordWindow, OnUpdate, seconds);
  // Closes if disconnected: the recording could not be sent.
  if (_needclose || !Client::Instance().tcpClient->IsConnected()) return CloseSelf(), true;
  if (!_nowrecording) return false;
  _curtime += seconds;
  _timebar->SetValue(_curtime / _totaltime);
  constexpr float kLag = 0.1f;  // the microphone stops by itself when its clip is full: wait for it
  // With a maximum of 10 s this fires past 10.1 s. Either event makes onSoundNotice() clear
  // _nowrecording before the next frame, so it is raised once.
  if (_curtime > _totaltime + kLag)
    ChatRecord::RaiseEvent(FinishRecord);
  else if (!IsRecordButtonHeld())
    ChatRecord::RaiseEvent(CancelRecord);
  return false;
}

bool ChatRecordWindow::IsRecordButtonHeld() {
  const Args ping{std::vector<bool>()};
  // Relies on the listeners running before Dispatch() returns and adding to this very list. If
  // none answers, the list stays empty and the recording ends.
  ClientMsgDispatcher::Instance().Dispatch(MH_TickBeat, MA_SOUND, ping);
  return std::ranges::count(ping.Get<std::vector<bool>>(0), true) > 0;
}

void ChatRecordWindow::OnClose() {
  SCRIPTED(ChatRecordWindow, OnClose);
  // Covers a window closed in mid-recording: the microphone stops and the muting is lifted. The
  // stop below also drops a replay that is still loading.
  EndRecording();
  ChatRecord::Instance().StopPlayChat();
  UIWindow::OnClose();
}

void ChatRecordWindow::EndRecording() {
  // Clears the flag first, so end() runs once per recording although both an event and OnClose()
  // lead here.
  if (std::exchange(_nowrecording, false)) ChatRecord::Instance().end();
}

void ChatRecordWindow::onSoundNotice(Args pars) {
  SCRIPTED(ChatRecordWindow, onSoundNotice, pars);
  const auto event = pars.Get<ChatSoundEventType>(0);
  // The play events are those below PlayEdge, so this comparison depends on the order of the enum.
  if (event < PlayEdge) {
    setAnim();
  } else if ((event == FinishRecord || event == CancelRecord) && _nowrecording) {
    // Both events keep the message: letting go of the button, which raises CancelRecord, is an
    // ordinary end and not a discard.
    _bgwall->SetEnabled(true);
    EndRecording();
    // end() has just set this, in whole seconds: 0.9 s counts as 0 and closes the window, while
    // 1.2 s counts as 1 and the window waits for Record2File.
    if (ChatRecord::Instance().lastrecordtime() >= 1) return;
    TopUI::Instance().ShowTip(kTooShort);
    CloseSelf();
  } else if (event == Record2File && !_nowrecording) {
    HandleRecording();
  } else if (event == CloseWindow || event == Terminate) {
    CloseSelf();
  } else if (event == File2WWW && !pars.Get<bool>(1)) {
    // The failure event carries no work id, so a failed upload of another recording gets here too.
    _okButton->SetIsEnabled(true);
    if (_recordType == RecordType::Custom && !_nowrecording) CloseSelf();  // a Custom one has no retry button
  } else if (event == File2WWW && pars.Get<int>(2) == _workid) {
    // The id keeps out uploads of other recordings, whose URL would otherwise be sent as this
    // message.
    sendMsg(pars.Get<std::string>(3), pars.Get<std::string>(4));
  }
}

void ChatRecordWindow::HandleRecording() {
  auto& voices = ChatRecord::Instance();
  _recordfilepath = voices.lastrecordfilepath();
  if (_recordfilepath.empty()) return CloseSelf();
  // The id belongs to the file above, because save2file() raises its event only if no newer
  // recording has begun.
  _workid = voices.workid();
  _recordtime = voices.lastrecordtime();
  if (_recordType == RecordType::Custom) return voices.pushfile2www(_recordfilepath, _workid);
  _recordArea->SetActive(false);
  _replayArea->SetActive(true);
  _timeLabel->SetText(std::to_string(_recordtime) + '"');
  setAnim();
}

void ChatRecordWindow::setAnim() {
  SCRIPTED(ChatRecordWindow, setAnim);
  auto& voices = ChatRecord::Instance();
  // Play id 0 stands for a sound without a chat message, such as the replay here.
  if (_volAnim) SoundElement::Animate(_volAnim.get(), voices.IsPlaying() && voices.PlayId() == 0);
}

void ChatRecordWindow::onPlayClick() {
  SCRIPTED(ChatRecordWindow, onPlayClick);
  ChatRecord::Instance().playrec(_recordfilepath);
}

void ChatRecordWindow::onNoClick() {
  SCRIPTED(ChatRecordWindow, onNoClick);
  CloseSelf();
}

void ChatRecordWindow::onOkClick() {
  SCRIPTED(ChatRecordWindow, onOkClick);
  _okButton->SetIsEnabled(false);  // re-enabled if the upload fails
  ChatRecord::Instance().pushfile2www(_recordfilepath, _workid);
}

void ChatRecordWindow::sendMsg(std::string url, std::string md5) {
  SCRIPTED(ChatRecordWindow, sendMsg, url, md5);
  // _recordtime holds whole seconds, so a message of 3.7 s is announced as 3.
  const auto content = VoiceContent{url, md5, static_cast<float>(_recordtime)}.Text();
  // A Custom window has its callback here: without one, OnOpen() starts no recording.
  if (_recordType == RecordType::Custom)
    _customcallfun(content);
  else
    ChatSender::Send(_channel, _targetsn, content, ChatMessage::kVoice);
  CloseSelf();
}
