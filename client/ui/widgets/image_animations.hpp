#pragma once
#include "client/core/lua_behaviour.hpp"
#include "engine/base/held.hpp"
#include "engine/graphics/renderer.hpp"
#include "engine/widgets/image.hpp"

// For images stored in two files: colours, and an opacity mask.
class UITextureAlpha : public LuaBehaviour {
 public:
  Held<Texture> m_AlphaTex;
  void SetAlphaTexture(std::shared_ptr<Texture> tex);
  void Wake() override;

 private:
  Ref<Image> image;
};

// Plays numbered images and masks: "Badge/star_{0:D3}.png". Next to an Image and its UITextureAlpha.
class ImageAnimation : public LuaBehaviour {
 public:
  static void rebuild(Image* image, std::string namefix, std::string alphafix, float delay);
  static void Stop(Image* image);  // stops at the first picture
  void play() { playing = true; }
  void pause() { playing = false; }
  void reset();

  void Update() override;
  void OnPause(bool paused) override;

 private:
  void Load(const std::string& names, const std::string& masks);
  void Show(int frame);
  std::string loaded;
  std::vector<std::shared_ptr<Texture>> pictures, masks;
  float delay = 0.2f, time = 0, changed = 0;
  int frame = 0;
  bool playing = false, ignoreNext = false;
};

// Plays textures that the template lists. Pauses while hidden.
class TextureFrames : public LuaBehaviour {
 public:
  void Start() override;
  void OnEnable() override;

 protected:
  virtual std::size_t Count() const = 0;
  virtual void Show(std::size_t frame) = 0;
  virtual float FrameDuration(std::size_t frame) const = 0;
  virtual float FirstDelay() const { return 0; }

 private:
  Routine Play();
  std::size_t next = 0;
  bool started = false;
};

class UITextureAnimation : public TextureFrames {
 public:
  std::vector<std::shared_ptr<Texture>> textures, alphas;
  float frameRate = 1;
  void Start() override;

 protected:
  std::size_t Count() const override { return textures.size(); }
  void Show(std::size_t frame) override;
  float FrameDuration(std::size_t) const override { return 1 / frameRate; }
};

// A UITextureAnimation with a time for each picture.
class UITextureAnimation2 : public UITextureAnimation {
 public:
  std::vector<float> showTimes;
  float firstDelay = 0;

 protected:
  float FrameDuration(std::size_t frame) const override { return showTimes.at(frame); }
  float FirstDelay() const override { return firstDelay; }
};

// Plays textures on a 3D object.
class TextureAnimation : public TextureFrames {
 public:
  std::vector<std::shared_ptr<Texture>> texures;
  float frameRate = 1;

 protected:
  std::size_t Count() const override { return texures.size(); }
  void Show(std::size_t frame) override;
  float FrameDuration(std::size_t) const override { return 1 / frameRate; }
};

class TextureAnimationWithAlpha : public TextureAnimation {
 public:
  std::vector<std::shared_ptr<Texture>> alphas;

 protected:
  void Show(std::size_t frame) override;
};
