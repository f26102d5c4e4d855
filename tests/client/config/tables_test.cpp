/*
 * These tests fill the game's data tables from rows or file bytes and check lookups, failures and
 * the fallback to scripts. Rows are built in memory as script values, so LoadList takes them
 * without a file; Load is checked separately with encoded bytes. A lookup that finds no row asks
 * the static script hooks, which the tests replace with lambdas that log each question. Errors are
 * compared as text through ErrorOf. The reward and product loaders also read singletons, which
 * must be set before the call under test.
 */
#include "client/config/tables.hpp"

#include <gtest/gtest.h>

#include <fstream>

#include "client/config/data_manager.hpp"
#include "client/core/lua_manager.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/protocol/members.hpp"
#include "engine/device/device.hpp"
#include "tests/errors.hpp"

using namespace QmUtils;
using Scripts = HostCallLuaFunctions;

namespace {

// Applies the setters from left to right to a new row of type T, so a later one may overwrite what
// an earlier one set.
template <class T, class... F>
Value RowWith(F... set) {
  auto row = std::make_shared<T>();
  (set(*row), ...);
  return row;
}
Value SceneRow(int id, std::string name) {
  return RowWith<Qm::SceneInfo>([&](auto& row) { row.id = id, row.name = name; });
}

// Returns an empty text if the call succeeds, so comparing with an exact message also proves that
// something was thrown.
std::string ErrorOf(const std::function<void()>& call) {
  try {
    call();
  } catch (const std::exception& error) {
    return error.what();
  }
  return "";
}

}  // namespace

class Tables : public testing::Test {
 protected:
  // The script hooks are static and hold references to locals of a test body. They must not be
  // called after it returns, so this runs after each test, even one that ended early at an ASSERT.
  ~Tables() override { Scripts::Release(); }
};

TEST_F(Tables, TableKeysAreTypedAndAcceptScriptNumbers) {
  ExpectErrors("has key:7");
  DataHash<Qm::SceneInfo> scenes("id");
  ASSERT_TRUE(scenes.LoadList({SceneRow(7, "Pier"), SceneRow(2, "Roof"), SceneRow(7, "Other pier")}));
  EXPECT_EQ(scenes.Count(), 2);  // a repeated key does not count
  EXPECT_EQ(scenes[7]->name, "Pier");
  EXPECT_EQ(scenes[std::int64_t{7}]->name, "Pier");
  EXPECT_EQ(scenes[(std::int64_t{1} << 32) + 2]->name, "Roof");  // only the low 32 bits of a key count
  // A text key is not turned into a number: "7" misses although row 7 exists.
  EXPECT_EQ(ErrorOf([&] { scenes.GetUnit("7"); }), "Qm.SceneInfo has no key : 7");
  std::string order;
  // Rows come back in the order of loading, not sorted: 7 comes before 2.
  for (auto [id, scene] : scenes.GetUnits()) order += scene->name + " ";
  EXPECT_EQ(order, "Pier Roof ");

  DataHash<Qm::ClientConfig> settings("id");
  ASSERT_TRUE(
      settings.LoadList({RowWith<Qm::ClientConfig>([](auto& row) { row.id = "5", row.value = "five"; })}));
  EXPECT_EQ(settings["5"]->value, "five");
  EXPECT_FALSE(settings.ContainsKey(std::int64_t{5}));
}

TEST_F(Tables, MissingRowsAreLookedUpInScripts) {
  std::string asked;
  // Stands in for the scripts: key 9 gets a proper row, key 8 a row of the wrong type, and other
  // keys an empty value, which counts as no row.
  Scripts::LuaHashConfigToCS = [&](std::string type, Value key) {
    asked += type + " " + key.Text() + "; ";
    return key.To<int>() == 9   ? SceneRow(9, "From a script")
           : key.To<int>() == 8 ? RowWith<Qm::StarReward>()
                                : Value();
  };
  Scripts::LuaVectorConfigToCS = [&](std::string type, int index) {
    asked += Format("{0} {1}; ", type, index);
    return index == 2 ? Value(std::int64_t{30}) : Value();
  };
  Scripts::LuaConfigsToDictionary = [](std::string, Value map) {
    // Adds a row under its id.
    map.type->map->set(map.Place(), Value(std::int64_t{4}), SceneRow(4, "Added"));
  };
  DataHash<Qm::SceneInfo> scenes("id");
  EXPECT_EQ(scenes[9]->name, "From a script");
  EXPECT_EQ(scenes.Count(), 0);  // script rows are not cached
  EXPECT_EQ(ErrorOf([&] { scenes[7]; }), "Qm.SceneInfo has no key : 7");
  EXPECT_NE(ErrorOf([&] { scenes[8]; }).find("is no row of Qm.SceneInfo"), std::string::npos);
  // GetUnits takes in the row that the scripts add, and that one stays: the next lookup of 4
  // succeeds without a question, as the log at the end shows.
  EXPECT_EQ(scenes.GetUnits().size(), 1u);
  EXPECT_EQ(scenes[4]->name, "Added");

  DataVector<int> levels;
  // The second element is 2^32 + 20, of which an int table keeps the low 32 bits, 20.
  levels.LoadList({10, std::int64_t{1} << 32 | 20});
  EXPECT_EQ(levels.GetUnit(1), 20);
  EXPECT_EQ(levels.GetUnit(2), 30);
  EXPECT_EQ(ErrorOf([&] { levels.GetUnit(3); }), "data : int32 length < 3");
  EXPECT_EQ(ErrorOf([&] { levels.GetUnit(-1); }), "data : int32 length < -1");
  // The log has no entry for index -1, so a negative index fails before the scripts are asked.
  EXPECT_EQ(asked, "Qm.SceneInfo 9; Qm.SceneInfo 7; Qm.SceneInfo 8; int32 2; int32 3; ");
}

