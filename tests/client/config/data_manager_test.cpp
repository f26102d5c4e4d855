/*
 * Checks the client's table registry against tables built from the real content. The build runs
 * once for the suite; each test then gets a fresh game folder with copies of the server tables,
 * and finds the other tables through an added asset source. DataManager appears on first use,
 * after these paths are set, and takes server tables by name. The destructor undoes all this, so a
 * file damaged by one test does not reach the next.
 */
#include "client/config/data_manager.hpp"

#include <gtest/gtest.h>

#include "client/config/client_configs.hpp"
#include "client/core/lua_manager.hpp"
#include "client/protocol/members.hpp"
#include "engine/assets/assets.hpp"
#include "engine/device/device.hpp"
#include "tests/client/game_scripts.hpp"
#include "tests/errors.hpp"
#include "tools/build/build.hpp"

namespace fs = std::filesystem;

// Builds the game's own tables and loads them with its own scripts.
class TableRegistry : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    // A process number can recur, so leftovers of an earlier run are removed first.
    fs::remove_all(folder);
    Build build("content", folder / "build");
    for (auto* step : {"tables", "server tables", "songs in tables"}) build.Run(step);
  }
  static void TearDownTestSuite() { fs::remove_all(folder); }

  TableRegistry() {
    Device::persistentPath = (folder / "game").string();
    Assets::AddSource("built tables", Assets::Folder((folder / "build/assets").string()));
    fs::create_directories(folder / "game/serverfiles");
    // Files in the game's folder carry four characters ahead of the rows. The tests write "crc!"
    // there, and loading accepts it.
    for (auto& file : fs::directory_iterator(folder / "build/server/tables"))
      Build::Write(folder / "game/serverfiles" / file.path().filename(), "crc!" + Build::Read(file.path()));
  }
  ~TableRegistry() override {
    // The singletons go first, while the asset source and the folder they were loaded from still
    // exist.
    Singletons::Clear();
    Assets::RemoveSource("built tables");
    Device::persistentPath = before;
    fs::remove_all(folder / "game");
  }

  GameScripts scripts;
  // Initialized before the constructor's body runs, so it holds the path from before the change.
  const std::string before = Device::persistentPath;
  static inline const fs::path folder = fs::temp_directory_path() / Format("tables_{0}", getpid());
};

TEST_F(TableRegistry, EveryTableLoadsAndHasItsKey) {
  auto& tables = DataManager::Instance();
  EXPECT_EQ(tables._dataLoaders.size(), 18u);
  EXPECT_EQ(tables._serverDataLoaders.size(), 42u);
  for (auto& [name, loaders] : tables._serverDataLoaders) EXPECT_TRUE(tables.LoadServerTable(name)) << name;

  auto loaders = tables._dataLoaders;
  for (auto& [name, more] : tables._serverDataLoaders)
    loaders.insert(loaders.end(), more.begin(), more.end());
  // 61 less the 18 client tables leaves 43 loaders for 42 server files, so one file can feed more
  // than one table.
  EXPECT_EQ(loaders.size(), 61u);
  for (auto& loader : loaders) {
    std::vector<std::string> keys;
    std::size_t rows = 1;  // 1 for tables of other types than the three below
    if (auto* table = dynamic_cast<QmUtils::HashTable*>(loader.get()))
      keys = {table->_mainKey}, rows = table->GetUnits()->size();
    if (auto* table = dynamic_cast<QmUtils::DekeyTable*>(loader.get()))
      keys = {table->_mainKey, table->_key2}, rows = table->GetUnits()->size();
    if (auto* table = dynamic_cast<QmUtils::ListTable*>(loader.get())) rows = table->GetUnits()->size();
    // Exactly this type must be empty: the check fails if another table has no rows, and also if
    // this one gets some.
    EXPECT_EQ(rows == 0, loader->getTypeName() == "Qm.PhotoAnimation") << loader->getTypeName();
    // A key that is not a member of the row type could not index the rows.
    for (auto& key : keys) EXPECT_TRUE(loader->rowType->Find(key)) << loader->getTypeName() << " " << key;
  }
  EXPECT_EQ(tables._windowConfigDatas->GetUnit("LaunchWindow")->templateName, "LD/Install/LaunchWindow");
  EXPECT_EQ(ClientConfigs::Instance().gateways, "http://127.0.0.1:7090/gateway.txt");
  EXPECT_EQ(tables._danceSongDatas->GetUnit(20021)->name, "Paper Boats");
  EXPECT_EQ(tables._starRewardDatas->GetStarRewards(Qm::GAMEMODE::SINGLE_GAMEMODE_CLASSIC)->begin()->first,
            5);
  // Rows can come from a script as well. Members listed under texts are translated, so
  // "ranking_dancing" reads as "Dancing".
  Script::Run(R"(Config['Qm.RankRewardInfo'] = { key = 'id', texts = { 'rankName' },
                                                { id = 6, rankName = 'ranking_dancing' } })",
              "rows of the scripts");
  EXPECT_EQ(tables._rankRewardInfoDatas->GetUnit(6)->rankName, "Dancing");
  EXPECT_EQ(tables._DanceMovie->GetUnits()[0]->uiname, "talk");
}

