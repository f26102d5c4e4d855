// Tests that a bad edit of a table is refused, with the file, the line and the column.
#include "tools/tables/rules.hpp"

#include <gtest/gtest.h>

#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "tests/client/game_scripts.hpp"

namespace {

namespace fs = std::filesystem;

// Each edit changes one table in a scratch copy of the content, runs Rules::Check and looks for
// `error` in what it throws. The table is restored afterwards, so one Build serves all the edits
// and each is judged alone.
TEST(TableRules, RefuseInvalidNumbersNamesAndRows) {
  // Only the first match of `before` is replaced, so it must hold enough of a row to be found in
  // the right place: the newline in "\n4 " ties the 4 to the start of a line. The `error`
  // "nothing" means that the edit must be accepted.
  const struct {
    std::string table, before, after, error;  // an empty `before` removes all rows
  } edits[] = {
      {"server/invitetask", "", "", "nothing"},
      {"server/giftcode", "1   LANTERNS", "1   KITES", "nothing"},
      {"server/guildlevellist", "2000   35 ", "2000   99 ", "nothing"},
      // Edits with invalid numbers
      {"server/wawarewardinfo", "100    100051", "100    0", ":5: 'malerewardid' is 0, but 1 is the least"},
      {"server/dailysign", "120  1 ", "0    1 ", ":5: 'cnt' is 0, but 'male_rewardid' names Gold"},
      {"server/heartgift", "200    40", "-1     40",
       ":5: 'count' is -1, but 'itemcode' names Gold: say how much"},
      {"server/shenmishop", "1000       67", "-50        67", ":6: 'moneycost' is -50, but 0 is the least"},
      {"server/rankreward", "rank2 = 10", "rank2 = 3", ":24: 'rank2' is 3, but 'rank1' is 4"},
      {"server/friendtask", "\n4 ", "\n5 ", ":8: 'id' is 5, but 4 is the most"},
      {"client/RedBag", "1    10   5", "11   10   5", ":5: 'max' is 10, but 'min' is 11"},
      {"server/charmlevellist", "\n\n", "\n\n0  ", "charmlevellist.table:4: 0 fills no level"},
      // Edits with unknown names
      {"server/exchangeshop", "1       21053", "1       21099",
       ":7: 'cid' names the thing 21099, which is not there"},
      {"server/friendgift", "25003         25003", "700001        25003",
       ":5: 'malerewardid' names Gold, but"},
      {"server/claw", "1   26001", "1   25001", ":5: 'item_id' names content/world/wawaji/25001.prefab"},
      {"server/badge", "\n46 ", "\n99 ", "'badgeid' names BadgeTasks[99], which no script has"},
      {"server/sevenday", "title = menu_dance", "title = kite", "'title' names the picture 'kite'"},
      {"server/chat", "#0d6f68", "lagoon", ":7: 'color' names lagoon, but a colour is written #rrggbb"},
      {"server/ksong", "[20021]", "[7]", ":4: 'id' names content/songs/music/7.mp3"},
      {"server/loadingbg", "loading_0.png", "loading_0.jpg",
       ":5: 'icon' names loading_0.jpg, which is built as loading_0.png: write that"},
      {"client/SceneWaiting", "  harbour_stage  harbour", "  lighthouse  harbour",
       ":5: 'model' names content/scenes/lighthouse.scene"},
      {"client/RedBag", "\n4 ", "\n5 ",
       "'id' names GlobalConfig.values.HONGBAO_LEVEL_5, which no script has"},
      {"client/WeddingPlanning", "m_jinchang", "m_juggles",
       ":7: 'maleanim' names the gesture 'm_juggles', which no figure knows"},
      {"client/Weddingnpc", "20290", "25001", "names Rose, which nobody can put on"},
      // Edits that break rules between rows or lists
      {"server/guildgift", "true, false  ", "true  ", ":5: 'always' and 'dataid' differ in length"},
      {"server/giftcode", "2   ENCORE", "2   Lanterns", ":7: line 6 has the same 'code'"},
      {"server/dailysign", "\n2 ", "\n99 ", "'id' counts from 1, but there is no 2"},
      {"server/scene", "\n200 ", "\n202 ", "there is no 'id' 200, which the game needs"},
      {"server/ksong", "", "", "ksong.table: it needs 1 rows at least"},
      {"server/petlevellist", "", "", "petlevellist.table: it needs a number at least"},
  };
  const GameScripts scripts;
  const fs::path folder = Device::persistentPath + "/rules", content = folder / "content";
  fs::create_directories(content);
  // The target is absolute, because a relative one would be looked up from the folder that holds
  // the link.
  fs::create_directory_symlink(fs::absolute("client"), folder / "client");
  // Only the tables are copied, since the edits write to them: through a link they would change
  // the real files.
  for (auto& part : fs::directory_iterator(fs::absolute("content")))
    if (part.path().filename() == "tables")
      fs::copy(part.path(), content / "tables", fs::copy_options::recursive);
    else
      fs::create_symlink(part.path(), content / part.path().filename());
  const Build build(content, fs::absolute("build/content"));
  for (auto& [table, before, after, error] : edits) {
    const std::string file = (content / "tables" / (table + ".table")).string(), text = *Files::Read(file);
    // With an empty `before` the file is cut at its first blank line, and only the part above it
    // remains.
    const auto at = before.empty() ? text.find("\n\n") : text.find(before);
    // A table that does not hold the text ends the whole test here, since the offsets below would
    // be meaningless.
    ASSERT_NE(at, text.npos) << before;
    Files::Write(file, text.substr(0, at) + after + (before.empty() ? "" : text.substr(at + before.size())));
    // Stays so when the check accepts the edit, which lets accepted and refused edits share the
    // comparison below.
    std::string told = "nothing";
    try {
      Rules::Check(build);
    } catch (const std::exception& refusal) {
      told = refusal.what();
    }
    // Searches rather than compares, as the message may have a path before the fragment and more
    // detail after it.
    EXPECT_NE(told.find(error), told.npos) << error << "\nbut: " << told;
    // EXPECT_NE goes on after a failure, so the table is put back in either case. Some tables are
    // edited twice, such as client/RedBag, and the second edit must not meet the first one's
    // error.
    Files::Write(file, text);
  }
}

}  // namespace
