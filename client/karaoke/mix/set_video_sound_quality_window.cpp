// Edits the mix of the playing recording: changes apply at once, and can be saved to its file.
#include "client/core/texts.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/records/sing_game_recorder.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/widgets/buttons.hpp"
#include "client/world/sound/sing_mix.hpp"
#include "engine/base/held.hpp"
#include "engine/device/files.hpp"

class SetVideoSoundQualityWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void onUserSliderChange();
  void onSideSliderChange();
  void onBlendSliderChange();
  void onhrzqClick(bool on);
  void onsymhClick(bool on);
  void oneffectCheck();
  void onsoundCheck();
  void onDefaultClick();
  void onSaveClick();
  void onCloseClick();

  Ref<Slider> _userSlider, _sideSlider, _blendSlider;
  Ref<SliderButton> _hrzqSliderButton, _symhSliderButton;
  std::vector<Ref<Toggle>> _effectToggles, _soundToggles;  // by number of reverb; by number of voice change

 private:
  using Toggles = std::vector<Ref<Toggle>>;
  // The place of a path in `paths` becomes the number that is stored and applied, so the order of
  // the paths matters: "bg/effectktv", the fourth, is reverb 3. Show() indexes the result with a
  // number clamped to SingMix's counts, so there must be a path for each of those numbers.
  Toggles BindToggles(std::initializer_list<const char*> paths, Callback<void()> changed);
  static int ChosenIndex(const Toggles& toggles);  // -1: none
  void Show(const Qm::KTVGameRecord& mix);

  // Shares the current recorder's mix if that is a SingGameRecorder, so the handlers change the
  // recorder's own record. Otherwise it is a fresh record, which lets the handlers write without a
  // check for null.
  Held<Qm::KTVGameRecord> playing;
};

using Window = SetVideoSoundQualityWindow;
CLASS(SetVideoSoundQualityWindow, UIWindow);
FIELDS(SetVideoSoundQualityWindow, _userSlider, _sideSlider, _blendSlider, _hrzqSliderButton,
       _symhSliderButton, _effectToggles, _soundToggles);

Window::Toggles Window::BindToggles(std::initializer_list<const char*> paths, Callback<void()> changed) {
  Toggles toggles;
  for (auto* path : paths) toggles.emplace_back(GetChildComponent<Toggle>(path))->SetChange(changed);
  return toggles;
}

// Takes the first toggle that is on, so the lowest number wins while two are on. Off, off, on
// gives 2.
int Window::ChosenIndex(const Toggles& toggles) {
  const auto on = std::ranges::find_if(toggles, [](auto& toggle) { return toggle->Value(); });
  return on == toggles.end() ? -1 : static_cast<int>(on - toggles.begin());
}

void Window::OnOpen(Args pars) {
  SCRIPTED(SetVideoSoundQualityWindow, OnOpen, pars);
  // The cast gives null both without a recorder and with one of another kind.
  auto recorder = std::dynamic_pointer_cast<SingGameRecorder>(GameRecordManager::Instance().CurRecorder());
  playing = recorder ? recorder->ktvGameRecord : std::make_shared<Qm::KTVGameRecord>();
  OnTap("bg/Buttondefault", {this, &Window::onDefaultClick});
  OnTap("bg/ButtonOK", {this, &Window::onSaveClick});
  OnTap("bg/ButtonClose", {this, &Window::onCloseClick});
  (_userSlider = GetChildComponent<Slider>("bg/UserSlider"))->SetChange({this, &Window::onUserSliderChange});
  (_sideSlider = GetChildComponent<Slider>("bg/SideSlider"))->SetChange({this, &Window::onSideSliderChange});
  (_blendSlider = GetChildComponent<Slider>("bg/BlendSlider"))
      ->SetChange({this, &Window::onBlendSliderChange});
  _effectToggles = BindToggles({"bg/effectys", "bg/effectlyp", "bg/effectych", "bg/effectktv"},
                               {this, &Window::oneffectCheck});
  _soundToggles = BindToggles({"bg/soundys", "bg/soundmmm", "bg/soundgbb"}, {this, &Window::onsoundCheck});
  _hrzqSliderButton = GetChildComponent<SliderButton>("bg/sliderBtnhrzq");
  _symhSliderButton = GetChildComponent<SliderButton>("bg/sliderBtnsymh");
  _hrzqSliderButton->SetClickBack({this, &Window::onhrzqClick});
  _symhSliderButton->SetClickBack({this, &Window::onsymhClick});
  // Comes last, because a handler called by one control reads others: oneffectCheck needs
  // `_blendSlider`, and onBlendSliderChange needs `_effectToggles`.
  Show(*playing);
}

