#pragma once
#include "client/chat/voice/chat_record.hpp"
#include "client/net/ears.hpp"
#include "engine/base/held.hpp"

// A tappable voice message: its length, and a speaker animated while playing. See content/ui/chat/voice.tmpl.
class SoundElement : public LuaBehaviour, public Ears {
 public:
  static void Animate(SpriteAnimation* speaker, bool moves);
  void Start() override;

  Ref<Button> _playButton;
  Ref<Sprite> _volSprite;
  Ref<SpriteAnimation> _volAnim;
  Ref<Label> _timeLabel;
  std::string _url, _md5;
  float _time = 0;

 protected:
  virtual void onPlayClick() {}
  virtual void onSoundNotice(Args) {}
  void SetVoice(const VoiceContent& voice) { _url = voice.url, _md5 = voice.md5, _time = voice.time; }
  void Show(bool plays);
};

// For a chat message, with a mark until it was played.
class ChatSoundRecord : public SoundElement {
 public:
  void SetChat(std::shared_ptr<ChatMessage> chatinfo);
  void resetUI();
  void onPlayClick() override;
  void onSoundNotice(Args pars) override;

  Ref<Sprite> _redSprite;
  Held<ChatMessage> _chatinfo;
};

// For other voice content. Without a URL, `_md5` is a file path.
class SingleSoundRecord : public SoundElement {
 public:
  static bool IsVoice(std::string content);
  void SetContent(std::string content, float time);
  void resetUI();
  void onPlayClick() override;
  void onSoundNotice(Args pars) override;
};
