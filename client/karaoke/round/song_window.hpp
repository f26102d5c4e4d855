#pragma once
#include "client/karaoke/room/sing_lists.hpp"
#include "client/karaoke/round/sing_controller.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"

class TweenPosition;

// Base of the screens of karaoke and anchors' rooms while a song is sung or replayed; widgets:
// content/ui/karaoke/song_screen.tmpl. Subclasses call OnOpen, which binds and fills the shared widgets.
class SongWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void OnDestroy() override;

  virtual void OnUpdateScores(int score);
  virtual void ShowResult(Args pars);  // ends the round and its sound
  virtual void OnSelectSong();
  virtual void OnSwitchToggle();  // toggles the song's own voice
  virtual void onItemSendRes(const Bytes& stream);
  virtual void UpdateUI();

  void GetGameScoreRes(const Bytes& stream);
  void OnGetSongSettings(const Bytes& stream);
  void RefreshScore(Args pars);
  void OnSingDownloadFinish(Args pars);
  void OnSingDownladProgress(Args pars);
  void OnUpdateUI(Args pars);
  void ShowHead();
  Routine UpdateMusicTime();
  Routine CountDown();  // counts down cdTime on the like buttons
  void FinishCD(Args pars);

  void OnClickUI();
  void OnClickReturn();
  void OnStopSong();
  void OnClickMixer();
  void OnClickItem();
  void OnClickGift();
  void OnClickInvite();
  void OnClickMore();
  void OnClickTalk();
  void OnClickPlayerMenu();
  void OnSwithPlayerList();
  void OnMenuBtnClick();
  void OnSwitchHideScene();
  void OnSwitchFixCamera();
  void onHeadClick();

  Held<Room> _room;
  Ref<SingController> _controller;
  Held<SingLists> lists;
  std::vector<Ref<TweenPosition>> _tweenPosArr;
  Ref<UIWindow> effWindow;
  bool _isSinger = false, _isReplay = false, _showResult = false, _isCD = false;
  int _curScore = 0, cdTime = 0, invokeNum = 0;

 protected:
  // `path` is below "Container".
  void Show(const std::string& path, bool shown) { GetChild("Container/" + path)->SetActive(shown); }
  void Write(const std::string& path, const std::string& text);
  bool IsOn(const std::string& toggle);
  void ShowPresent(int item, int count);

 private:
  static void SetVocalsOn(bool withVoice);
  static void ShowScene(bool shown);
  void BindButtons();
  void SetUpMix();
  void ShowMoreButtons(bool shown);
  void ShowChat(bool shown);
  void Confirm(int question, const char* deed, std::function<void(SongWindow&)> yes);
  bool chatCameUnasked = false;
};
