#include "client/model/items/bag_data_manager.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "tests/client/world/game.hpp"

// Each window about avatars, with what its callers give it.
TEST(WorldWindows, AllOpenAndClose) {
  SignedIn game;
  auto& bag = BagDataManager::Instance();
  bag.BagLimit = 9;
  for (int ride : {23001, 23002}) bag.UpdateBagItem({ride, 1});
  game.Enter("Community");
  const std::vector<std::pair<std::string, Args>> windows{
      {"CommunityWindow", {}},
      {"HallMenuWindow", {}},
      {"MountWindow", {}},
      {"MountSetting", {}},
      {"RoleBoardWindow", {game.mika}},
      {"RoleDressingWindow", {ItemDataManager::Instance().GetItem(20400)}},
      {"RoleLevelUpWindow", {12, Value(), 300}},
      {"HeartGiftWindow", {std::vector<int>{1}, 20}},
      {"BagWindow", {}},
  };
  for (auto& [name, pars] : windows) {
    EXPECT_TRUE(Qm::UIManager::OpenWindow(name, pars)) << name;
    auto* window = Qm::UIManager::GetWindow(name);
    ASSERT_TRUE(window) << name;
    game.player.Seconds(0.6);
    EXPECT_TRUE(window->IsOpen()) << name;
    game.player.Shot(name);
    Qm::UIManager::CloseWindow(name, true);
    game.player.Seconds(0.4);
  }
}
