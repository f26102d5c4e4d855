/*
 * Reads the progress of an upload handle in each frame and shows it as a percentage and a moving
 * bar. The handle comes as the first argument of OnOpen. Once it is empty, or if none was given,
 * the next update closes the window.
 */
#include "client/model/media/media_upload.hpp"

// Shows an upload's progress, and lets the player cancel it. The upload opens and closes it.
class UpFileProgress : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  bool OnUpdate(float seconds) override;
  void onNoClick();

  Ref<UpMediaFileToWWW> _handle;
  Ref<Node> _progress;
  Ref<Label> _progressLabel;
  Vector3 _beginpos{0}, _endpos{0};
  float _curf = 0;

 private:
  void Show();
};

CLASS(UpFileProgress, UIWindow);
FIELDS(UpFileProgress, _handle, _progress, _progressLabel, _beginpos, _endpos, _curf);

void UpFileProgress::OnOpen(Args pars) {
  SCRIPTED(UpFileProgress, OnOpen, pars);
  UIWindow::OnOpen(pars);
  _handle = pars.Get<UpMediaFileToWWW*>(0, nullptr);
  _progress = GetChild("mask/Board/progress");
  _progressLabel = GetChildComponent<Label>("mask/Board/progresslab");
  OnTap("mask/Cancel", {this, &UpFileProgress::onNoClick});
  _beginpos = _progress->LocalPosition();
  Show();
  StartUpdate();
}

bool UpFileProgress::OnUpdate(float seconds) {
  SCRIPTED(UpFileProgress, OnUpdate, seconds);
  if (!_handle) return Qm::UIManager::CloseWindow(Name()), true;
  _curf = _handle->GetProgress();
  Show();
  return false;
}

void UpFileProgress::Show() {
  // The cast cuts off decimals, so 0.999 shows 99% and not 100%.
  _progressLabel->SetText(Format("{0}%", static_cast<int>(_curf * 100)));
  // Moves from the laid-out position towards _endpos, which starts as the origin. From x = -400, a
  // progress of 0.25 gives -300.
  _progress->SetLocalPosition(_beginpos + (_endpos - _beginpos) * _curf);
}

void UpFileProgress::onNoClick() {
  SCRIPTED(UpFileProgress, onNoClick);
  // Cancelling destroys the node that carries the upload.
  if (_handle) ::Destroy(_handle->node);
  Qm::UIManager::CloseWindow(Name());
}
