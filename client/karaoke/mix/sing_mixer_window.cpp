// Edits the singer's mix: changes apply and are saved at once, and are sent to listeners on closing during a
// song.
#include "client/model/rooms/room.hpp"
#include "client/world/sound/sing_mix.hpp"
#include "engine/device/settings.hpp"

class SingMixerWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void OnClose() override;
  void InitSetting();
  void OnSwitchToggle();
  void OnBackgroundSliderChanged();
  void OnMicSliderChanged();
  void OnSetBackgroundMixer();
  void OnClickClose();

  std::vector<Ref<Toggle>> _toggles;  // by the kind of reverb
  Ref<Node> _on, _off;
  Ref<Slider> _sliderBg, _sliderMic;
  // `_inited` is false while InitSetting puts the stored values into the controls, so that
  // OnSwitchToggle does not take them for the player's choice. OnClose clears it for the next
  // opening.
  bool _isOn = false, _inited = false;
  int _curType = -1;

 private:
  void UpdateSurroundSwitch();
};

CLASS(SingMixerWindow, UIWindow);
FIELDS(SingMixerWindow, _toggles, _on, _off, _sliderBg, _sliderMic, _isOn, _inited, _curType);

void SingMixerWindow::OnOpen(Args pars) {
  SCRIPTED(SingMixerWindow, OnOpen, pars);
  // The toggles are appended below. If the window opens again, those of the last opening would
  // otherwise stay in front and be the ones found by number.
  _toggles.clear();
  for (int type = 0; type < SingMix::kReverbs; ++type)
    _toggles.emplace_back(GetChildComponent<Toggle>(Format("Board/Toggle_{0}", type)))
        ->SetChange({this, &SingMixerWindow::OnSwitchToggle});
  _on = GetChild("Board/Switch/On");
  _off = GetChild("Board/Switch/Off");
  OnTap("Board/ButtonClose", {this, &SingMixerWindow::OnClickClose});
  OnTap("Board/Switch", {this, &SingMixerWindow::OnSetBackgroundMixer});
  _sliderBg = GetChildComponent<Slider>("Board/SliderBackground");
  _sliderMic = GetChildComponent<Slider>("Board/SliderMic");
  _sliderBg->SetChange({this, &SingMixerWindow::OnBackgroundSliderChanged});
  _sliderMic->SetChange({this, &SingMixerWindow::OnMicSliderChanged});
  InitSetting();
}

void SingMixerWindow::OnClose() {
  SCRIPTED(SingMixerWindow, OnClose);
  _inited = false;
  if (!Room::IsGaming()) SingMix::Reset();  // the mix applies only in songs
}

// Expects a stored reverb that has a toggle, as `at` throws on any other number. Only
// OnSwitchToggle checks `_inited`: a slider's handler called from here would apply and store that
// slider's value again.
void SingMixerWindow::InitSetting() {
  SCRIPTED(SingMixerWindow, InitSetting);
  const SingMix mix = SingMix::Stored();
  _curType = mix.reverb;
  _toggles.at(_curType)->SetValue(true);
  _sliderBg->SetValue(mix.song);
  _sliderMic->SetValue(mix.voice);
  _isOn = mix.surround;
  UpdateSurroundSwitch();
  _inited = true;
}

void SingMixerWindow::UpdateSurroundSwitch() {
  _on->SetActive(_isOn);
  _off->SetActive(!_isOn);
}

void SingMixerWindow::OnSwitchToggle() {
  SCRIPTED(SingMixerWindow, OnSwitchToggle);
  // Searches from the last toggle down, so the highest number wins while two are on: with 0 and 1
  // on, `type` is 1. With none on it ends at -1, which the next check drops.
  int type = SingMix::kReverbs - 1;
  while (type >= 0 && !_toggles.at(type)->Value()) --type;
  // Also drops the reverb that is already in use, so a repeated notice neither applies nor stores
  // it again.
  if (!_inited || type < 0 || type == _curType) return;
  _curType = type;
  // This window has no slider for the amount of reverb, so it passes 1.
  SingMix::ApplyReverb(type, 1);
  Settings::SetInt(SingMix::kReverbKey, type);
}

void SingMixerWindow::OnBackgroundSliderChanged() {
  SCRIPTED(SingMixerWindow, OnBackgroundSliderChanged);
  SingMix::SetSongVolume(_sliderBg->Value());
  Settings::SetFloat(SingMix::kSongKey, _sliderBg->Value());
}

void SingMixerWindow::OnMicSliderChanged() {
  SCRIPTED(SingMixerWindow, OnMicSliderChanged);
  SingMix::Raise(MA_SetVolume, _sliderMic->Value());
  Settings::SetFloat(SingMix::kVoiceKey, _sliderMic->Value());
}

void SingMixerWindow::OnSetBackgroundMixer() {
  SCRIPTED(SingMixerWindow, OnSetBackgroundMixer);
  _isOn = !_isOn;
  SingMix::Raise(MA_SetBgSurround, _isOn);
  // Stored as 1 or 0.
  Settings::SetInt(SingMix::kSurroundKey, _isOn);
  UpdateSurroundSwitch();
}

void SingMixerWindow::OnClickClose() {
  SCRIPTED(SingMixerWindow, OnClickClose);
  // Sliders only apply and store the mix while they move; listeners get the result once, here. It
  // is put together before the window closes, because it is read from the sliders.
  if (Room::CurrentRoom() && Room::IsGaming())
    SingMix{_sliderMic->Value(), _sliderBg->Value(), _isOn, _curType}.Send();
  Qm::UIManager::CloseWindow(Name(), true);
}
