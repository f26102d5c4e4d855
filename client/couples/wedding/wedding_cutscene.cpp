/*
 * Swaps a room's music and camera animation for those of a wedding and later puts them back.
 * PlayCameraShots saves the state that RestoreMusicAndCamera needs, with a nonzero fieldOfView as
 * the sign that there is a camera to restore.
 */
#include "client/couples/wedding/wedding_cutscene.hpp"

#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/world/scene/camera_control.hpp"
#include "client/world/sound/sound_controller.hpp"

void WeddingCutscene::PlayMarch() {
  auto& sound = SoundController::Instance;
  sound->StopBackground();
  auto song = sound->MusicAudioAccompany();
  song->clip = Assets::Load<AudioClip>("Sound/2024.mp3");
  song->loop = true;  // the song is half as long as a wedding
  song->Play();
}

void WeddingCutscene::PlayCameraShots(const std::string& shots) {
  auto& camera = CameraControl::Instance;
  // Saved before the replacement below, or the wedding's own controller would be restored.
  before = camera->Animator()->GetController();
  fieldOfView = camera->MainCamera()->fieldOfView;
  camera->SetRuntimeAnimatorController(Assets::Load<AnimationController>(shots));
  camera->Lock(nullptr);
}

// Restores the room's music and camera.
void WeddingCutscene::RestoreMusicAndCamera() {
  auto& sound = SoundController::Instance;
  sound->MusicAudioAccompany()->Stop();
  sound->MusicAudioAccompany()->loop = false;
  sound->PlayRandomBackground(0);
  if (!fieldOfView) return;
  auto& camera = CameraControl::Instance;
  camera->SetRuntimeAnimatorController(before);
  // Zeroing the field makes a second call leave the camera alone.
  camera->MainCamera()->fieldOfView = std::exchange(fieldOfView, 0.0f);
  camera->node->SetPosition(LoversTreeMgr::Ins().campos);
  camera->node->SetRotation(LoversTreeMgr::Ins().camrotation);
}
