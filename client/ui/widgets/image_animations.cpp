/*
 * Plays lists of textures as frame animations, some with a mask beside each picture.
 * ImageAnimation loads its frames by numbered name and steps them in Update on unscaled time. The
 * classes built on TextureFrames take ready lists and step them in an endless routine, which
 * OnEnable starts again; their Show methods differ in where the textures go. UITextureAlpha hands
 * a mask to the picture on its node.
 */
#include "client/ui/widgets/image_animations.hpp"

#include "client/core/path_manager.hpp"

CLASS(UITextureAlpha, LuaBehaviour);
FIELDS(UITextureAlpha, m_AlphaTex);
MAY_BE_NONE(UITextureAlpha, SetAlphaTexture, tex);
CLASS(ImageAnimation, LuaBehaviour);
METHODS(ImageAnimation, play, pause);
MAY_BE_NONE(ImageAnimation, rebuild, image);
MAY_BE_NONE(ImageAnimation, Stop, image);
CLASS(UITextureAnimation, LuaBehaviour);
FIELDS(UITextureAnimation, textures, alphas, frameRate);
CLASS(UITextureAnimation2, UITextureAnimation);
FIELDS(UITextureAnimation2, showTimes, firstDelay);
CLASS(TextureAnimation, LuaBehaviour);
FIELDS(TextureAnimation, texures, frameRate);
CLASS(TextureAnimationWithAlpha, TextureAnimation);
FIELDS(TextureAnimationWithAlpha, alphas);

void UITextureAlpha::Wake() {
  LuaBehaviour::Wake();
  image = node->Get<Image>();
  if (image && m_AlphaTex) image->SetMask(m_AlphaTex);
}

void UITextureAlpha::SetAlphaTexture(std::shared_ptr<Texture> tex) {
  SCRIPTED(UITextureAlpha, SetAlphaTexture, tex);
  // A call may come before Wake has looked for the picture.
  if (!image) image = node->Get<Image>();
  if (!image) return LogError("UITextureAlpha at " + node->Path() + " has no picture");
  m_AlphaTex = tex;
  image->SetMask(tex);
}

void ImageAnimation::rebuild(Image* image, std::string namefix, std::string alphafix, float delay) {
  SCRIPTED_STATIC(ImageAnimation, rebuild, image, namefix, alphafix, delay);
  if (!image) return;
  auto* animation = image->node->GetOrAdd<ImageAnimation>();
  animation->delay = delay;
  // A repeated name reuses the loaded frames and masks; an empty one clears the lists.
  if (namefix != animation->loaded || namefix.empty()) animation->Load(namefix, alphafix);
  animation->reset();
  animation->Show(0);
  animation->play();
}

void ImageAnimation::Load(const std::string& names, const std::string& maskNames) {
  constexpr int kMost = 100;
  loaded = names;
  pictures.clear();
  masks.clear();
  if (names.empty()) return;
  auto load = [](const std::string& name, int i) {
    return Assets::Find<Texture>(PathManager::Instance().GetUIPrefabPath(Format(name, i)));
  };
  // Numbering starts at 0 and ends at the first gap. A missing mask still takes its place in the
  // list, so `masks` stays as long as `pictures` and shares its index.
  for (int i = 0; i < kMost; ++i) {
    auto picture = load(names, i);
    if (!picture) break;
    pictures.push_back(picture);
    masks.push_back(load(maskNames, i));
  }
}

void ImageAnimation::Stop(Image* image) {
  SCRIPTED_STATIC(ImageAnimation, Stop, image);
  const auto animation = image ? image->node->Get<ImageAnimation>() : nullptr;
  if (!animation) return;
  animation->reset();
  animation->pause();
  animation->Show(0);
}

void ImageAnimation::reset() {
  SCRIPTED(ImageAnimation, reset);
  time = changed = 0;
  frame = 0;
}

void ImageAnimation::Show(int next) {
  const auto image = node->Get<Image>();
  const auto mask = node->Get<UITextureAlpha>();
  if (!image || !mask || next >= std::ssize(pictures)) return;
  frame = next;
  image->SetTexture(pictures[static_cast<std::size_t>(next)]);
  mask->SetAlphaTexture(masks.at(static_cast<std::size_t>(next)));
}

void ImageAnimation::Update() {
  if (!playing) return;
  if (pictures.empty()) return pause();
  // The frame after a pause could count the whole pause, so its time is left out.
  time += std::exchange(ignoreNext, false) ? 0 : Time::FrameUnscaled();
  if (time < changed + delay) return;
  // One step at most is taken per frame and the excess is dropped: with a delay of 0.1, a frame of
  // 0.25 moves on by one picture.
  changed = time;
  Show((frame + 1) % static_cast<int>(pictures.size()));
}

void ImageAnimation::OnPause(bool /*paused*/) { ignoreNext = true; }

void TextureFrames::Start() {
  started = true;
  if (Count())
    Run(Play());
  else
    Destroy(this);
}

void TextureFrames::OnEnable() {
  // OnEnable can come before Start; the flag prevents two routines at once. `next` is kept, so a
  // restarted routine goes on from there.
  if (started) Run(Play());
}

Routine TextureFrames::Play() {
  if (!next && FirstDelay() > 0) co_await Seconds(FirstDelay());
  for (;;) {
    while (!Count()) co_await NextFrame();  // scripts may change the list
    // The list may have shrunk since the last step: a `next` of 5 with 3 textures left gives frame
    // 2.
    const std::size_t frame = next % Count();
    next = (frame + 1) % Count();
    Show(frame);
    co_await Seconds(FrameDuration(frame));
  }
}

void UITextureAnimation::Start() {
  if (node->Get<Image>() && node->Get<UITextureAlpha>())
    TextureFrames::Start();
  else
    Destroy(this);
}

void UITextureAnimation::Show(std::size_t frame) {
  node->Need<Image>()->SetTexture(textures[frame]);
  // `alphas` needs an entry for each texture, as at() throws past its end.
  node->Need<UITextureAlpha>()->SetAlphaTexture(alphas.at(frame));
}

void TextureAnimation::Show(std::size_t frame) { node->Need<Renderer>()->SetMainTexture(texures[frame]); }

void TextureAnimationWithAlpha::Show(std::size_t frame) {
  TextureAnimation::Show(frame);
  node->Need<Renderer>()->OwnMaterial()->SetTexture("_AlphaTex", alphas.at(frame));
}