TEST_F(Tables, TablesCanHaveTwoKeysOrGroupRowsByKey) {
  ExpectErrors("has no key : 3");
  auto piece = [](int number, int id) {
    return RowWith<Qm::PicTaskInfo>([&](auto& row) { row.puznum = number, row.id = id; });
  };
  DataDekeyHash<Qm::PicTaskInfo> pieces("puznum", "id");
  // Neither key is unique alone: 1 and 10 both occur twice, but the pairs differ.
  ASSERT_TRUE(pieces.LoadList({piece(1, 10), piece(1, 11), piece(2, 10)}));
  EXPECT_EQ(pieces.GetDictionary(1)->size(), 2u);
  EXPECT_EQ(pieces.GetUnit(std::int64_t{2}, 10)->puznum, 2);
  EXPECT_FALSE(pieces.GetDictionary(3));
  EXPECT_FALSE(pieces.GetUnit(3, 10));
  EXPECT_FALSE(pieces.LoadList({piece(1, 10), piece(1, 10)}));  // each pair of keys must be unique

  DataMultiHash<Qm::PicTaskInfo> groups("puznum");
  ASSERT_TRUE(groups.LoadList({piece(1, 10), piece(1, 11), piece(2, 10)}));
  // Rows of a group keep their order of loading, so index 1 is the row with id 11.
  EXPECT_EQ((*groups.GetUnit(1))[1]->id, 11);
  EXPECT_FALSE(groups.GetUnit(5));
}

TEST_F(Tables, TableFilesNeedAVersionAndCompleteRows) {
  Qm::XlsSceneInfo whole;
  // The first row keeps its default id, so a row with nothing set must survive encoding and count
  // as well.
  whole.datas = {std::make_shared<Qm::SceneInfo>(), std::make_shared<Qm::SceneInfo>()};
  whole.datas[1]->id = 5;
  const std::string rows = whole.Encode();
  DataHash<Qm::SceneInfo> scenes("id");
  EXPECT_TRUE(scenes.Load(Bytes("crc!" + rows)));
  EXPECT_EQ(scenes.Count(), 2);
  // Four bytes and no rows make a valid empty table. Loading it replaces the two earlier rows.
  EXPECT_TRUE(scenes.Load(Bytes("crc!")));
  EXPECT_EQ(scenes.Count(), 0);
  EXPECT_FALSE(scenes.Load(Bytes("crc")));
  // One byte less cuts the last row short, and the whole load is refused.
  EXPECT_FALSE(scenes.Load(Bytes("crc!" + rows.substr(0, rows.size() - 1))));
  EXPECT_FALSE(scenes.LoadInCS(std::string("there/is/none.bytes")));
  DataVector<int> levels;
  EXPECT_TRUE(levels.Load(Bytes("crc!\x08\x07\x08\x09")));
  EXPECT_EQ(levels.GetUnit(1), 9);
}

TEST_F(Tables, FindsTheNextStarRewardAndThePlatformsProducts) {
  DataStarRewardLoader rewards;
  auto reward = [](int id, int stars) {
    return RowWith<Qm::StarReward>([&](auto& row) {
      row.id = id, row.starnum = stars, row.gamemode = Qm::GAMEMODE::SINGLE_GAMEMODE_CLASSIC;
    });
  };
  // Loaded out of order on purpose: the search must go by stars, 3, 6, 9, and not by position.
  ASSERT_TRUE(rewards.LoadList({reward(13, 9), reward(11, 3), reward(12, 6)}));
  struct Case {
    std::vector<int> claimed;
    int stars, next, id;
  };
  // With 11 claimed and 5 stars the next goal is 6 stars, reward 12. An earned but unclaimed
  // reward comes first, as in the first case. Once all are claimed, the last one stays.
  for (auto& [had, stars, next, id] : std::initializer_list<Case>{{{}, 5, 3, 11},
                                                                  {{11}, 5, 6, 12},
                                                                  {{11, 12}, 7, 9, 13},
                                                                  {{11, 12, 13}, 10, 9, 13},
                                                                  {{11}, 2, 3, 11}}) {
    MusicManager::Instance().mGotStarRewards = had;
    int rewardID = 0;
    EXPECT_EQ(rewards.GetNextNeedStar(Qm::GAMEMODE::SINGLE_GAMEMODE_CLASSIC, stars, rewardID), next);
    EXPECT_EQ(rewardID, id);
  }
  // A mode without rewards gives 0 and leaves the output argument alone, so callers must check the
  // result before they use the id.
  int untouched = 7;
  EXPECT_EQ(rewards.GetNextNeedStar(Qm::GAMEMODE::SINGLE_GAMEMODE_VOS, 5, untouched), 0);
  EXPECT_EQ(untouched, 7);

  DataRechargeLoader products("pid");
  std::vector<Value> rows;
  for (int platform : {0, 1, 2})
    rows.push_back(RowWith<Qm::RechargeInfo>(
        [&](auto& row) { row.pid = std::to_string(platform), row.plantform = platform; }));
  // The loader filters rows by platform while loading. A change of _sdk therefore shows only after
  // another LoadList.
  EXPECT_TRUE(products.LoadList(rows) && products.Count() == 1);
  sdkhelper::Instance()._sdk = "taiguo";
  EXPECT_TRUE(products.LoadList(rows) && products.Count() == 2 && products.ContainsKey("2"));
  // The helper is a singleton, so the value would otherwise leak into later tests.
  sdkhelper::Instance()._sdk.clear();
}
