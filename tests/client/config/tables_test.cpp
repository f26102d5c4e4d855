#include "client/config/tables.hpp"

#include <gtest/gtest.h>

#include <fstream>

#include "client/config/data_manager.hpp"
#include "client/core/lua_manager.hpp"
#include "client/protocol/members.hpp"
#include "engine/device/device.hpp"

using namespace QmUtils;
using Scripts = HostCallLuaFunctions;

namespace {

template <class T, class... F>
Value RowWith(F... set) {
  auto row = std::make_shared<T>();
  (set(*row), ...);
  return row;
}
Value SceneRow(int id, std::string name) {
  return RowWith<Qm::SceneInfo>([&](auto& row) { row.id = id, row.name = name; });
}

std::string What(const std::function<void()>& call) {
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
  ~Tables() override { Scripts::Release(); }
};

TEST_F(Tables, KeysAreTypedAndTheScriptsNumbersFitThem) {
  DataHash<Qm::SceneInfo> scenes("id");
  ASSERT_TRUE(scenes.LoadList({SceneRow(7, "Pier"), SceneRow(2, "Roof"), SceneRow(7, "Other pier")}));
  EXPECT_EQ(scenes.Count(), 2);  // the first row of a key stays
  EXPECT_EQ(scenes[7]->name, "Pier");
  EXPECT_EQ(scenes[std::int64_t{7}]->name, "Pier");
  EXPECT_EQ(scenes[(std::int64_t{1} << 32) + 2]->name, "Roof");  // only the low bits count
  EXPECT_EQ(What([&] { scenes.GetUnit("7"); }), "Qm.SceneInfo has no key : 7");
  std::string order;
  for (auto [id, scene] : scenes.GetUnits()) order += scene->name + " ";
  EXPECT_EQ(order, "Pier Roof ");

  DataHash<Qm::ClientConfig> settings("id");
  ASSERT_TRUE(
      settings.LoadList({RowWith<Qm::ClientConfig>([](auto& row) { row.id = "5", row.value = "five"; })}));
  EXPECT_EQ(settings["5"]->value, "five");
  EXPECT_FALSE(settings.ContainsKey(std::int64_t{5}));
}
