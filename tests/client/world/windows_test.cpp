#include "client/app/application.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/scene_manager.hpp"
#include "tests/client/world/town.hpp"
#include "tools/journey/player.hpp"

// Each window about avatars, with what its callers give it. JOURNEY=FOLDER keeps a picture of each.
TEST(WorldWindows, AllOpenAndClose) {
  const char* pictures = std::getenv("JOURNEY");
  const std::string home = "build/home/world_windows";
  std::filesystem::remove_all(home);
  Application::Start({.package = "build/content/package.zip", .home = home, .draws = pictures != nullptr});
  Player player(pictures ? pictures : "");
  player.WaitFor("LaunchWindow");
  auto mika = Town::Someone(1, "Mika", Gender::Girl);
  RoleManager::Instance().SetSelf(1, "mika");
  RoleManager::Instance().SetSelfData(mika);
  auto& bag = BagDataManager::Instance();
  bag.BagLimit = 9;
  for (int ride : {23001, 23002}) bag.UpdateBagItem({ride, 1});
  bool there = false;
  SceneManager::Instance().ChangeScene("Community", MethodCallback1([&] { there = true; }), 1);
  player.Seconds(0.1);
  player.Shot("loading");
  player.Until("the square", [&] { return there; });
  player.Seconds(0.5);
  const std::vector<std::pair<std::string, Args>> windows{
      {"CommunityWindow", {}},
      {"HallMenuWindow", {}},
      {"MountWindow", {}},
      {"MountSetting", {}},
      {"RoleBoardWindow", {mika}},
      {"RoleDressingWindow", {ItemDataManager::Instance().GetItem(20400)}},
      {"RoleLevelUpWindow", {12, Value(), 300}},
      {"HeartGiftWindow", {std::vector<int>{1}, 20}},
      {"BagWindow", {}},
  };
  for (auto& [name, pars] : windows) {
    EXPECT_TRUE(Qm::UIManager::OpenWindow(name, pars)) << name;
    auto* window = Qm::UIManager::GetWindow(name);
    ASSERT_TRUE(window) << name;
    player.Seconds(0.6);
    EXPECT_TRUE(window->IsOpen()) << name;
    player.Shot(name);
    Qm::UIManager::CloseWindow(name, true);
    player.Seconds(0.4);
  }
  Application::Stop();
  std::filesystem::remove_all(home);
}
