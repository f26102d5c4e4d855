#pragma once
#include "client/ui/widgets/buttons.hpp"
#include "engine/widgets/bars.hpp"
#include "engine/widgets/drag_item.hpp"

class Camera;

// The overlay's small player for background music, updated by SoundController.
class MusicBox : public LuaBehaviour {
 public:
  static inline Ref<MusicBox> Instance;

  Ref<Label> nameLabel;
  Ref<Button> prevButton, nextButton, playButton, pauseButton;
  Ref<Sprite> progressSprite;
  Ref<Slider> progressTrack;     // under the marker; dragging it seeks
  Ref<ShiftButton> musicButton;  // the first state is the open one
  int min = 0, max = 0;          // the marker's x at a track's start and end
  float speed = 0;               // scrolling of a long name, units a second

  void SetMusicName(std::string name);
  void SetPlayMode(bool isPlaying);
  void UpdateProgress(float percent);
  void Play();
  void Pause();
  void Prev();
  void Next();
  void OnValueChange(float value);
  void AutoHide();

  void Wake() override;
  void OnEnable() override;
  void Start() override;

 private:
  Routine rollNameLabel();
  void SetNameX(float x);
  void RestartCloseTimer();

  float mHeadHeight = 0, mLeftPosition = 0, mRightPosition = 0;
  Vector2 mNameLabelSize{0};
};

// The handle that moves the music box. Stays on the screen, and unfolds to the side with room.
class MusicBoxDragDrop : public DragItem {
 public:
  Ref<Camera> topCamera;

  void Start() override;
  void LateUpdate() override;
  void OnDragMove(Vector2 delta) override;

 private:
  void KeepOnScreen();
  void UnfoldInwards(float fromLeft);
  Ref<Node> panel;
  float toPanel = 0;  // from the handle's middle to the panel's
};
