/*
 * Drives a small music player and the handle that drags it about. The buttons and the slider pass
 * the user's wishes to SoundController, while SetMusicName, SetPlayMode and UpdateProgress change
 * what is shown. A name too wide for its label is scrolled by a routine. The handle is kept on the
 * screen every frame, and its panel flips to the left when the right has no room.
 */
#include "client/world/sound/music_box.hpp"

#include "client/core/helper.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/graphics/camera.hpp"
#include "engine/graphics/screen.hpp"

CLASS(MusicBox, LuaBehaviour);
FIELDS(MusicBox, Instance, nameLabel, prevButton, nextButton, playButton, pauseButton, progressSprite,
       progressTrack, musicButton, min, max, speed);
CLASS(MusicBoxDragDrop, DragItem);
FIELDS(MusicBoxDragDrop, topCamera);

void MusicBox::Wake() {
  LuaBehaviour::Wake();
  prevButton->AddClick({this, &MusicBox::Prev});
  nextButton->AddClick({this, &MusicBox::Next});
  playButton->AddClick({this, &MusicBox::Play});
  pauseButton->AddClick({this, &MusicBox::Pause});
  progressTrack->onDragFinished.Add({this, [this] { OnValueChange(progressTrack->Value()); }});
  mHeadHeight = progressSprite->node->LocalPosition().y;
  SetPlayMode(true);
  Instance = this;
  // Measured before the overflow mode changes: a freely resizing label follows its text, and the
  // width meant for the name would be lost.
  mNameLabelSize = Vector2(nameLabel->Width(), nameLabel->Height());
  nameLabel->SetOverflow(Overflow::ResizeFreely);
}

void MusicBox::Start() { musicButton->SetMode(false); }

void MusicBox::OnEnable() {
  auto& sound = SoundController::Instance;
  // A name set while the box was inactive did not start to roll, so it is set again here if music
  // is playing.
  if (sound && sound->BgAudio()->IsPlaying()) SetMusicName(sound->CurrBgMusicID());
}

void MusicBox::SetMusicName(std::string name) {
  SCRIPTED(MusicBox, SetMusicName, name);
  // Comes first, or the old routine would go on moving the label between the limits of the new
  // name.
  StopRoutine("rollNameLabel");
  nameLabel->SetText(name);
  nameLabel->SetAlignment(Alignment::Center);
  SetNameX(0);
  // A label 200 wide with a text of 260 has 60 beyond it, so the name travels from x = 30 to x =
  // -30.
  const float beyond = nameLabel->PrintedSize().x - mNameLabelSize.x;
  if (beyond <= 0 || !IsActive()) return;
  mLeftPosition = -beyond / 2;
  mRightPosition = beyond / 2;
  StartRoutine("rollNameLabel");
}

Routine MusicBox::rollNameLabel() {
  SCRIPTED_ROUTINE(MusicBox, rollNameLabel);
  constexpr double kRestsAtStart = 3, kRestsAtEnd = 1;
  nameLabel->SetAlignment(Alignment::Left);
  for (;;) {
    float x = mRightPosition;
    SetNameX(x);
    co_await Seconds(kRestsAtStart);
    // `speed` must be above 0, or this loop never ends. The last frame may carry x slightly past
    // the left limit.
    while (x > mLeftPosition) {
      co_await EndOfFrame();
      SetNameX(x -= speed * Time::Frame());
    }
    co_await Seconds(kRestsAtEnd);
  }
}

void MusicBox::SetNameX(float x) {
  nameLabel->node->SetLocalPosition({x, nameLabel->node->LocalPosition().y, 0});
}

void MusicBox::SetPlayMode(bool isPlaying) {
  SCRIPTED(MusicBox, SetPlayMode, isPlaying);
  playButton->node->SetActive(!isPlaying);
  pauseButton->node->SetActive(isPlaying);
}

