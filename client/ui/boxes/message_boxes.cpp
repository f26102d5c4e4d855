/*
 * Shows the dialog boxes and reports the player's choice through a callback. The boxes built on
 * BoxWindow share its steps: most read their arguments with ReadTexts, then ShowBox finds and
 * wires the buttons, and NameButtons labels them where a box allows that. NameButtons needs
 * ShowBox before it, which sets `m_OK`. Whether a callback was given decides between a question
 * with two buttons and a notice with one. On a tap, the callback is copied, the box closes, and
 * only then the callback runs.
 */
#include "client/ui/boxes/message_boxes.hpp"

#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/helper.hpp"
#include "client/core/native.hpp"
#include "client/core/texts.hpp"
#include "client/core/upstairs.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/ui/widgets/buttons.hpp"
#include "engine/device/device.hpp"
#include "engine/widgets/interface.hpp"
#include "engine/widgets/panel.hpp"
#include "engine/widgets/second_taps.hpp"

RECORD(MenuButton);
FIELDS(MenuButton, _name, _callBack);
CLASS(BoxWindow, UIWindow);
CLASS(MessageBoxWindow, BoxWindow);
CLASS(MessageBoxCountDownWindow, MessageBoxWindow);
CLASS(MessageBoxWindow2, BoxWindow);
CLASS(MessageBoxWindowEquipmentWarning, MessageBoxWindow);
FIELDS(MessageBoxWindowEquipmentWarning, unsupportdevices);
CLASS(MessageBoxChatSettingWindow, UIWindow);
CLASS(QuitAppWindow, BoxWindow);
CLASS(UpdateCountDown, Object);
CONSTRUCTOR(UpdateCountDown, int, VoidCallBack);

namespace {

enum Language { kOk = 1, kCancel = 2, kName = 2296, kUnsupported = 4153, kSecondsLeft = 8034 };
constexpr int kAboveAll = 15000;

// Absent entries and those of another type both give an empty text, which NameButtons takes as a
// wish for the usual label.
std::string TextAt(const Args& pars, std::size_t i) {
  return i < pars.size() && pars[i].Is<std::string>() ? pars[i].To<std::string>() : std::string();
}

std::string DefaultTitle(bool asks) {
  return asks ? Helper::GetLanguage("box_question") : Helper::GetLanguage(Texts::kGoodToKnow);
}

// A callback, or a script's function; anything else counts as none.
template <class C>
C CallbackOf(const Value& value) {
  return value.Is<C>() || value.Is<std::shared_ptr<ScriptFunction>>() ? value.To<C>() : C();
}

}  // namespace

void BoxWindow::setShowTextAlign(Alignment alignment) {
  SCRIPTED(BoxWindow, setShowTextAlign, alignment);
  GetChildComponent<Label>("Mask/Background/Board/Label")->SetAlignment(alignment);
}

Value BoxWindow::ReadTexts(const Args& pars, bool mayAsk) {
  // Tells the forms apart by count and type. {"Hi"} and {"Hi", callback} have no title, so the
  // callback is at 1; {"News", "Hi"} and {"News", "Hi", callback} have one, which moves it to 2.
  const bool titled = pars.size() > 2 || (pars.size() == 2 && pars[1].Is<std::string>());
  if (!pars.size()) throw std::runtime_error(Name() + " needs a text");
  const std::size_t callback = titled ? 2 : 1;
  // Without a title, a box that may ask and has a value in the callback's place gets the title for
  // questions, others the one for notices.
  m_TitleText = titled ? TextAt(pars, 0) : DefaultTitle(mayAsk && callback < pars.size());
  m_ShowText = TextAt(pars, titled ? 1 : 0);
  return callback < pars.size() ? pars[callback] : Value();
}

