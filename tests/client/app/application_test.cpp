/*
 * Checks how the game's main loop paces and ends, and that a language change made by a script
 * picks the font. Two tests put a small component into the world, run Application::Run to its end
 * and then judge the values that the component gathered. The lists of values are static, so they
 * outlive the component, and each test clears its list before the run.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include <csignal>

#include "client/core/game.hpp"
#include "client/ui/widgets/ui_label.hpp"
#include "engine/base/time.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/device/settings.hpp"
#include "engine/script/script.hpp"
#include "tests/client/world/game.hpp"

namespace {

struct Stopwatch : Component {
  void Update() override {
    lengths.push_back(Time::FrameUnscaled());
    Device::quit = lengths.size() == 20;
  }
  void OnQuit() override { alarm(0); }  // the tests go on
  static inline std::vector<float> lengths;
};

// Ends the game by SIGTERM, and notes how many seconds a script could go on then, and after `World::Quit`.
struct Ending : Component {
  void Update() override {
    Settings::SetInt("SERVERID", 7);
    raise(SIGTERM);
    // alarm(0) cancels the pending alarm and returns the seconds it had left, or 0 when none was
    // set.
    limits.push_back(alarm(0));
  }
  void OnQuit() override {
    limits.push_back(alarm(0));
    settings = *Files::Read(Device::persistentPath + "/settings.json");
  }
  static inline std::vector<unsigned> limits;
  static inline std::string settings;
};

}  // namespace

TEST(Application, ChangingTheLanguageSelectsItsFont) {
  SignedIn game;
  GameFonts::MultiFontList = {std::make_shared<Font>(), std::make_shared<Font>()};
  GameFonts::MultiLanguageList = {{0, "en"}, {1, "de"}};
  // The script sets capitals while the list holds lower case, so the match must ignore case; index
  // 1 selects the second font.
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
  // The first frame is left out, since no earlier frame of this run precedes it. The factor just
  // below 1 leaves room for float rounding.
  for (const float length : std::span(Stopwatch::lengths).subspan(1))
    EXPECT_GE(length, 0.999999f / static_cast<float>(Device::framesPerSecond));
}

TEST(Application, NoScriptKeepsTheGameFromEnding) {
  const auto before = std::signal(SIGTERM, [](int) { Device::quit = true; });  // closes the window
  SignedIn game;
  Ending::limits.clear();
  (new Node("Ending"))->Add<Ending>();
  Application::Run();
  std::signal(SIGTERM, before);
  EXPECT_EQ(Ending::limits.size(), 2u);
  // The range is 1 to 19 seconds, so a 0, meaning no alarm at all, fails.
  for (const unsigned limit : Ending::limits) EXPECT_NEAR(limit, 10, 9);
  EXPECT_NE(Ending::settings.find("\"SERVERID\": 7"), std::string::npos) << "they are saved before";
}
