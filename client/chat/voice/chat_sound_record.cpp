/*
 * Shows voice messages and turns taps into calls to ChatRecord. SetChat() or SetContent() fills in
 * the URL, MD5 and length; a tap starts the playback, and the MH_Chat, MA_SOUND events then make
 * the element redraw itself. Whether it is playing is not stored here but asked of ChatRecord at
 * each redraw, so elements follow the one player.
 */
#include "client/chat/voice/chat_sound_record.hpp"

#include "client/model/chat/chat_texts.hpp"
#include "client/ui/overlay/top_ui.hpp"

CLASS(SoundElement, LuaBehaviour);
FIELDS(SoundElement, _playButton, _volSprite, _volAnim, _timeLabel, _url, _md5, _time);
CLASS(ChatSoundRecord, SoundElement);
FIELDS(ChatSoundRecord, _redSprite, _chatinfo);
CLASS(SingleSoundRecord, SoundElement);

namespace {
bool IsForPlayback(const Args& pars, int playId) {
  // The type is tested first, because other events can carry something else in second place, such
  // as the bool of File2WWW.
  return pars.Get<ChatSoundEventType>(0) < ChatSoundEventType::PlayEdge && pars.Get<int>(1, 0) == playId;
}
}  // namespace

void SoundElement::Animate(SpriteAnimation* speaker, bool moves) {
  if (moves) return speaker->Play();
  speaker->Rewind();
  speaker->Pause();
}

void SoundElement::Start() {
  _playButton->onClick.Set({this, &SoundElement::onPlayClick});
  Listen(MH_Chat, MA_SOUND, {this, &SoundElement::onSoundNotice});
}

void SoundElement::Show(bool plays) {
  // Rounded up: 3.2 s is shown as 4, and 0.4 s as 1.
  _timeLabel->SetText(Format(Helper::GetLanguage("voice_seconds"), static_cast<int>(std::ceil(_time))));
  Animate(_volAnim.get(), plays);
}

void ChatSoundRecord::SetChat(std::shared_ptr<ChatMessage> chatinfo) {
  SCRIPTED(ChatSoundRecord, SetChat, chatinfo);
  SetVoice(VoiceContent::Read(chatinfo->content).value_or(VoiceContent{}));
  _chatinfo = chatinfo;
  resetUI();
}

void ChatSoundRecord::resetUI() {
  SCRIPTED(ChatSoundRecord, resetUI);
  if (!_chatinfo) return;
  auto& voices = ChatRecord::Instance();
  _redSprite->node->SetActive(!_chatinfo->voiceread);
  Show(voices.IsPlaying() && voices.PlayId() == _chatinfo->idx);
}

void ChatSoundRecord::onPlayClick() {
  SCRIPTED(ChatSoundRecord, onPlayClick);
  if (ChatRecord::Instance().IsRefuseWork()) return TopUI::Instance().ShowTip(Texts::kNoVoiceDuringSongs);
  if (_chatinfo) ChatRecord::Instance().playrec(_chatinfo);
}

void ChatSoundRecord::onSoundNotice(Args pars) {
  SCRIPTED(ChatSoundRecord, onSoundNotice, pars);
  if (_chatinfo && IsForPlayback(pars, _chatinfo->idx)) resetUI();
}

bool SingleSoundRecord::IsVoice(std::string content) {
  SCRIPTED_STATIC(SingleSoundRecord, IsVoice, content);
  return VoiceContent::Read(content).has_value();
}

void SingleSoundRecord::SetContent(std::string content, float time) {
  SCRIPTED(SingleSoundRecord, SetContent, content, time);
  auto voice = VoiceContent::Read(content);
  if (voice && !voice->IsPlayable()) voice->md5.clear();  // else it would be used as a path
  // Content that is not a voice object is taken as a file path and goes into the MD5 field, which
  // onPlayClick() passes on alone when there is no URL.
  SetVoice(voice.value_or(VoiceContent{"", content, time}));
  resetUI();
}

void SingleSoundRecord::resetUI() {
  SCRIPTED(SingleSoundRecord, resetUI);
  auto& voices = ChatRecord::Instance();
  // Sounds without a chat message share the play id 0, so the MD5 or path must tell them apart.
  Show(voices.IsPlaying() && voices.PlayId() == 0 && voices.curplaymd5() == _md5);
}

void SingleSoundRecord::onPlayClick() {
  SCRIPTED(SingleSoundRecord, onPlayClick);
  auto& voices = ChatRecord::Instance();
  if (voices.IsRefuseWork()) return TopUI::Instance().ShowTip(Texts::kNoTalkDuringSongs);
  _url.empty() ? voices.playrec(_md5) : voices.playrec(_url, _md5);
}

void SingleSoundRecord::onSoundNotice(Args pars) {
  SCRIPTED(SingleSoundRecord, onSoundNotice, pars);
  // When another sound takes over, the cancel event of the old one comes before curplaymd5()
  // changes, so the old element still matches and stops its animation.
  if (IsForPlayback(pars, 0) && ChatRecord::Instance().curplaymd5() == _md5) resetUI();
}