// Reads all of `mix` first: the controls' handlers write to `playing`, which may be the same.
void Window::Show(const Qm::KTVGameRecord& mix) {
  const auto [voice, song, amount] = std::tuple(mix.voice, mix.accompany, mix.reverbNum);
  // The numbers index the toggles below, where `at` would throw on one out of range. A stored -1
  // becomes 0, and a number past the end becomes the last.
  const int reverb = std::clamp(mix.reverb, 0, SingMix::kReverbs - 1);
  const int change = std::clamp(mix.voiceChange, 0, SingMix::kVoiceChanges - 1);
  _hrzqSliderButton->SetIssel(mix.surround);
  _symhSliderButton->SetIssel(mix.embellish);
  // A NaN or infinite number in the record becomes 0 before it reaches a slider.
  _userSlider->SetValue(std::isfinite(voice) ? voice : 0);
  _sideSlider->SetValue(std::isfinite(song) ? song : 0);
  // Set before the reverb's toggle, since oneffectCheck passes this slider's value to ApplyReverb.
  // The other way round, the new reverb would first be applied with the old amount.
  _blendSlider->SetValue(std::isfinite(amount) ? amount : 0);
  _effectToggles.at(reverb)->SetValue(true);
  _soundToggles.at(change)->SetValue(true);
}

void Window::onUserSliderChange() {
  SCRIPTED(SetVideoSoundQualityWindow, onUserSliderChange);
  playing->voice = _userSlider->Value();
  SingMix::ApplyRecordedVolumes(*playing);
}

void Window::onSideSliderChange() {
  SCRIPTED(SetVideoSoundQualityWindow, onSideSliderChange);
  playing->accompany = _sideSlider->Value();
  SingMix::ApplyRecordedVolumes(*playing);
}

void Window::onBlendSliderChange() {
  SCRIPTED(SetVideoSoundQualityWindow, onBlendSliderChange);
  playing->reverbNum = _blendSlider->Value();
  // Reverb 0 gets the amount 0 wherever the slider stands, but the record keeps the slider's
  // value. With the slider at 0.6 and the first toggle on, 0.6 is recorded and 0 is raised.
  // Choosing another reverb then brings 0.6 back through oneffectCheck.
  SingMix::Raise(MA_SetVoiceReverbNum, ChosenIndex(_effectToggles) == 0 ? 0.0f : playing->reverbNum);
}

void Window::onhrzqClick(bool on) {
  SCRIPTED(SetVideoSoundQualityWindow, onhrzqClick, on);
  SingMix::Raise(MA_SetBgSurround, playing->surround = on);
}

void Window::onsymhClick(bool on) {
  SCRIPTED(SetVideoSoundQualityWindow, onsymhClick, on);
  SingMix::Raise(MA_SetVoiceSfx, playing->embellish = on);
}

void Window::oneffectCheck() {
  SCRIPTED(SetVideoSoundQualityWindow, oneffectCheck);
  const int type = ChosenIndex(_effectToggles);
  // With no toggle on, `type` is -1: the record gets 0, a valid number, and the sound stays as it
  // is.
  playing->reverb = std::max(type, 0);
  if (type >= 0) SingMix::ApplyReverb(type, _blendSlider->Value());
}

void Window::onsoundCheck() {
  SCRIPTED(SetVideoSoundQualityWindow, onsoundCheck);
  const int change = ChosenIndex(_soundToggles);
  playing->voiceChange = std::max(change, 0);
  if (change >= 0) SingMix::Raise(MA_SetVoiceChangePitch, change);
}

// The defaults go into a temporary record that only feeds the controls. The file keeps its old mix
// until onSaveClick.
void Window::onDefaultClick() {
  SCRIPTED(SetVideoSoundQualityWindow, onDefaultClick);
  Qm::KTVGameRecord usual;
  SingMix::WriteDefaults(usual);
  Show(usual);
}

// Reads the file into a new recorder, replaces only the mix and writes it back under the same
// name, so the rest of the recording comes from the file and not from memory.
void Window::onSaveClick() {
  SCRIPTED(SetVideoSoundQualityWindow, onSaveClick);
  SingGameRecorder recorder;  // the playing recorder has consumed its voice
  try {
    // A file that cannot be read is passed on as empty bytes.
    recorder.Load(Bytes(Files::Read(GameRecordManager::Instance().CurFile()).value_or("")));
  } catch (const DamagedRecording& damage) {
    LogInfo(damage.what());
    // Leaves before Save, so a damaged file is not overwritten. The window stays open.
    return TopUI::Instance().ShowTip(Helper::GetLanguage("sing_not_saved"));
  }
  auto& record = *recorder.ktvGameRecord;
  // Taken from the controls, so what is saved is what the player sees.
  record.voice = _userSlider->Value();
  record.accompany = _sideSlider->Value();
  record.reverbNum = _blendSlider->Value();
  record.surround = _hrzqSliderButton->issel;
  record.embellish = _symhSliderButton->issel;
  // Having no toggle on is saved as 0, as the handlers record it.
  record.reverb = std::max(ChosenIndex(_effectToggles), 0);
  record.voiceChange = std::max(ChosenIndex(_soundToggles), 0);
  TopUI::Instance().ShowTip(recorder.Save(GameRecordManager::Instance().CurFile())
                                ? Helper::GetLanguage(Texts::kSaved)
                                : Helper::GetLanguage("sing_not_saved"));
}

void Window::onCloseClick() {
  SCRIPTED(SetVideoSoundQualityWindow, onCloseClick);
  Qm::UIManager::CloseWindow(Name(), true);
}
