// Things, prices and tuning values stand in the scripts alone; the server gets them as one file.
#include "client/core/lua_manager.hpp"
#include "engine/script/script.hpp"
#include "tools/build/build.hpp"

namespace {

void WriteCatalogue(Build& build) {
  if (!build.Changed("catalogue", build.Files("scripts", ".lua"))) return;
  LuaManager::readInstalled = [&](std::string path) { return Build::Read(build.output / "assets" / path); };
  if (!LuaManager::Instance().Init("'Lua.Main'")) throw std::runtime_error("the scripts do not start");
  Build::Write(build.output / "server/catalogue.bytes",
               Script::Run("return CatalogueForServer()", "catalogue").To<Bytes>());
  HostCallLuaFunctions::Release();
  Singletons::Clear();
  Script::Stop();
  LuaManager::readInstalled = nullptr;
}

const bool added = Build::AddStep(Build::Stage::Check, "catalogue", WriteCatalogue);

}  // namespace
