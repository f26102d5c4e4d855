// Downloads voice messages to the cache, decodes them on the worker, and plays them with all else muted.
#include "client/chat/voice/chat_record.hpp"
#include "client/model/media/web_file_operate.hpp"
#include "client/resources/downloader.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/device/files.hpp"

namespace {

constexpr float kLowestHertz = 100, kResonance = 2;
constexpr double kLongestDownload = 15;

Maybe<AudioSource> VoiceSource() {
  return SoundController::Instance ? SoundController::Instance->UserSound() : nullptr;
}

void ShowUnplayableTip() { TopUI::Instance().ShowTip(Helper::GetLanguage("voice_unplayable")); }

}  // namespace

void ChatRecord::Update(float t) {
  SCRIPTED(ChatRecord, Update, t);
  _thread.MainRunning();
  // The clock is held against the length from the file's header. A message that plays to its end
  // thus also raises CancelPlayHost.
  if (_isPlaying && Sound::Clock() - _playbeginTime > _playtotalTime) StopPlayChat();
}

ChatRecord::Job ChatRecord::NewPlaybackJob(std::string path) {
  // Stops first, while _chatInfo and _curplaymd5 still name the old message, so that its display
  // recognises the CancelPlayHost event.
  if (!_isPlayFinish) StopPlayChat();
  _isPlaying = _isDownOk = _isPlayFinish = false;
  _chatInfo = nullptr;
  auto job = std::make_shared<RecDataInfo>();
  job->_filepath = std::move(path);
  job->request = ++requests;
  return job;
}

void ChatRecord::playrec(std::shared_ptr<ChatMessage> chatinfo) {
  SCRIPTED(ChatRecord, playrec, chatinfo);
  const auto voice = VoiceContent::Read(chatinfo->content).value_or(VoiceContent{});
  playrec(voice.url, voice.md5);
  // Set only now, since the call above clears it. playclip() still finds it, as it comes later by
  // way of the worker.
  _chatInfo = chatinfo;
}

void ChatRecord::playrec(std::string url, std::string md5) {
  SCRIPTED(ChatRecord, playrec, url, md5);
  auto job = NewPlaybackJob({});
  if (!VoiceContent{url, md5}.IsPlayable()) return ShowUnplayableTip();
  // IsPlayable() has checked the MD5, so it can serve as a file name; lower case gives one file
  // for both spellings.
  job->_filepath = CachePath(Lower(md5));
  auto play = [self = Ref<ChatRecord>(this), job, md5](Value) {
    // A job with request 4 is dropped once a stop or a newer request has raised requests to 5. The
    // object itself may be gone when the download ends.
    if (!self || job->request != self->requests) return;
    self->_curplaymd5 = md5;
    self->playlocalfile(job);
  };
  if (Files::Exists(job->_filepath)) return play({});
  const auto address = WebFileOperate::Instance().AtService(url);
  if (address.empty()) return ShowUnplayableTip();
  auto file = std::make_shared<Qm::DownloadFile>(address, "", job->_filepath, 1, 0, false);
  file->md5 = Lower(md5);
  file->mostBytes = VoiceFile::kLargest;
  file->mostSeconds = kLongestDownload;
  // play() ignores the result: if no file has arrived, nothing is decoded and playclip() shows the
  // tip.
  Qm::Downloader::DownloadFiles({file}, play);
}

void ChatRecord::playrec(std::string md5) {
  SCRIPTED(ChatRecord, playrec, md5);
  auto job = NewPlaybackJob(RoleData::StandFilePath(md5));
  if (!Files::Exists(job->_filepath)) return;
  _curplaymd5 = md5;
  playlocalfile(job);
}

void ChatRecord::playlocalfile(Job job) {
  SCRIPTED(ChatRecord, playlocalfile, job);
  _isDownOk = true;
  _thread.RunOnThread([this, job] {
    if (auto file = VoiceFile::Read(Files::Read(job->_filepath).value_or(""))) {
      job->file = std::move(*file);
      job->_data = job->file.Decode();
    }
    _thread.RunOnMain([this, job] {
      // Checked again, as a stop or a new request can come during the decoding.
      if (job->request == requests) playclip(job);
    });
  });
}

void ChatRecord::playclip(Job job) {
  SCRIPTED(ChatRecord, playclip, job);
  const auto speaker = VoiceSource();
  if (job->_data.empty() || !speaker) return ShowUnplayableTip();
  _isPlaying = true;
  // Done before the event below, whose listeners redraw the unread mark from this state.
  if (_chatInfo) _chatInfo->SetVoiceRead();
  const auto& file = job->file;
  // The length is in frames: 88200 samples of 2 channels make 44100.
  speaker->clip =
      AudioClip::Create("dd", static_cast<int>(job->_data.size()) / file.channels, file.channels, file.rate);
  speaker->clip->Write(0, job->_data);
  speaker->highPass = kLowestHertz;
  speaker->resonance = kResonance;
  speaker->Play();
  // The default of 100 s outlasts the longest message that VoiceFile::Read() accepts, 60 s.
  Silence(true);
  _playbeginTime = Sound::Clock();
  _playtotalTime = file.seconds;
  RaiseEvent(ChatSoundEventType::BeginPlayHost, {PlayId()});
}

void ChatRecord::StopPlayChat() {
  SCRIPTED(ChatRecord, StopPlayChat);
  ++requests;  // cancels pending requests
  _isPlaying = false;
  _isPlayFinish = true;
  if (const auto speaker = VoiceSource()) speaker->Stop();
  Silence(false);
  // The flags are set by now, since listeners ask IsPlaying(). The event comes even if nothing was
  // playing.
  RaiseEvent(ChatSoundEventType::CancelPlayHost, {PlayId()});
}

float ChatRecord::PlaylastTime() const {
  if (_isPlaying) return static_cast<float>(_playtotalTime - (Sound::Clock() - _playbeginTime));
  return _isPlayFinish ? 0 : static_cast<float>(_playtotalTime);
}
