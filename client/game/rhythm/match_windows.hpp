#pragma once
#include "client/config/rows/guides.hpp"
#include "client/ui/ui_window.hpp"

class Label;
class Listener;
class SongInfoItem;
class Typewriter;

// Base of all modes' windows. The DanceGame in its template does all the work.
class MatchWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
};

// The window of the falling notes.
class DanceControllerWindow : public MatchWindow {};

// Replaces the song's strip, with which it is opened, and also shows mode, difficulty and stage.
class DanceGameInfoTip : public UIWindow {
 public:
  Ref<Label> _songname, _songtime, _dancemode, _dancediff, _scenename;
  Ref<SongInfoItem> _songitem;
  unsigned _totaltime = 0;

  void OnOpen(Args pars) override;
  void OnClose() override;
  bool OnUpdate(float time) override;
  void setInfo();
  void setTime();

 private:
  Vector3 stripPlace{0};
};

// The teacher's speech bubble during a lesson. Closing it tells the server that the lesson was taken.
class DanceGuideWindow : public UIWindow {
 public:
  Ref<Listener> _listen;
  Ref<Node> _talkprab;
  Ref<Label> _content;
  Ref<Typewriter> _labeleffect;
  std::vector<Ref<Node>> _sp;  // the teacher's poses
  std::map<int, std::shared_ptr<Qm::DanceGuide>> _cfg;
  bool isShowing = false;
  float endtime = 0;  // by Time::Game; 0: the bubble stays

  void OnOpen(Args pars) override;
  void OnClose() override;
  bool OnUpdate(float time) override;
  void Load();
  void ShowGuide(int index);  // implemented in Lua
  void HideGuide();
};
