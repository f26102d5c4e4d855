#include "benchmarks/bench.hpp"
#include "client/config/data_manager.hpp"
#include "client/core/lua_manager.hpp"
#include "engine/assets/assets.hpp"
#include "engine/device/device.hpp"
#include "engine/script/script.hpp"
#include "tools/build/build.hpp"

namespace {

// Builds the game's tables and scripts in a temporary folder, and starts the scripts.
struct BuiltTables {
  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() / Format("tables_bench_{0}", getpid());
  BuiltTables() {
    Build build("content", folder);
    for (auto* step : {"scripts", "tables"}) build.Run(step);
    Device::persistentPath = (folder / "game").string();
    Assets::AddSource("built tables", Assets::Folder((folder / "assets").string()));
    LuaManager::Instance().Init("'Lua.Main'");
  }
  ~BuiltTables() {
    Assets::RemoveSource("built tables");
    Singletons::Clear();
    HostCallLuaFunctions::Release();
    Script::Stop();
    std::filesystem::remove_all(folder);
  }
};

}  // namespace

// Measures the time to load all tables. Returns the fastest of 5 rounds.
BENCH(tables_load, "ms") {
  BuiltTables built;
  auto& tables = DataManager::Instance();
  return 1000 * SecondsOf([&] { tables.Load(); });
}

// Measures the mean time to find a row by id in a table of 5,000 rows.
BENCH(table_lookup, "ns") {
  QmUtils::DataHash<Qm::SceneInfo> scenes("id");
  std::vector<Value> rows;
  for (int i = 0; i < 5000; ++i) {
    auto scene = std::make_shared<Qm::SceneInfo>();
    scene->id = i * 7;
    rows.emplace_back(scene);
  }
  scenes.LoadList(rows);
  int id = 0;
  return Nanoseconds([&] { id = scenes.GetUnit(id)->id + 7 < 35000 ? id + 7 : 0; });
}
