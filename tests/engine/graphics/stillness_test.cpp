// Tests that a window is redrawn only when something visible has changed.
#include <SDL2/SDL.h>

#include "engine/graphics/particles.hpp"
#include "tests/engine/widgets/interface_fixture.hpp"
#include "tests/hidden_window.hpp"

struct Stillness : InterfaceTest {
  HiddenWindow window{240, 160};
  void SetUp() override {
    InterfaceTest::SetUp();
    Screen::Open(Screen::Kind::Window, 240, 160);
  }
  bool IsKept(int frames = 1) {
    Frame(frames);
    return Screen::WasFrameKept();
  }
};

TEST_F(Stillness, EndsWithEachVisibleChange) {
  auto picture = std::make_shared<Texture>(4, 4);
  auto* image = Make<Image>(camera, "image", {0, 0}, 400, 400);
  image->SetTexture(picture);
  auto* tinted = MakePlain(camera, "tinted", {200, 0}, 100, 100);
  tinted->SetMaterial(std::make_shared<Material>("widget"));
  auto* list = new Node("list", camera);
  auto* panel = list->Add<Panel>();
  panel->SetClipping(Clipping::Soft);
  MakePlain(list, "row", {0, 0}, 100, 100);
  const std::uint8_t white[4] = {255, 255, 255, 255};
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
    EXPECT_TRUE(IsKept(3)) << "before: " << change;
    make();
    EXPECT_FALSE(IsKept()) << change;
  }
  EXPECT_TRUE(IsKept(3));
}

TEST_F(Stillness, LastsWhileAnEffectHasNoParticles) {
  MakePlain(camera, "image", {0, 0}, 400, 400);
  auto* sparks = (new Node("sparks", camera))->Add<ParticleSystem>();
  sparks->loop = false;
  sparks->delay = 1;
  sparks->life = {0.5f, 0.5f};
  sparks->size = {100, 100};
  sparks->Restart();
  EXPECT_TRUE(IsKept(5)) << "not yet";
  int flying = 0;
  for (int frame = 0, before = 0; frame < 90; ++frame) {
    const bool isKept = IsKept();
    EXPECT_EQ(isKept, !sparks->Count() && !before);
    flying += (before = sparks->Count()) > 0;
  }
  EXPECT_GT(flying, 15);
}
