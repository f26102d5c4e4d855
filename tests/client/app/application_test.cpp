#include <gtest/gtest.h>

#include "client/core/game.hpp"
#include "client/ui/widgets/ui_label.hpp"
#include "engine/script/script.hpp"
#include "tests/client/world/game.hpp"

TEST(Application, ALanguageChoosesItsFont) {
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
