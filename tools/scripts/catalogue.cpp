// Things, prices and tuning values stand in the scripts alone; the server gets them as one file.
#include "client/config/rows/catalogue.hpp"

#include "client/config/rows/presentation.hpp"
#include "client/core/lua_manager.hpp"
#include "engine/assets/assets.hpp"
#include "engine/script/script.hpp"
#include "tools/build/build.hpp"
#include "tools/tables/table_text.hpp"

namespace {

std::vector<int> Starters(const Build::Path& table) {
  std::vector<int> codes;
  for (auto& row : TableText::Read(Build::Read(table), table.string()).rows)
    for (auto code : Split(static_cast<Qm::RoleInitial&>(*row).model, '|'))
      codes.push_back(ToNumber<int>(code).value_or(0));
  return codes;
}

void WriteCatalogue(Build& build) {
  const auto starters = build.content / "tables/client/RoleInitial.table";
  auto sources = build.Files("scripts", ".lua");
  sources.push_back(starters);
  if (!build.Changed("catalogue", sources)) return;
  Assets::AddSource("catalogue", Assets::Folder((build.output / "assets").string()));
  if (!LuaManager::Instance().Init("'Lua.Main'")) throw std::runtime_error("the scripts do not start");
  auto catalogue =
      Message::Read<Qm::Catalogue>(Script::Run("return CatalogueForServer()", "catalogue").To<Bytes>());
  catalogue->starters = Starters(starters);
  Build::Write(build.output / "server/catalogue.bytes", catalogue->Encode());
  HostCallLuaFunctions::Release();
  Singletons::Clear();
  Script::Stop();
  Assets::RemoveSource("catalogue");
}

const bool added = Build::AddStep(Build::Stage::Check, "catalogue", WriteCatalogue);

}  // namespace