void MusicBox::UpdateProgress(float percent) {
  SCRIPTED(MusicBox, UpdateProgress, percent);
  // `percent` is a share from 0 to 1: with min -100 and max 100, 0.25 puts the marker at -50.
  progressSprite->node->SetLocalPosition(
      {static_cast<float>(min) + static_cast<float>(max - min) * percent, mHeadHeight, 0});
}

void MusicBox::RestartCloseTimer() { node->TellTree("ResetTime"); }

void MusicBox::Play() {
  SCRIPTED(MusicBox, Play);
  SetPlayMode(true);
  RestartCloseTimer();
  SoundController::Instance->PlayBackground(0, true, 0);
}

void MusicBox::Pause() {
  SCRIPTED(MusicBox, Pause);
  SetPlayMode(false);
  RestartCloseTimer();
  SoundController::Instance->PauseBackground();
}

void MusicBox::Prev() {
  SCRIPTED(MusicBox, Prev);
  RestartCloseTimer();
  SoundController::Instance->PlayBackground(-1, true, 0);
}

void MusicBox::Next() {
  SCRIPTED(MusicBox, Next);
  RestartCloseTimer();
  SoundController::Instance->PlayBackground(1, true, 0);
}

void MusicBox::OnValueChange(float value) {
  SCRIPTED(MusicBox, OnValueChange, value);
  RestartCloseTimer();
  SoundController::Instance->SetBackgroundProgress(value);
  UpdateProgress(value);
}

void MusicBox::AutoHide() {
  SCRIPTED(MusicBox, AutoHide);
  musicButton->SelectMode(false);
}

void MusicBoxDragDrop::Start() {
  DragItem::Start();
  Ref<Node> top = node;
  // The camera is searched from the third ancestor, so moving the handle to another depth of the
  // tree breaks the lookup.
  for (int level = 0; level < 3; ++level) top = top->Parent();
  topCamera = Helper::GetElement<Camera>(&*top, "Camera");
  panel = node->Need("Panel");
  // Read once, before any flip, as the offset for the right side; UnfoldInwards negates it for the
  // left.
  toPanel = panel->LocalPosition().x;
}

void MusicBoxDragDrop::LateUpdate() { KeepOnScreen(); }  // the window may have become narrower

void MusicBoxDragDrop::OnDragMove(Vector2 delta) {
  SCRIPTED(MusicBoxDragDrop, OnDragMove, delta);
  DragItem::OnDragMove(delta);
  KeepOnScreen();
}

void MusicBoxDragDrop::KeepOnScreen() {
  node->Parent()->Need<Widget>()->AnchorNow();  // else placed by the old screen size
  const Vector3 point = topCamera->WorldToScreen(node->Position());
  const Vector2 within = glm::clamp(Vector2(point), Vector2(0), Vector2(Screen::Width(), Screen::Height()));
  // Runs even if the handle is already on the screen, since a move within it can also change the
  // side. PixelSize turns pixels into the interface's units.
  UnfoldInwards(within.x * InterfaceRoot::PixelSize());
  if (within == Vector2(point)) return;
  node->SetPosition(Vector3(Vector2(topCamera->ScreenToWorld(Vector3(within, point.z))), node->Position().z));
}

void MusicBoxDragDrop::UnfoldInwards(float fromLeft) {
  const float reach = toPanel + static_cast<float>(panel->Need<Widget>()->Width()) / 2;
  // With toPanel 150 and a panel 200 wide, reach is 250. On an interface 1000 wide, a handle at
  // 900 would need 1150 and unfolds to the left; at 700 it needs 950 and stays right.
  const float x = fromLeft + reach > InterfaceRoot::Size().x ? -toPanel : toPanel;
  if (panel->LocalPosition().x == x) return;
  panel->SetLocalPosition({x, 0, 0});
  panel->Need("Note")->SetLocalPosition({-x, panel->Need("Note")->LocalPosition().y, 0});  // on the handle
}
