/*
 * Loads seven red packet sizes into the send window, scrolls its grid to the end and checks that
 * the last size can be picked.
 */
#include "client/config/data_manager.hpp"
#include "client/config/rows/presentation.hpp"
#include "engine/widgets/scroll_view.hpp"
#include "engine/widgets/widgets.hpp"
#include "tests/client/playing.hpp"

TEST_F(Playing, RedPacketSizesThatDoNotFitCanBeScrolledTo) {
  constexpr int kKnown = 4, kChoices = 7;
  const std::string form = "HongBaoSendWindow/mask/";
  std::vector<Value> rows;
  for (int id = 1; id <= kChoices; ++id) {
    auto row = std::make_shared<Qm::RedBag>();
    // All three fields equal the id, so the number shown after the tap tells which row was picked.
    row->id = row->value = row->num = id;
    rows.push_back(ToValue(std::move(row)));
    if (id > kKnown) Lua("GlobalConfig.Add { HONGBAO_LEVEL_" + std::to_string(id) + " = 1 }");
  }
  DataManager::Instance()._RedBag_info->LoadList(rows);
  Open("HongBaoSendWindow");
  Seconds(0.5);
  Shot("seven");
  WaitFor(form + "Grid")->Get<ScrollView>()->SetPosition(0, 1);
  // Index 6 counts from zero, so it is id 7.
  Tap(form + "Grid/2/6");
  EXPECT_EQ(Text(form + "Num"), "7");
  Shot("the_seventh");
}
