// Tests that a window is redrawn only when something visible has changed.
#include <SDL2/SDL.h>

#include "engine/graphics/particles.hpp"
#include "tests/engine/widgets/interface_fixture.hpp"
#include "tests/hidden_window.hpp"

// The window is a member, so it exists before SetUp and outlasts the whole test.
struct Redrawing : InterfaceTest {
  HiddenWindow window{240, 160};
  void SetUp() override {
    InterfaceTest::SetUp();
    Screen::Open(Screen::Kind::Window, 240, 160);
  }
  // Runs all the frames but asks only once at the end. With three frames, the first ones may still
  // settle an earlier change.
  bool IsFrameKept(int frames = 1) {
    Frame(frames);
    return Screen::WasFrameKept();
  }
};

TEST_F(Redrawing, FollowsEachVisibleChange) {
  auto picture = std::make_shared<Texture>(4, 4);
  auto* image = AddWidget<Image>(camera, "image", {0, 0}, 400, 400);
  image->SetTexture(picture);
  auto* tinted = AddRectangle(camera, "tinted", {200, 0}, 100, 100);
  tinted->SetMaterial(std::make_shared<Material>("widget"));
  auto* list = new Node("list", camera);
  auto* panel = list->Add<Panel>();
  panel->SetClipping(Clipping::Soft);
  AddRectangle(list, "row", {0, 0}, 100, 100);
  const std::uint8_t white[4] = {255, 255, 255, 255};
  // The changes run from top to bottom on the same scene, so their order matters: `tinted` must
  // not be used after the entry that destroys it, and the camera has to be on again before the
  // later entries.
  const std::pair<const char*, std::function<void()>> changes[] = {
      {"a picture is written", [&] { picture->Write(1, 1, 1, 1, white); }},
      {"a material's colour", [&] { tinted->GetMaterial()->color.g = 0.5f; }},
      {"a widget's colour", [&] { image->SetAlpha(0.5f); }},
      {"a place", [&] { image->node->SetLocalPosition({3, 0, 0}); }},
      {"a list scrolls", [&] { panel->SetClipOffset({0, 5}); }},
      {"something goes", [&] { DestroyNow(tinted->node); }},
      {"a camera is off", [&] { camera->Get<Camera>()->SetEnabled(false); }},
      {"a camera is on", [&] { camera->Get<Camera>()->SetEnabled(true); }},
      {"a larger window", [&] { Screen::SetSize(300, 160); }},
      {"the card forgets", [] { Screen::LoseContext(); }},
      {"the window was covered", [] {
         SDL_Event event{.type = SDL_WINDOWEVENT};
         event.window.event = SDL_WINDOWEVENT_EXPOSED;
         SDL_PushEvent(&event);
       }}};
  for (auto& [change, make] : changes) {
    // Stillness is shown first, so that a redraw in the next frame can only come from the change.
    EXPECT_TRUE(IsFrameKept(3)) << "before: " << change;
    make();
    EXPECT_FALSE(IsFrameKept()) << change;
  }
  EXPECT_TRUE(IsFrameKept(3));
}

TEST_F(Redrawing, IsSkippedWhileAnEffectHasNoParticles) {
  AddRectangle(camera, "image", {0, 0}, 400, 400);
  auto* sparks = (new Node("sparks", camera))->Add<ParticleSystem>();
  sparks->loop = false;
  sparks->delay = 1;
  sparks->life = {0.5f, 0.5f};
  sparks->size = {100, 100};
  // Begins anew with the settings above, so the delay of 1 second applies from here.
  sparks->Restart();
  EXPECT_TRUE(IsFrameKept(5)) << "not yet";
  int flying = 0;
  for (int frame = 0, before = 0; frame < 90; ++frame) {
    const bool isKept = IsFrameKept();
    // A frame may be kept only if there are no particles now and there were none in the frame
    // before. The first empty frame must still be drawn, as it removes the last particles from the
    // window.
    EXPECT_EQ(isKept, !sparks->Count() && !before);
    flying += (before = sparks->Count()) > 0;
  }
  // Makes sure that particles did appear, as the loop would also pass with an effect that never
  // starts.
  EXPECT_GT(flying, 15);
}
