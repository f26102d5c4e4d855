#pragma once
#include "engine/widgets/atlas.hpp"
#include "engine/widgets/widget.hpp"

ENUM(BorderMode, Invisible, Sliced, Tiled);
ENUM(FillDirection, Horizontal, Vertical, Radial90, Radial180, Radial360);
ENUM(Flip, Nothing, Horizontally, Vertically, Both);

// A picture of an atlas. Pictures with borders are 9-sliced.
class Sprite : public Widget {
 public:
  const std::shared_ptr<Atlas>& GetAtlas() const { return atlas; }
  void SetAtlas(std::shared_ptr<Atlas> value);
  const std::string& SpriteName() const { return sprite; }
  void SetSprite(const std::string& name);  // "" draws nothing
  const Atlas::Entry* Entry() const;
  void MakePixelPerfect() override;

  void SetFillAmount(float value);  // 0 to 1
  FillDirection fillDirection = FillDirection::Horizontal;
  bool fillFromEnd = false;
  void SetFlip(Flip value);
  // Sets how the picture's right border is drawn.
  void SetRightBorder(BorderMode mode) { rightType = mode, MarkChanged(); }
  bool pixelSnap = false;  // snaps to screen pixels
  bool SnapsToPixels() const override { return pixelSnap; }

  void OnFill(Geometry& geometry) override;

 private:
  REFLECTED(Sprite);
  std::shared_ptr<Atlas> atlas;
  std::string sprite;
  float fillAmount = 1;
  Flip flip = Flip::Nothing;
  BorderMode leftType = BorderMode::Sliced, topType = BorderMode::Sliced, rightType = BorderMode::Sliced,
             bottomType = BorderMode::Sliced, centerType = BorderMode::Sliced;
};

// Plays the atlas's sprites whose names begin with `prefix`.
class SpriteAnimation : public Component {
 public:
  std::string prefix;
  int framesPerSecond = 30;
  bool loop = true, snap = true;  // snap: each picture in its own size
  int Frames() const { return static_cast<int>(names.size()); }
  void SetPrefix(const std::string& value) { prefix = value, Rebuild(); }
  void Rebuild();
  void Play();      // continues, or restarts when it has ended
  void PlayOnce();  // from the start, ignoring `loop`
  void PlayReverse();
  void Pause() { playing = false; }
  void Rewind();  // restarts the animation
  bool IsPlaying() const { return playing; }
  void Start() override { Rebuild(); }
  void Update() override;

 private:
  void Show();
  std::vector<std::string> names;
  int frame = 0, step = 1;
  float waited = 0;
  bool playing = true, once = false;
};
