#pragma once
#include "client/core/callbacks.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/widgets/label.hpp"

// An entry of a popup menu.
struct MenuButton {
  std::string _name;
  MethodCallback2 _callBack;
};

// Base of the boxes, opened with [text], [title, text], [text, callback] or [title, text, callback]: with a
// callback most ask, without one they only notify.
class BoxWindow : public UIWindow {
 public:
  void setShowTextAlign(Alignment alignment);  // kept when the window opens again

 protected:
  Value ReadTexts(const Args& pars, bool mayAsk = true);  // returns the callback argument, if any
  // Fills the template, and shows OK and Cancel for a question, or one button for a notice.
  void ShowBox(bool asks, Callback<void(Node*)> ok, Callback<void(Node*)> cancel = nullptr);
  // Names the buttons by optional arguments after the callback: the labels of yes and no. A labelled yes is
  // coral, unless `true` follows: then nothing is lost.
  void NameButtons(const Args& pars);
  void CloseSelf();

  std::string m_TitleText, m_ShowText;
  Ref<Node> m_OK, m_Cancel, m_OKOne;
  Ref<Label> m_LabCacel;
};

// The general box. Closes, then calls back, once per opening.
class MessageBoxWindow : public BoxWindow {
 public:
  void OnOpen(Args pars) override;
  void OnClose() override;

 protected:
  void Answer(bool yes);
  virtual void OnOKClick(Node*);
  void OnCancelClick(Node*);
  OnBoolChange m_CallBack;
  bool m_IsReturn = false;  // answered
};

// Opened with [text, seconds] or [text, seconds, callback]: answers OK when the time is up.
class MessageBoxCountDownWindow : public MessageBoxWindow {
 public:
  void OnOpen(Args pars) override;
  bool OnUpdate(float seconds) override;

 private:
  void ShowSeconds(int left);
  int m_CountDown = 0;
  double m_StartTime = 0;
};

// A notice above everything else; its callback takes no answer.
class MessageBoxWindow2 : public BoxWindow {
 public:
  void OnOpen(Args pars) override;

 private:
  void OnOKOneClick(Node*);
  MethodCallback1 m_CallBack;
  bool m_IsReturn = false;
};

// The general box, for devices on which the game is known to fail.
class MessageBoxWindowEquipmentWarning : public MessageBoxWindow {
 public:
  static void CheckEquipentSupport();  // call at the start of the client
  static std::vector<std::string> unsupportdevices;
};

// Asks whether to buy an item for some days. Opened with [cost, name, duration, callback].
class MessageBoxChatSettingWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;

 private:
  void OnOKClick(Node*);
  void OnNOClick(Node*);
  OnBoolChange m_CallBack;
};

// Asks whether to leave the game. A second request to quit closes it again, but not in its first second.
class QuitAppWindow : public BoxWindow {
 public:
  static void Ask();  // opens the box; a second call cancels it
  void OnOpen(Args pars) override;
  bool TryClose();

 private:
  void Answer(bool yes);
  void OnOKClick(Node*);
  void OnCancelClick(Node*);
  OnBoolChange m_CallBack;
  std::int64_t m_opentick = 0, m_showtime = 10'000'000;  // ticks of 100 ns
};

// Calls back once, at the update after `count` others.
class UpdateCountDown : public Object {
 public:
  UpdateCountDown(int count, VoidCallBack callback) : _cnt(count), _callback(std::move(callback)) {}
  bool update();  // true if it called back

 private:
  int _cnt;
  VoidCallBack _callback;
};
