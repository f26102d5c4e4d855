/*
 * Plays the growth scene on a preview camera: the old model starts the "lvup" animation, and the
 * grown one replaces it partway through. OnOpen prepares the scene and sets one deadline,
 * evolutionTime, from which OnUpdate times both the swap and the appearance of the OK button.
 * Models arrive through a callback in Show, while a timer plays the sound separately.
 */
#include "client/babies/baby_preview.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/core/timer_manager.hpp"
#include "client/resources/optional_files.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/animation/animator.hpp"

// Shows a baby growing into its next stage. Opened with [data before, data after].
class BabyEvolutionWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  bool OnUpdate(float seconds) override;
  void OnClose() override;
  void OnDestroy() override;
  void OnBtnOkClicked();
  void PlaySoundEffect(Args pars);

  static constexpr float changetime = 1.7f;  // seconds; the models swap at the top of the leap
  Ref<Node> btnOk;
  Ref<Camera> CameraBaby;
  Held<BabyData> m_OldData, m_NewData;
  Ref<Baby> m_Baby;
  double evolutionTime = 0;
  bool changed = false;

 private:
  void Show(std::shared_ptr<BabyData> data, float offset);
};

CLASS(BabyEvolutionWindow, UIWindow);
FIELDS(BabyEvolutionWindow, btnOk, CameraBaby, m_OldData, m_NewData, m_Baby, changetime, evolutionTime,
       changed);

namespace {
constexpr int kSound = 2077;
constexpr float kSoundAfter = 0.5f, kOkAfter = 2;
}  // namespace

void BabyEvolutionWindow::OnInit() { SCRIPTED(BabyEvolutionWindow, OnInit); }

void BabyEvolutionWindow::OnOpen(Args pars) {
  SCRIPTED(BabyEvolutionWindow, OnOpen, pars);
  TopUI::Instance().HideAll();
  m_OldData = pars.Get<std::shared_ptr<BabyData>>(0);
  m_NewData = pars.Get<std::shared_ptr<BabyData>>(1);
  OnTap("Mask/BoardLeft/BtnOk", {this, &BabyEvolutionWindow::OnBtnOkClicked});
  btnOk = GetChild("Mask/BoardLeft/BtnOk");
  btnOk->SetActive(false);
  // Drops a camera left from an earlier opening before a new one takes its place.
  BabyPreview::Close(CameraBaby);
  CameraBaby = BabyPreview::Open(*this, "Mask/BoardLeft/AvatarShow");
  changed = false;
  Show(m_OldData, 0);
  if (Node* burst = PrefabManager::Load("Effect/fx_p/fx_3d/fx_jinjie_tongyong", CameraBaby->node)) {
    burst->SetLocalPosition(BabyPreview::Place().position);
    burst->SetLocalScale(Vector3(0.5f));
    burst->SetLayerOfTree(CameraBaby->node->layer);
  }
  // Prefetches the files of the grown baby
  OptionalFiles::Fetch(CameraBaby->node, Baby::PathOf(m_NewData->evol), [](bool) {});
  // Opened at 100.0, the window swaps models after 101.7 and shows the button after 103.7, which
  // is kOkAfter later.
  evolutionTime = Time::Real() + changetime;
  StartUpdate();
  TimerManager::Instance().AddTimer(kSoundAfter, {this, &BabyEvolutionWindow::PlaySoundEffect});
}

void BabyEvolutionWindow::Show(std::shared_ptr<BabyData> data, float offset) {
  const auto evolve = [this, offset](Baby* baby) {
    // The old model goes away when its successor has arrived, so the stage is not empty while the
    // new one loads.
    if (m_Baby) ::Destroy(m_Baby->node);
    m_Baby = baby;
    baby->m_Animator->Play("lvup", offset);
  };
  BabyPreview::Show(CameraBaby.get(), data, {this, evolve});
}

bool BabyEvolutionWindow::OnUpdate(float seconds) {
  SCRIPTED(BabyEvolutionWindow, OnUpdate, seconds);
  if (!CameraBaby) return false;
  if (!changed && Time::Real() > evolutionTime) {
    // Set before the model is requested, so later frames do not request it again.
    changed = true;
    // The same 1.7 seconds serve as the animation offset, so the grown baby continues the leap
    // instead of starting it over.
    Show(m_NewData, changetime);
  }
  if (Time::Real() > evolutionTime + kOkAfter) btnOk->SetActive(true);
  return false;
}

void BabyEvolutionWindow::PlaySoundEffect(Args pars) {
  SCRIPTED(BabyEvolutionWindow, PlaySoundEffect, pars);
  // The timer can fire after the preview was closed; the camera check keeps the sound from playing
  // then.
  if (CameraBaby) SoundController::Instance->PlaySoundEffect(kSound);
}

void BabyEvolutionWindow::OnBtnOkClicked() {
  SCRIPTED(BabyEvolutionWindow, OnBtnOkClicked);
  Qm::UIManager::ReturnOpenWindow();
}

void BabyEvolutionWindow::OnClose() {
  SCRIPTED(BabyEvolutionWindow, OnClose);
  BabyPreview::Close(CameraBaby);
}

void BabyEvolutionWindow::OnDestroy() {
  SCRIPTED(BabyEvolutionWindow, OnDestroy);
  // OnClose may have closed the preview already, so this call has to cope with a second run.
  BabyPreview::Close(CameraBaby);
  UIWindow::OnDestroy();
}
