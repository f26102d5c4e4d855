/*
 * Records from the microphone, encodes and writes the clip on a worker thread, uploads the file
 * and reports or sends the result. begin() waits for the permission before beginfuncall() starts
 * the microphone; end() must run before a save, since it measures the length that saving needs.
 * One path then goes by events: Record2File, an upload requested by the listener, then File2WWW.
 * The other, from save2fileandsend(), carries a single job through saving, upload and sendmsg().
 */
#include "client/chat/voice/chat_record.hpp"

#include "client/chat/chat_sender.hpp"
#include "client/core/dir_container.hpp"
#include "client/model/media/media_texts.hpp"
#include "client/model/media/media_upload.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/voice/record_permission.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/device/files.hpp"
#include "engine/sound/microphone.hpp"

CLASS(ChatRecord, LuaObjectBase);
FIELDS(ChatRecord, _chatInfo, _isPlaying, _isDownOk, _isPlayFinish, _isrecording, _refuse, _playbeginTime,
       _playtotalTime, _lastrecordfilepath, _curplaymd5, _workid, _maxtime, _samplerate, _cliptime, _lastpos);
METHODS(ChatRecord, maxtime, lastrecordfilepath, lastrecordtime, workid, IsPlaying, PlayFinish, PlayId,
        curplaymd5, PlaylastTime, IsRefuseWork);
FIELDS(ChatRecord::RecDataInfo, _channel, _sn, _filepath, _url, _md5);

namespace {

constexpr int kNotKept = 9010;

// Unique time stamp in units of 100 ns since 1601.
std::int64_t UniqueTimeStamp() {
  constexpr std::int64_t kAt1970 = 116'444'736'000'000'000, kInAMillisecond = 10'000;
  static std::int64_t last = 0;
  // The larger value wins, so two calls in one millisecond, or a clock set back, still give rising
  // numbers: after 116444736000010000 comes 116444736000010001.
  return last = std::max(last + 1, kAt1970 + Time::Utc() * kInAMillisecond);
}

void Upload(const std::string& file, Value with, MediaPost::Finished finished) {
  auto upload = std::make_shared<UpMediaFileInfo>(file, Qm::MEDIA_TYPE::MEDIA_VIDEO, "record",
                                                  Qm::GAMEMODE::GAMEMODE_ALL);
  // What the caller passes here comes back with the finished upload: a work id for FileUpFinish(),
  // a job for MineFileUpFinish().
  upload->ext = with;
  upload->upMediaFileToWWW = UpMediaFileToWWW::UpMediaFile(upload->url, upload->form(), finished, upload);
}

// Lets own messages play without a download. Returns the MD5.
std::string CacheUnderMd5(const std::string& file) {
  const auto md5 = Helper::GetFileMd5(file);
  // For a/b/rec1.mp3 with the MD5 ab12 the copy is a/b/ab12.mp3, the form of name that playrec()
  // looks for in the cache.
  RunGuarded("the copy of a voice message",
             [&] { Files::Copy(file, file.substr(0, file.rfind('/') + 1) + md5 + ".mp3"); });
  return md5;
}

void ShowFailure(const std::string& why) {
  TopUI::Instance().ShowTip(Format(Helper::GetLanguage(Texts::kNotSent), why));
}

}  // namespace

ChatRecord::ChatRecord() {
  Listen(MH_RESET, MA_RESET, [this](Args) { StopPlayChat(); });
}

void ChatRecord::RaiseEvent(ChatSoundEventType event, std::vector<Value> more) {
  more.insert(more.begin(), event);
  ClientMsgDispatcher::Instance().Dispatch(MH_Chat, MA_SOUND, Args(std::move(more)));
}

std::string ChatRecord::CachePath(const std::string& name) {
  return Files::Join(DirContainer::Instance().cache(), name + ".mp3");
}

void ChatRecord::Silence(bool mute, float seconds) {
  if (SoundController::Instance) SoundController::Instance->Silent(mute, seconds);
  if (const auto scene = SceneManager::Instance().CurrentController()) scene->Silent(mute, seconds);
}

void ChatRecord::IsValid(MethodCallback1 callback) {
  SCRIPTED(ChatRecord, IsValid, callback);
  RecordPermission::Instance().Auth(callback);
}

void ChatRecord::begin() {
  SCRIPTED(ChatRecord, begin);
  _curclip = nullptr;
  wantsToRecord = true;
  IsValid({this, [this] {
             // end() may have run before the answer came; starting the microphone now would leave
             // it on with no end() to follow.
             if (wantsToRecord) beginfuncall();
           }});
}

void ChatRecord::beginfuncall() {
  SCRIPTED(ChatRecord, beginfuncall);
  ++_workid;
  _isrecording = true;
  // _isPlayFinish is also false while a play request is pending. This has to come before the
  // muting, because StopPlayChat() lifts it.
  if (!_isPlayFinish) StopPlayChat();
  Silence(true, static_cast<float>(_maxtime));
  Microphone::Stop();
  _curclip = Microphone::Start({}, false, _maxtime, _samplerate);
  recordingSince = Time::Real();
}

// Measures the recording and hands it to save2file(). If the microphone is already off, the
// elapsed time decides: with a maximum of 10 s, at least 9 s since the start count as a full clip
// of 441000 frames, less as an empty one.
void ChatRecord::end() {
  SCRIPTED(ChatRecord, end);
  wantsToRecord = false;
  _cliptime = _lastpos = 0;
  // A second call, or one before the microphone started, ends here, so it does not lift the muting
  // that belongs to a playback.
  if (!std::exchange(_isrecording, false)) return;
  // The microphone may have stopped by itself: then the clip is full, or empty.
  if (Microphone::IsRecording())
    _lastpos = Microphone::Position();
  else if (_curclip && Time::Real() - recordingSince >= _maxtime - 1)
    _lastpos = _maxtime * _samplerate;
  // Whole seconds, rounded down: 66150 / 44100 gives 1, but 44099 / 44100 gives 0, for which
  // MakeRecordingJob() makes no job.
  _cliptime = _lastpos / _samplerate;
  Microphone::Stop();
  Silence(false);
  save2file();
}

