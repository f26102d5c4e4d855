// Packs content/tables into the package's archive of tables, and into the server's files:
// client/ClientConfig.table is named after the rows' type, server/scene.table as the client registers it.
#include "client/core/lua_manager.hpp"
#include "client/core/rc4.hpp"
#include "client/protocol/members.hpp"
#include "engine/data/json.hpp"
#include "engine/data/zip.hpp"
#include "tools/build/build.hpp"
#include "tools/tables/table_text.hpp"

namespace {

// The path starts at the folder above content, so that errors begin with "content/tables/".
TableText ReadTable(const Build& build, const Build::Path& file) {
  return TableText::Read(Build::ReadText(file),
                         file.lexically_relative(build.content.parent_path()).generic_string());
}

// The row's type must have the member, since the result of Find is used unchecked. The cast is
// there because In takes a mutable pointer; the value is only loaded.
int ReadNumber(const Message& row, const char* name) {
  auto* member = row.Members().Find(name);
  return member->type->load(member->In(const_cast<Message*>(&row))).To<int>();
}

void PackTables(Build& build) {
  const auto files = build.Files("tables/client", ".table");
  auto inputs = files;
  // Goes into the copy, not into files: a change of the songs must pack the archive anew, but the
  // loop below would name the entry after the file, "dancesong", and not "DanceSongInfo".
  const auto songs = inputs.emplace_back(build.content / "tables/server/dancesong.table");
  // The key counts as an input as well, so a new key packs the archive again even if no table has
  // changed.
  if (!build.Changed("tables", inputs, Rc4::BuiltInKey())) return;
  ZipWriter archive;
  for (auto& file : files)
    archive.Add("Data/" + file.stem().string() + ".bytes", ReadTable(build, file).Encode());
  archive.Add("Data/DanceSongInfo.bytes", ReadTable(build, songs).Encode());  // the note tester has no server
  build.WriteAsset(LuaManager::kTables, PackArchive(archive.Finish()));
}

void WriteServerTables(Build& build) {
  auto files = build.Files("tables/server", ".table");
  // Client tables that the server needs to check players' choices; the last has the default sound mix.
  for (const char* name : {"RedBag", "SceneWaiting", "VideoSoundSet"})
    files.push_back(build.content / "tables/client" / (std::string(name) + ".table"));
  // Every table has its own entry for changes, so an edit to one leaves the others' files alone.
  for (auto& file : files)
    if (build.Changed("table " + file.stem().string(), {file}))
      build.Release("tables/" + file.stem().string() + ".bytes", ReadTable(build, file).Encode());
}

// Checks the songs' rows against the values that the music was made with.
void CheckSongs(Build& build) {
  const auto index = build.content / "songs/index.json";
  Json::Array songs;
  Build::RunWithErrorPrefix(index, [&] { songs = Json::Parse(Build::Read(index))["songs"].Items(); });
  // "levels/drum/2" is the third level of the drum.
  auto find = [](const Json& song, const std::string& path) {
    const Json* made = &song;
    for (auto part : Split(path, '/')) {
      // A part that is a number picks an item of a list, counted from 0; other parts are names of
      // members. "levels/drum/2" thus goes through "levels" and "drum" to item 2.
      const auto place = ToNumber<std::size_t>(part);
      made = place ? &made->Items().at(*place) : &(*made)[part];
    }
    return made->Int();
  };
  // Compares each row with the songs of the same id and stops at the first difference. Rows
  // without a song in the index, and songs without a row, pass without an error. In a pair, the
  // first text is the table's column and the second the path in the index.
  auto check = [&](const char* name, const std::vector<std::pair<std::string, std::string>>& members) {
    auto table = ReadTable(build, build.content / "tables/server" / (std::string(name) + ".table"));
    for (std::size_t i = 0; i < table.rows.size(); ++i)
      for (auto& song : songs)
        for (auto& [member, made] : members) {
          auto number = [&](const std::string& of) { return ReadNumber(*table.rows[i], of.c_str()); };
          if (number("id") != song["id"].Int() || number(member) == find(song, made)) continue;
          throw std::runtime_error(
              Format("content/tables/server/{0}.table:{1}: '{2}' has the {3} {4}, but was made with {5}",
                     name, table.lines[i], song["name"].Text(), member, number(member), find(song, made)));
        }
  };
  std::vector<std::pair<std::string, std::string>> dances{
      {"bpm", "bpm"}, {"meter", "meter"}, {"duration", "seconds"}};
  // The letters e, n and h stand for the levels 0, 1 and 2, and diff starts again for each mode:
  // "taigu_h_level" is compared with "levels/drum/2". With the three pairs above, that makes 15
  // values for a dance song.
  for (auto [column, mode] :
       {std::pair("jingdian", "classic"), {"jinyue", "falling"}, {"taigu", "drum"}, {"paopao", "bubbles"}})
    for (int diff = 0; const char* letter : {"e", "n", "h"})
      dances.emplace_back(Format("{0}_{1}_level", column, letter), Format("levels/{0}/{1}", mode, diff++));
  check("dancesong", dances);
  check("ksong", {{"bpm", "bpm"}, {"duration", "seconds"}});
}

// The steps are registered while the program's globals are set up. Because of the &&, a step is
// added only if AddStep returned true for the one before.
const bool added = Build::AddStep(Build::Stage::Assets, "tables", PackTables) &&
                   Build::AddStep(Build::Stage::Assets, "server tables", WriteServerTables) &&
                   Build::AddStep(Build::Stage::Check, "songs in tables", CheckSongs);

}  // namespace