void BoxWindow::ShowBox(bool asks, Callback<void(Node*)> ok, Callback<void(Node*)> cancel) {
  m_OK = GetChild("Mask/Background/OK");
  m_Cancel = GetChild("Mask/Background/Cancel");
  m_OKOne = GetChild("Mask/Background/OKOne");
  // Both OK buttons get the same handler, since only one of them is visible at a time.
  Listener::Get(m_OK.get())->onClick.Set(ok);
  Listener::Get(m_OKOne.get())->onClick.Set(ok);
  Listener::Get(m_Cancel.get())->onClick.Set(cancel);
  m_LabCacel = GetChildComponent<Label>("Mask/Background/Cancel/Label_fen");
  // Written at each opening, because the last one may have named the button differently.
  m_LabCacel->SetText(Helper::GetLanguage(kCancel));
  GetChildComponent<Label>("Mask/Background/Board/Label")->SetText(m_ShowText);
  GetChildComponent<Label>("Mask/Background/Others/LabelTitle")->SetText(m_TitleText);
  m_OK->SetActive(asks);
  m_Cancel->SetActive(asks);
  m_OKOne->SetActive(!asks);
}

void BoxWindow::NameButtons(const Args& pars) {
  constexpr std::size_t kButtons = 3;
  auto name = [&](const char* label, const std::string& deed, int usual) {
    GetChildComponent<Label>(label)->SetText(deed.empty() ? Helper::GetLanguage(usual) : deed);
  };
  const std::string yes = TextAt(pars, kButtons);
  name("Mask/Background/OK/Label", yes, kOk);
  name("Mask/Background/Cancel/Label_fen", TextAt(pars, kButtons + 1), kCancel);
  // Without a text of its own, the yes button keeps the sunny look. With one it turns coral,
  // unless the sixth value is true: {title, text, callback, "Sell"} is coral.
  const bool isGain = yes.empty() || (pars.size() > kButtons + 2 && pars.Get<bool>(kButtons + 2));
  m_OK->Need<UIButton>()->SetLook(isGain ? "button_sun" : "button_coral");
}

void BoxWindow::CloseSelf() { Qm::UIManager::CloseWindow(Name(), true); }

void MessageBoxWindow::OnOpen(Args pars) {
  SCRIPTED(MessageBoxWindow, OnOpen, pars);
  // Set back at each opening; otherwise a box that was answered once would ignore further taps.
  m_IsReturn = false;
  m_CallBack = CallbackOf<OnBoolChange>(ReadTexts(pars));
  ShowBox(static_cast<bool>(m_CallBack), {this, &MessageBoxWindow::OnOKClick},
          {this, &MessageBoxWindow::OnCancelClick});
  NameButtons(pars);
}

void MessageBoxWindow::Answer(bool yes) {
  // Only the first answer counts, for example when a tap and the end of a countdown come together.
  if (std::exchange(m_IsReturn, true)) return;
  // Copied because the window may be gone after closing. Closing comes before the call so that the
  // callback can open the next box, which would be refused while this one is open.
  const OnBoolChange callback = m_CallBack;
  CloseSelf();
  if (callback) callback(yes);
}

void MessageBoxWindow::OnOKClick(Node* button) {
  SCRIPTED(MessageBoxWindow, OnOKClick, button);
  Answer(true);
}

void MessageBoxWindow::OnCancelClick(Node* button) {
  SCRIPTED(MessageBoxWindow, OnCancelClick, button);
  Answer(false);
}

void MessageBoxWindow::OnClose() {
  SCRIPTED(MessageBoxWindow, OnClose);
  ClientMsgDispatcher::Instance().Dispatch(MH_Badge, MA_Refresh, {});
  UIWindow::OnClose();
}

