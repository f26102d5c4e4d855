// Packs content/scripts into the package's archive: every file under "Lua/", and "Lua/All.lua", which
// requires all but Main sorted by path, so that a new file needs no entry anywhere.
#include "client/core/lua_manager.hpp"
#include "client/core/rc4.hpp"
#include "engine/base/text.hpp"
#include "engine/data/json.hpp"
#include "engine/data/rc4.hpp"
#include "engine/data/zip.hpp"
#include "tools/build/build.hpp"

namespace {

void PackScripts(Build& build) {
  auto files = build.Files("scripts", ".lua");
  if (!build.Changed("scripts", files, Rc4::BuiltInKey())) return;
  ZipWriter archive;
  std::string all = "-- Every script of the game.\n";
  for (auto& file : files) {
    const std::string path =
        file.lexically_relative(build.content / "scripts").replace_extension().generic_string();
    const std::string name = Replace(path, "/", ".");  // folders may be called "Mia's town.v2"
    archive.Add("Lua/" + Replace(name, ".", "/") + ".lua", Build::ReadText(file));
    if (name != "Main") all += "require [=[Lua." + name + "]=]\n";
  }
  archive.Add("Lua/All.lua", all);
  build.WriteAsset(LuaManager::kScripts, PackArchive(archive.Finish()));
}

void WriteSettings(Build& build) {
  auto file = build.content / "settings.json";
  if (!build.Changed("settings", {file}, Rc4::BuiltInKey())) return;
  Build::RunWithErrorPrefix(file, [&] {
    build.WriteAsset("setting.txt", Rc4Text(Json::Parse(Build::Read(file)).Write(), Rc4::BuiltInKey()));
  });
}

const bool added = Build::AddStep(Build::Stage::Assets, "scripts", PackScripts) &&
                   Build::AddStep(Build::Stage::Assets, "settings", WriteSettings);

}  // namespace
