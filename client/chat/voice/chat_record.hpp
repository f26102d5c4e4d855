#pragma once
#include "client/chat/voice/voice_file.hpp"
#include "client/core/singleton.hpp"
#include "client/core/threads.hpp"
#include "client/model/chat/chat_message.hpp"
#include "client/net/ears.hpp"
#include "engine/base/held.hpp"

class AudioClip;

// The first parameter of MH_Chat, MA_SOUND. Those below PlayEdge carry the play id; File2WWW carries
// true, work id, URL and MD5, or false.
ENUM(ChatSoundEventType, BeginPlayHost, FinishPlayHost, CancelPlayHost, PlayEdge, BeginRecord, FinishRecord,
     CancelRecord, Record2File, RecordEdge, CloseWindow, Terminate, WindowEdge, File2WWW, PushFileEdge);

// Records, uploads and sends voice messages (chat_record.cpp), and downloads and plays received ones
// (chat_record_playback.cpp). A worker thread codes the sound.
class ChatRecord : public Singleton<ChatRecord>, public Ears {
 public:
  struct RecDataInfo {  // one file's job; used by one thread at a time
    VoiceFile file;
    std::vector<float> _data;
    ChatChannel _channel{};
    int _sn = 0, speaker = 0;
    std::string _filepath, _url, _md5;
    int request = 0;  // number of the play request
  };
  using Job = std::shared_ptr<RecDataInfo>;
  using Keys = std::map<std::string, std::string>;

  ChatRecord();
  static void RaiseEvent(ChatSoundEventType event, std::vector<Value> more = {});
  void Update(float t);

  // Recording
  void IsValid(MethodCallback1 callback);  // runs `callback` if the microphone works, else shows a tip
  void begin();
  void beginfuncall();
  void end();  // raises Record2File, unless shorter than a second
  void save2file();
  void save2fileandsend(ChatChannel channel, int sn);
  void pushfile2www(std::string filepath, int workid);  // uploads the file, then raises File2WWW
  void pushfile2www(Job job);
  void MineFileUpFinish(Value upload, bool ok, std::string info, Keys keys);
  void FileUpFinish(Value upload, bool ok, std::string info, Keys keys);
  void sendmsg(Job job);
  int maxtime() const { return _maxtime; }
  std::string lastrecordfilepath() const;  // empty if it does not exist
  int lastrecordtime() const { return _cliptime; }
  int workid() const { return _workid; }

  // Playing
  void playrec(std::shared_ptr<ChatMessage> chatinfo);
  void playrec(std::string url, std::string md5);
  void playrec(std::string md5);  // `md5` is a local file path
  void playlocalfile(Job job);
  void playclip(Job job);
  void StopPlayChat();
  bool IsPlaying() const { return _isPlaying; }
  bool PlayFinish() const { return _isPlayFinish; }
  int PlayId() const { return _chatInfo ? _chatInfo->idx : 0; }
  std::string curplaymd5() const { return _curplaymd5; }
  float PlaylastTime() const;

  // During a song, callers refuse all voice actions.
  void ktvbegin();
  void ktvend();
  bool IsRefuseWork() const { return _refuse; }

  Held<ChatMessage> _chatInfo;
  bool _isPlaying = false, _isDownOk = false, _isPlayFinish = false, _isrecording = false, _refuse = false;
  double _playbeginTime = 0, _playtotalTime = 0;
  std::string _lastrecordfilepath, _curplaymd5;
  int _workid = 0, _maxtime = 10, _samplerate = VoiceFile::kRate, _cliptime = 0, _lastpos = 0;

 private:
  static std::string CachePath(const std::string& name);
  static void Silence(bool mute, float seconds = 100);  // mutes all other sound
  Job MakeRecordingJob();
  void Save(Job job, std::function<void()> then);
  Job NewPlaybackJob(std::string path);

  Held<AudioClip> _curclip;
  bool wantsToRecord = false;  // from begin() to end(): the permission may come later
  double recordingSince = 0;
  int requests = 0;
  OneThread _thread;
};
