#include <gtest/gtest.h>

#include "client/core/game.hpp"
#include "client/ui/widgets/ui_label.hpp"
#include "engine/base/time.hpp"
#include "engine/device/device.hpp"
#include "engine/script/script.hpp"
#include "tests/client/world/game.hpp"

namespace {

struct Stopwatch : Component {
  void Update() override {
    lengths.push_back(Time::FrameUnscaled());
    Device::quit = lengths.size() == 20;
  }
  static inline std::vector<float> lengths;
};

}  // namespace

TEST(Application, ChangingTheLanguageSelectsItsFont) {
  SignedIn game;
  GameFonts::MultiFontList = {std::make_shared<Font>(), std::make_shared<Font>()};
  GameFonts::MultiLanguageList = {{0, "en"}, {1, "de"}};
  Script::Run("Game.Instance.VERSION_LANGUAGE = 'DE'", "settings");
  EXPECT_EQ(GameFonts::currentFont, GameFonts::MultiFontList[1]);

  Game::VERSION_LANGUAGE = "en";
  GameFonts::currentFont = nullptr;
  GameFonts::MultiFontList.clear();
  GameFonts::MultiLanguageList.clear();
}

// Shorter frames would make movement in fixed steps stutter.
TEST(Application, NoFrameIsShorterThanTheFrameRateAllows) {
  SignedIn game;
  Time::UseSystemClock();
  Stopwatch::lengths.clear();
  (new Node("Stopwatch"))->Add<Stopwatch>();
  Application::Run();
  for (const float length : std::span(Stopwatch::lengths).subspan(1))
    EXPECT_GE(length, 0.999999f / static_cast<float>(Device::framesPerSecond));
}
