/*
 * Checks that guide pages with a positive time and all wedding lines last at least a second per 16
 * letters.
 */
#include "client/config/data_manager.hpp"
#include "client/config/rows/guides.hpp"
#include "engine/base/text.hpp"
#include "tests/client/ui/stage.hpp"

// Expects the reading speed that tips use.
TEST_F(Stage, TutorialAndWeddingTextsStayLongEnoughToRead) {
  constexpr float kLettersASecond = 16;
  // Fills both places in a text, so that it is measured with a name of 12 letters; 48 letters in
  // all need 3 seconds.
  const std::string longName = "Bartholomäus";
  auto expect = [&](const std::string& words, float seconds) {
    EXPECT_LE(static_cast<float>(Utf16Length(Format(words, longName, longName))) / kLettersASecond, seconds)
        << words;
  };
  for (const auto page : DataManager::Instance()._DanceGuide->GetUnits())
    if (page->time > 0) expect(page->ext, page->time);
  for (const auto line : DataManager::Instance()._weddingPlanningDatas->GetUnits())
    expect(line->talk, line->time1);
}