void MessageBoxCountDownWindow::OnOpen(Args pars) {
  SCRIPTED(MessageBoxCountDownWindow, OnOpen, pars);
  // The arguments are text, seconds and callback. ReadTexts doesn't suit them: it would take three
  // values as titled and the text as the title.
  m_CountDown = pars.Get<int>(1);
  m_StartTime = Time::Real();
  m_IsReturn = false;
  m_TitleText = DefaultTitle(true);
  m_ShowText = TextAt(pars, 0);
  m_CallBack = pars.size() == 3 ? CallbackOf<OnBoolChange>(pars[2]) : nullptr;
  ShowBox(static_cast<bool>(m_CallBack), {this, &MessageBoxCountDownWindow::OnOKClick},
          {this, &MessageBoxCountDownWindow::OnCancelClick});
  // Shows the full time at once, without waiting for the first update.
  ShowSeconds(m_CountDown);
  StartUpdate();
}

void MessageBoxCountDownWindow::ShowSeconds(int left) {
  GetChildComponent<Label>("Mask/Background/Board/CDLabel")
      ->SetText(Format(Helper::GetLanguage(kSecondsLeft), left));
}

bool MessageBoxCountDownWindow::OnUpdate(float seconds) {
  SCRIPTED(MessageBoxCountDownWindow, OnUpdate, seconds);
  // Measured from the start instead of adding up frames, so slow frames cause no drift. Fractions
  // are cut off: 3.7 seconds into a box of 10 it shows 7.
  const int left = m_CountDown - static_cast<int>(Time::Real() - m_StartTime);
  ShowSeconds(left);
  if (left > 0) return false;
  // Running out of time counts as a yes. Returning true below ends the countdown.
  OnOKClick(nullptr);
  return true;
}

void MessageBoxWindow2::OnOpen(Args pars) {
  SCRIPTED(MessageBoxWindow2, OnOpen, pars);
  m_IsReturn = false;
  m_CallBack = CallbackOf<MethodCallback1>(ReadTexts(pars, false));
  // Set at each opening, since Box::Tell may have lowered the depth of this window before.
  Root->GetOrAdd<Panel>()->SetDepth(kAboveAll);
  ShowBox(false, {this, &MessageBoxWindow2::OnOKOneClick});
  // Resets the label, which Box::Tell may have replaced.
  GetChildComponent<Label>("Mask/Background/OKOne/Label")->SetText(Helper::GetLanguage(kOk));
}

void MessageBoxWindow2::OnOKOneClick(Node* button) {
  SCRIPTED(MessageBoxWindow2, OnOKOneClick, button);
  if (std::exchange(m_IsReturn, true)) return;
  const MethodCallback1 callback = m_CallBack;
  CloseSelf();
  if (callback) callback();
}

std::vector<std::string> MessageBoxWindowEquipmentWarning::unsupportdevices{"Flyme_OS_4.5.4.2"};

void MessageBoxWindowEquipmentWarning::CheckEquipentSupport() {
  SCRIPTED_STATIC(MessageBoxWindowEquipmentWarning, CheckEquipentSupport);
  RunGuarded("the device check", [] {
    const std::string system = Device::SystemName();
    // A listed name may stand anywhere in the system's name. The return after the first match
    // keeps further matches from opening the box again.
    for (const std::string& device : unsupportdevices)
      if (system.find(device) != system.npos) {
        Qm::UIManager::OpenWindow("MessageBoxWindowEquipmentWarning", {Helper::GetLanguage(kUnsupported)});
        return;
      }
  });
}