ChatRecord::Job ChatRecord::MakeRecordingJob() {
  if (_cliptime <= 0 || !_curclip) return nullptr;
  auto job = std::make_shared<RecDataInfo>();
  job->speaker = RoleManager::Instance().UID();
  // Takes the whole clip, even what lies after _lastpos. The true length goes into file.seconds,
  // by which VoiceFile::Decode() cuts the rest: 154350 frames at 44100 are 3.5 s.
  job->_data.resize(_curclip->Frames());
  if (!_curclip->Read(0, job->_data)) job->_data.clear();
  job->_filepath = CachePath(Format("rec{0}", UniqueTimeStamp()));
  job->file.rate = _curclip->Rate();
  job->file.seconds = static_cast<float>(_lastpos) / static_cast<float>(job->file.rate);
  return job;
}

// `then` also runs after a failure, and finds no file.
void ChatRecord::Save(Job job, std::function<void()> then) {
  _thread.RunOnThread([this, job, then] {
    RunGuarded("the saving of a voice message", [&] {
      if (job->_data.empty()) throw std::runtime_error("its samples cannot be read");
      job->file.Encode(job->_data);
      Files::Write(job->_filepath, job->file.Bytes());
    });
    _thread.RunOnMain(then);
  });
}

void ChatRecord::save2file() {
  SCRIPTED(ChatRecord, save2file);
  auto job = MakeRecordingJob();
  if (!job) return;
  // Set before the file exists. A listener to Record2File asks lastrecordfilepath(), which returns
  // an empty string if the worker could not write it.
  _lastrecordfilepath = job->_filepath;
  // If another recording has begun meanwhile, _workid has moved on and the event is withheld;
  // otherwise the listener would pair the new id with the old file.
  Save(job, [this, work = _workid] {
    if (work == _workid) RaiseEvent(ChatSoundEventType::Record2File);
  });
}

void ChatRecord::save2fileandsend(ChatChannel channel, int sn) {
  SCRIPTED(ChatRecord, save2fileandsend, channel, sn);
  auto job = MakeRecordingJob();
  if (!job) return;
  job->_channel = channel;
  job->_sn = sn;
  Save(job, [this, job] { pushfile2www(job); });
}

std::string ChatRecord::lastrecordfilepath() const {
  return Files::Exists(_lastrecordfilepath) ? _lastrecordfilepath : "";
}

void ChatRecord::pushfile2www(std::string filepath, int workid) {
  SCRIPTED(ChatRecord, pushfile2www, filepath, workid);
  Upload(filepath, workid, {this, &ChatRecord::FileUpFinish});
}

void ChatRecord::FileUpFinish(Value upload, bool ok, std::string info, Keys keys) {
  SCRIPTED(ChatRecord, FileUpFinish, upload, ok, info, keys);
  auto sent = upload.To<Held<UpMediaFileInfo>>();
  // A missing key reads as an empty string, so an answer without a URL counts as a failure even if
  // ok is true.
  if (ok && !keys["url"].empty())
    return RaiseEvent(ChatSoundEventType::File2WWW,
                      {true, sent->ext, keys["url"], CacheUnderMd5(sent->filepath)});
  ShowFailure(ok || info.empty() ? Helper::GetLanguage(kNotKept) : info);
  RaiseEvent(ChatSoundEventType::File2WWW, {false});
}

void ChatRecord::pushfile2www(Job job) {
  SCRIPTED(ChatRecord, pushfile2www, job);
  Upload(job->_filepath, job, {this, &ChatRecord::MineFileUpFinish});
}

void ChatRecord::MineFileUpFinish(Value upload, bool ok, std::string info, Keys keys) {
  SCRIPTED(ChatRecord, MineFileUpFinish, upload, ok, info, keys);
  if (!ok) return ShowFailure(info);
  auto sent = upload.To<Held<UpMediaFileInfo>>();
  auto job = sent ? sent->ext.To<Job>() : nullptr;
  if (!job) throw std::runtime_error("the answer to no upload");
  job->_md5 = CacheUnderMd5(job->_filepath);
  job->_url = keys["url"];
  if (!job->_url.empty()) sendmsg(job);
}

void ChatRecord::sendmsg(Job job) {
  SCRIPTED(ChatRecord, sendmsg, job);
  // The upload takes time: if user 5 recorded the message and user 7 is signed in now, it would go
  // out under the wrong account.
  const bool isAnother = job->speaker != RoleManager::Instance().UID();  // the account has changed
  if (job->_channel == ChatChannel::Channel || isAnother) return;
  ChatSender::Send(job->_channel, job->_sn, VoiceContent{job->_url, job->_md5, job->file.seconds}.Text(),
                   ChatMessage::kVoice);
}

void ChatRecord::ktvbegin() {
  SCRIPTED(ChatRecord, ktvbegin);
  // Set first, so that listeners already see the refusal while the calls below raise their events.
  // Terminate closes an open ChatRecordWindow, which ends its recording.
  _refuse = true;
  StopPlayChat();
  RaiseEvent(ChatSoundEventType::Terminate);
}

void ChatRecord::ktvend() {
  SCRIPTED(ChatRecord, ktvend);
  _refuse = false;
}