TEST_F(TableRegistry, ADamagedTableIsEmptiedAndItsFileDeleted) {
  ExpectErrors("Qm.SceneInfo stays empty");
  auto& tables = DataManager::Instance();
  auto file = folder / "game/serverfiles/scene.bytes";
  ASSERT_TRUE(tables.LoadServerTable("scene"));
  // This row is held across the failed load and must stay readable after its table has been
  // emptied.
  auto pier = tables._sceneDatas->GetUnit(1);
  const std::string good = Build::Read(file);

  // Cuts three bytes off the end, so the last row is incomplete.
  Build::Write(file, good.substr(0, good.size() - 3));
  EXPECT_FALSE(tables.LoadServerTable("scene"));
  EXPECT_EQ(tables._sceneDatas->Count(), 0);
  EXPECT_FALSE(fs::exists(file));  // deleted: the next check requests the table again
  EXPECT_EQ(pier->name, "Harbour Stage");
  // The damage stays within one table; the others keep their rows.
  EXPECT_GT(tables._clientConfigs->Count(), 0);

  Qm::SceneInfo changed = *pier;  // the server changes a row while the client runs
  changed.name = "Harbour at Night";
  Qm::XlsSceneInfo whole;
  // The new file holds this one row only and takes the place of the deleted one. Loading it shows
  // that a failed table can recover without a restart.
  whole.datas = {std::make_shared<Qm::SceneInfo>(changed)};
  Build::Write(file, "crc!" + whole.Encode());
  EXPECT_TRUE(tables.LoadServerTable("scene"));
  EXPECT_EQ(tables._sceneDatas->GetUnit(1)->name, "Harbour at Night");
}

TEST_F(TableRegistry, ScriptsCanReadTablesButNoOtherFiles) {
  DataManager::Instance();
  // The file exists and has the usual prefix, so a size of 0 below means that the path was
  // refused, not that the file was missing or damaged.
  Build::Write(folder / "game/secret.bytes", "crc!secret");
  // A call that returns nothing counts as 0 bytes.
  auto size = [](const char* call) {
    return Script::Run("local bytes = " + std::string(call) + " return bytes and #bytes or 0", "test")
        .To<int>();
  };
  EXPECT_GT(size("LuaCallHostFunctions.LoadServerConfigFile('scene.bytes')"), 0);
  EXPECT_EQ(size("LuaCallHostFunctions.LoadServerConfigFile('../secret.bytes')"), 0);
  // Client tables are asked for by bare name, without the extension that server files need.
  EXPECT_GT(size("LuaCallHostFunctions.LoadConfigFile('SceneWaiting')"), 0);
}