void MessageBoxChatSettingWindow::OnOpen(Args pars) {
  SCRIPTED(MessageBoxChatSettingWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  // Wired before the arguments are counted, so the buttons work even when too few came.
  OnTap("Mask/Background/OK", {this, &MessageBoxChatSettingWindow::OnOKClick});
  OnTap("Mask/Background/Cancel", {this, &MessageBoxChatSettingWindow::OnNOClick});
  if (pars.size() < 4) return;
  auto show = [&](const char* label, const std::string& text) {
    GetChildComponent<Label>(std::string("Mask/Background/Board/Anchor/") + label)->SetText(text);
  };
  show("Labelcost", TextAt(pars, 0));
  show("LabelName", Format(Helper::GetLanguage(kName), TextAt(pars, 1)));
  show("LabelTime", Format(Helper::GetLanguage(Texts::kForDays), TextAt(pars, 2)));
  m_CallBack = CallbackOf<OnBoolChange>(pars[3]);
}

void MessageBoxChatSettingWindow::OnOKClick(Node* button) {
  SCRIPTED(MessageBoxChatSettingWindow, OnOKClick, button);
  const OnBoolChange callback = m_CallBack;
  Qm::UIManager::CloseWindow(Name(), true);
  if (callback) callback(true);
}

void MessageBoxChatSettingWindow::OnNOClick(Node* button) {
  SCRIPTED(MessageBoxChatSettingWindow, OnNOClick, button);
  const OnBoolChange callback = m_CallBack;
  Qm::UIManager::CloseWindow(Name(), true);
  if (callback) callback(false);
}

// Monotonic ticks, so that a changed wall clock has no effect on the box.
static std::int64_t MonotonicTicks() { return static_cast<std::int64_t>(Time::Real() * 1e7); }

// The same key opens the box and dismisses it again.
void QuitAppWindow::Ask() {
  const auto window = Qm::UIManager::GetWindow<QuitAppWindow>();
  const bool isOpen = window && window->IsOpen();
  if (!SecondTaps::AcceptKeyPress(isOpen ? window->Root.get() : nullptr)) return;
  if (!isOpen) {
    OnBoolChange answer = [](bool yes) {
      if (yes) Upstairs::QuitApp();
    };
    // The fourth value labels the yes button. No sixth one follows, so NameButtons makes it coral.
    Qm::UIManager::OpenWindow(
        "QuitAppWindow", {Helper::GetLanguage("quit_title"), Helper::GetLanguage(Texts::kWantToLeave), answer,
                          Helper::GetLanguage("leave")});
  } else if (window->TryClose()) {
    // Dismisses through a click on the visible button, so the box closes the same way as by a tap.
    // With Cancel shown this answers no, and the game goes on.
    const bool asks = window->m_Cancel->Active();
    InterfaceCamera::Click((asks ? window->m_Cancel : window->m_OKOne).get());
  }
}

void QuitAppWindow::OnOpen(Args pars) {
  SCRIPTED(QuitAppWindow, OnOpen, pars);
  Root->GetOrAdd<Panel>()->SetDepth(kAboveAll);
  // TryClose compares with this, so that a further key press can't dismiss the box right after it
  // appeared.
  m_opentick = MonotonicTicks();
  m_CallBack = CallbackOf<OnBoolChange>(ReadTexts(pars));
  ShowBox(static_cast<bool>(m_CallBack), {this, &QuitAppWindow::OnOKClick},
          {this, &QuitAppWindow::OnCancelClick});
  NameButtons(pars);
}

void QuitAppWindow::Answer(bool yes) {
  const OnBoolChange callback = m_CallBack;
  CloseSelf();
  if (callback) callback(yes);
}

void QuitAppWindow::OnOKClick(Node* button) {
  SCRIPTED(QuitAppWindow, OnOKClick, button);
  Answer(true);
}

void QuitAppWindow::OnCancelClick(Node* button) {
  SCRIPTED(QuitAppWindow, OnCancelClick, button);
  Answer(false);
}

bool QuitAppWindow::TryClose() {
  SCRIPTED(QuitAppWindow, TryClose);
  // Both sides are in ticks of ten million a second; a limit of 5,000,000 would be half a second.
  return MonotonicTicks() - m_opentick >= m_showtime;
}

// Counts calls, not time. Starting from 2, two calls return false, the third runs the callback and
// returns true, and later ones return false. A negative start does nothing.
bool UpdateCountDown::update() {
  SCRIPTED(UpdateCountDown, update);
  if (_cnt < 0) return false;
  if (_cnt > 0) return --_cnt, false;
  // Marked as done before the callback runs, so that a call of update from inside it can't fire
  // again.
  _cnt = -1;
  if (_callback) _callback();
  return true;
}
