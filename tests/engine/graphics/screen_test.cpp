/*
 * Opens real but hidden windows and checks their size, the colours that arrive in them and the
 * renewal of graphics data after a long pause. Colours are read straight from OpenGL as well as
 * through Screen::Shot, so an error in either path is noticed. The simulated card works through
 * environment variables and SDL attributes, which have to be in place before a window is created.
 */
#include <SDL2/SDL.h>
#include <epoxy/gl.h>
#include <gtest/gtest.h>

#include "engine/base/time.hpp"
#include "engine/graphics/camera.hpp"
#include "engine/objects/world.hpp"
#include "tests/hidden_window.hpp"

namespace {

constexpr int kWidth = 64, kHeight = 48;
using Colour = std::array<std::uint8_t, 4>;
// The middle channel comes from 0.5 * 255 = 127.5, rounded up to 128.
constexpr Colour kOrange{255, 128, 0, 255};

// Simulates a graphics card; with `samples`, its driver forces multisampling on every window.
struct SimulatedGraphicsCard {
  // The variables are set before SDL starts its video part, which reads them, and the attributes
  // after it, as SDL accepts them only then.
  SimulatedGraphicsCard(const char* driver, int samples) {
    setenv("force_gl_renderer", "Card", true);
    setenv("GALLIUM_DRIVER", driver, true);
    setenv("SDL_VIDEODRIVER", "offscreen", true);
    SDL_InitSubSystem(SDL_INIT_VIDEO);
    SDL_GL_SetAttribute(SDL_GL_MULTISAMPLEBUFFERS, samples > 0);
    SDL_GL_SetAttribute(SDL_GL_MULTISAMPLESAMPLES, samples);
  }
  ~SimulatedGraphicsCard() {
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
    unsetenv("GALLIUM_DRIVER");
    unsetenv("force_gl_renderer");
  }
};

Colour ReadMiddlePixel() {
  Colour colour{};
  glReadPixels(kWidth / 2, kHeight / 2, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, colour.data());
  return colour;
}

}  // namespace

TEST(ScreenTest, AWindowFitsOnTheDesktop) {
  SDL_Rect desk{};
  {
    // An open window is needed before SDL can tell the desktop's size. It closes with this block,
    // before the large one opens.
    HiddenWindow small(160, 90);
    ASSERT_EQ(SDL_GetDisplayUsableBounds(0, &desk), 0);
    EXPECT_EQ(Screen::Width(), 160);
  }
  HiddenWindow large(desk.w * 2, desk.h);
  EXPECT_EQ(Screen::Width(), desk.w);
  // The width had to be halved to fit, so the height is halved too.
  EXPECT_EQ(Screen::Height(), desk.h / 2);  // the window keeps its aspect ratio
}

TEST(ScreenTest, AWindowShowsThePictureWithAnyDriver) {
  for (auto [driver, samples] : {std::pair("llvmpipe", 0), {"llvmpipe", 4}, {"softpipe", 0}}) {
    // Declared before the window, so that the window is closed before the card shuts SDL's video
    // part down.
    const SimulatedGraphicsCard card(driver, samples);
    HiddenWindow window(kWidth, kHeight);
    glClear(GL_COLOR_BUFFER_BIT);  // the card's memory may still hold the previous window
    auto* camera = (new Node("Camera"))->Add<Camera>();
    camera->clear = CameraClear::Color;
    camera->background = Color(1, 0.5f, 0);
    World::Frame(0.1);
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
    EXPECT_EQ(ReadMiddlePixel(), kOrange) << driver << " " << samples;
    const Picture shot = Screen::Shot();
    EXPECT_TRUE(std::ranges::equal(std::span(shot.At(0, 0), 4), kOrange)) << driver << " " << samples;
    World::Clear();
  }
}

// Draws to an sRGB surface, as a test cannot open an sRGB window.
TEST(ScreenTest, ColoursAreNotGammaEncodedTwice) {
  HiddenWindow window(kWidth, kHeight);
  for (bool lost : {false, true}) {
    if (lost) Screen::LoseContext();
    GLuint surface = 0, frame = 0;
    glGenRenderbuffers(1, &surface);
    glBindRenderbuffer(GL_RENDERBUFFER, surface);
    glRenderbufferStorage(GL_RENDERBUFFER, GL_SRGB8_ALPHA8, kWidth, kHeight);
    glGenFramebuffers(1, &frame);
    glBindFramebuffer(GL_FRAMEBUFFER, frame);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, surface);
    glClearColor(1, 0.5f, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT);
    // If OpenGL encoded the colour for the sRGB surface, 0.5 would be stored as about 188 instead
    // of 128. The second pass checks that a new context is set up in the same way.
    EXPECT_EQ(ReadMiddlePixel(), kOrange) << "lost: " << lost;
  }
}

TEST(ScreenTest, GraphicsDataIsUploadedAgainAfterTheComputerSlept) {
  HiddenWindow window(kWidth, kHeight);
  auto framesLose = [](double seconds) {
    const unsigned before = Screen::ContextGeneration();
    Time::Turn(seconds);
    for (int frame = 0; frame < 3; ++frame) World::Frame(0.1);
    return Screen::ContextGeneration() - before;
  };
  EXPECT_EQ(framesLose(0.1), 0u);
  // The long gap costs one context over three frames, so it is noticed once and not again in each
  // frame.
  EXPECT_EQ(framesLose(3600), 1u);
  EXPECT_EQ(framesLose(0.5), 0u) << "a frame that took long";
  Time::UseSystemClock();
}
