// Replaces each method that scripts may replace by one that only calls the original: nothing may change.
#include "client/model/items/bag_data_manager.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/shop/shelves/shop_item_info.hpp"
#include "client/shop/shelves/shop_normal.hpp"
#include "client/shop/shelves/shop_window.hpp"
#include "tests/client/karaoke/in_song.hpp"
#include "tests/client/rooms/what_was_won.hpp"
#include "tools/journey/journeys.hpp"
#include "tools/journey/perfect_player.hpp"

namespace {

// The constructor swaps the methods before the test body starts, so the whole journey below runs
// through the wrappers.
struct ReplacedMethods : InSong {
  ReplacedMethods() {
    // The old function is stored in a local before the new one is assigned; looked up at call
    // time, the name would lead back to the wrapper and recurse without end. The varargs and the
    // plain return pass on arguments and results in any number. The chunk also leaves replace
    // behind as a global, which the second pass uses.
    const auto replace = Lua(R"(function replace(class, name)
                                  local before = body(class, name)
                                  class[name] = function(...) return before(...) end
                                end
                                return replace)")
                             .To<std::shared_ptr<ScriptFunction>>();
    // A name is replaced once, however many forms it has, and its first form decides whether it
    // counts as fixed. The class name is evaluated as a Lua expression, so one with a parenthesis
    // is left out.
    for (auto* info : reflect::ClassInfo::All())
      for (auto& [name, forms] : info->methods)
        if (!forms.front()->fixed && info->name.find('(') == std::string::npos) {
          (*replace)(Lua("return " + info->name), std::string(name));
          ++replaced;
        }
    // The second pass covers classes that are global tables. rawget ignores an inherited __index,
    // and the empty table stands in where there is none.
    replaced += Lua(R"(local count = 0
                       for _, class in pairs(_G) do
                         for name, member in pairs(type(class) == 'table' and rawget(class, '__index') or {}) do
                           if type(member) == 'function' then replace(class, name) count = count + 1 end
                         end
                       end
                       return count)")
                    .To<int>();
  }
  int replaced = 0;
};

}  // namespace

TEST_F(ReplacedMethods, DancingSingingShoppingAndTheBagStillWork) {
  // Without this floor, loops that found nothing to replace would let the rest pass with no
  // wrapper in place.
  EXPECT_GT(replaced, 5000);
  constexpr int kDrum = 3;
  OpenARoom(*this);
  DanceARound(*this, kDrum);
  const auto& results = GameRecordManager::Instance().Dance()->baseInfo->results;
  ASSERT_EQ(results.size(), 4u);
  EXPECT_EQ(results[0]->miss, 0);
  Tap("DanceResultWindow/Buttons/OK");
  CloseRewardWindows(*this, "DanceWaitingWindow/Container/TopLeft/Return");
  Tap("DanceWaitingWindow/Container/TopLeft/Return");
  Tap("HallWindow/TopLeft/Back");

  OpenOwnRoom();
  Tap(kRoom + "BottomRight/SelectSong");
  Tap("SingSelectSongWindow/ToggleMale");
  Seconds(1);
  EXPECT_FALSE(WaitFor("SingSelectSongWindow/Scroll View/Grid")->Get<Grid>()->ChildList().empty());
  Tap("SingSelectSongWindow/ButtonClose");
  QueueFirstSong();
  Begin();
  PlayUntil(9);
  Tap(kScreen + "TopLeft/Return");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Tap(kHall + "TopLeft/Back");

  Tap("CommunityWindow/BottomRight/ShopWindow");
  const auto& cells = Qm::UIManager::GetWindow<ShopWindow>()->shopNormal->loopSrollView->itemsList;
  // cells refers to the live list, which can still be empty here; taking its element 0 then would
  // be undefined.
  Until("the shelves", [&] { return !cells.empty(); });
  const Ref<Node> cell = cells[0]->itemObj;
  Tap(PointOf(cell->Find("Buy")));
  Seconds(0.5);
  Tap("ShopWindow/Right/Cart");
  Tap("CartWindow/Right/Board/Pay");
  const int code = cell->Get<ShopItemInfo>()->_ItemData->ID;
  Until("the purchase", [&] { return BagDataManager::Instance().CheckHasItem(code); });
  Tap("ShopWindow/TopLeft/Back");
  Tap("CommunityWindow/BottomRight/BagWindow");
  Tap("BagWindow/Right/Page/Rides");
  Tap("BagWindow/Right/Page/Things/View/Grid/Choice1");
  Until("the ride", [] { return RoleManager::Instance().Self()->MountID() != 0; });
  Tap("BagWindow/TopLeft/Back");
}
