/*
 * Lends scripts timers and music loading: the static callbacks report when the component starts
 * and goes, while LoadMusic and Delay hand their work to routines that call back later.
 */
#include "client/world/avatar/dancing_editor_controller.hpp"

#include "client/core/waits.hpp"
#include "engine/sound/audio_clip.hpp"

CLASS(DancingEditorController, Component);
FIELDS(DancingEditorController, onStart, onDestroy, Instance);

void DancingEditorController::Wake() { Instance = this; }
void DancingEditorController::Start() {
  if (onStart) onStart();
}
void DancingEditorController::OnDestroy() {
  if (onDestroy) onDestroy();
}

void DancingEditorController::LoadMusic(std::string path, AudioClipLoadCallback callback) {
  SCRIPTED(DancingEditorController, LoadMusic, path, callback);
  Run(Load(path, callback));
}
Routine DancingEditorController::Load(std::string path, AudioClipLoadCallback callback) {
  auto clip = AudioClip::FromAddress(path.find("://") == std::string::npos ? "file://" + path : path);
  while (clip->GetState() == AudioClip::State::Loading) co_await NextFrame();
  // Reached in any state but Loading, so the callback must check the state itself.
  callback(clip);
}

void DancingEditorController::Delay(float duration, MethodCallback3 callback, Args arguments) {
  SCRIPTED(DancingEditorController, Delay, duration, callback, arguments);
  Run(RunAfterSeconds(duration, callback, arguments));
}
