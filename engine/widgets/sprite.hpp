#pragma once
#include "engine/widgets/atlas.hpp"
#include "engine/widgets/widget.hpp"

ENUM(BorderMode, Invisible, Sliced, Tiled);
ENUM(FillDirection, Horizontal, Vertical, Radial90, Radial180, Radial360);
ENUM(Flip, Nothing, Horizontally, Vertically, Both);

// A picture of an atlas. Pictures with borders are stretched in nine parts.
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
  // How parts of a picture with borders are drawn.
  void SetRightBorder(BorderMode mode) { rightType = mode, MarkChanged(); }
  bool pixelSnap = false;  // to whole pixels of the screen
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

// Runs through the sprites of the atlas whose names begin with a prefix.
class SpriteAnimation : public Component {
 public:
  std::string prefix;
  int framesPerSecond = 30;
  bool loop = true, snap = true;  // snap: each picture in its own size
  int Frames() const { return static_cast<int>(names.size()); }
  void SetPrefix(const std::string& value) { prefix = value, Rebuild(); }
  void Rebuild();
  void Play();      // on from where it is, from the start when it has ended
  void PlayOnce();  // from the start, whatever `loop` says
  void PlayReverse();
  void Pause() { playing = false; }
  void Rewind();  // to the first picture, playing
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
