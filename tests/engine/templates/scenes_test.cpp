/*
 * Checks that scenes load both at once and in steps, with markup served from memory. The calls
 * request a load and World::Frame carries it out, so results are checked after a frame. Sources
 * and world are shared, so the first test removes both at its end.
 */
#include "engine/templates/scenes.hpp"

#include <gtest/gtest.h>

#include "engine/objects/world.hpp"
#include "tests/errors.hpp"

TEST(Scenes, LoadAtOnceAndStepByStep) {
  ExpectErrors("no scene None");
  Assets::AddSource("scenes test", [](std::string_view path) -> std::optional<std::string> {
    if (path != "Town.scene" && path != "Hall.scene") return std::nullopt;
    // Four letters of the path name the outer object: Town.scene gives Town with Gate inside, and
    // Sky, hence two roots.
    return "<scene><object name=\"" + std::string(path.substr(0, 4)) +
           "\"><object name=\"Gate\"/></object><object name=\"Sky\"/></scene>";
  });
  Scenes::Load("Town");
  EXPECT_TRUE(Scenes::IsLoading());
  World::Frame(0.1);
  ASSERT_TRUE(World::Find("/Town/Gate"));
  EXPECT_EQ(World::FindScene("Town")->Roots().size(), 2u);
  EXPECT_FALSE(Scenes::IsLoading());

  auto hall = Scenes::LoadStepwise("Hall", true);
  // before holds the progress after the previous frame, so a step backwards would fail.
  for (float before = 0; !hall->IsDone(); before = hall->Progress()) {
    World::Frame(0.1);
    EXPECT_GE(hall->Progress(), before);
  }
  EXPECT_TRUE(World::Find("/Hall/Gate"));
  EXPECT_TRUE(World::Find("/Town/Gate")) << "it came beside the other one";

  auto none = Scenes::LoadStepwise("None");
  for (int i = 0; i < 3; ++i) World::Frame(0.1);
  EXPECT_TRUE(none->IsDone());
  EXPECT_FALSE(none->Error().empty());
  EXPECT_TRUE(World::Find("/Town")) << "what cannot be loaded changes nothing";
  Assets::RemoveSource("scenes test");
  World::Clear();
}

TEST(Scenes, StopLoadingWhenLoadsAreCancelled) {  // loading the missing scene would throw
  Scenes::Load("Gone");
  World::Clear();
  Scenes::CancelLoads();
  World::Frame(0.1);
  EXPECT_FALSE(Scenes::IsLoading());
}
