// Items, prices and tuning values are set in scripts only; the server gets them as one file.
#include "client/config/rows/catalogue.hpp"

#include "client/config/rows/presentation.hpp"
#include "client/core/lua_manager.hpp"
#include "engine/assets/assets.hpp"
#include "engine/script/script.hpp"
#include "tools/scripts/links.hpp"
#include "tools/tables/rules.hpp"
#include "tools/tables/table_text.hpp"

namespace {

std::vector<int> StarterItems(const Build::Path& table) {
  std::vector<int> codes;
  for (auto& row : TableText::Read(Build::ReadText(table), table.string()).rows)
    for (auto code : Split(static_cast<Qm::RoleInitial&>(*row).model, '|'))
      codes.push_back(ToNumber<int>(code).value_or(0));
  return codes;
}

void MakeCatalogue(Build& build) {
  const auto starters = build.content / "tables/client/RoleInitial.table";
  auto sources = build.Files("scripts", ".lua");
  for (auto [folder, suffix] : {std::pair("tables", ".table"), std::pair("ui", ".tmpl")})
    for (auto& file : build.Files(folder, suffix)) sources.push_back(file);
  for (auto& file : Rules::Sources(build)) sources.push_back(file);
  std::string files;  // rows may name a file that is gone
  for (auto& file : build.Files("", "")) files += file.string() + '\n';
  if (!build.Changed("catalogue", sources, files)) return;
  struct Scripts {  // stops the scripts even after an error
    ~Scripts() {
      HostCallLuaFunctions::Release();
      Singletons::Clear();
      Script::Stop();
      Assets::RemoveSource("catalogue");
    }
  } scripts;
  Assets::AddSource("catalogue", Assets::Folder((build.output / "assets").string()));
  if (!LuaManager::Instance().Init("'Lua.Main'")) throw std::runtime_error("the scripts do not start");
  auto catalogue =
      Message::Read<Qm::Catalogue>(Script::Run("return CatalogueForServer()", "catalogue").To<Bytes>());
  // Sorts the entries, so that the same sources give the same release.
  auto name = [](auto& entry) -> const std::string& { return entry->name; };
  std::ranges::sort(catalogue->values, {}, name);
  std::ranges::sort(catalogue->texts, {}, name);
  std::set<int> things;
  for (auto& item : catalogue->items) things.insert(item->id);
  Links::CheckTables(build, things);
  Links::CheckItems(build, things);
  Links::CheckWindows(build);
  Links::CheckGlobals(build);
  catalogue->starters = StarterItems(starters);
  build.Release("catalogue.bytes", catalogue->Encode());
}

const bool added = Build::AddStep(Build::Stage::Check, "catalogue", MakeCatalogue);

}  // namespace
