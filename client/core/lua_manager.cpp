/*
 * Opens the packed script and table archives, starts the script engine on the first and serves
 * table files from the second. Init comes before Start, because Start calls a global function that
 * the main script must have defined. Between Start and StartUpdate the `starting` flag is up, and
 * the first script error in that time is passed on to Upstairs. HostCallLuaFunctions holds the
 * script functions that the client calls; Init fills them after the main script has run, and
 * Restart empties them before the engine stops.
 */
#include "client/core/lua_manager.hpp"

#include "client/core/rc4.hpp"
#include "client/core/upstairs.hpp"
#include "engine/assets/assets.hpp"
#include "engine/data/lzma.hpp"
#include "engine/data/rc4.hpp"
#include "engine/data/zip.hpp"
#include "engine/objects/world.hpp"
#include "engine/script/error_watch.hpp"
#include "engine/script/script.hpp"

CLASS(LuaManager, LuaObjectBase);
METHODS(LuaManager, Init, Restart);  // not replaceable: they stop the scripts
CLASS(HostCallLuaFunctions, Object);
CLASS(LuaObjects, Object);

namespace {
// The list lives inside a function so that it exists at the first call, even if another source
// file adds a step while static objects are still being constructed.
std::vector<std::function<void()>>& RestartSteps() {
  static std::vector<std::function<void()>> steps;
  return steps;
}

std::shared_ptr<ZipArchive> OpenInstalledArchive(const char* path) {
  auto bytes = Assets::Bytes(path);
  if (!bytes) throw std::runtime_error(std::string(path) + " is missing");
  try {
    return OpenPackedArchive(std::move(*bytes));
  } catch (const std::exception& error) {
    // Adds the path, since errors from unpacking cannot know which archive they concern.
    throw std::runtime_error(std::string(path) + " is damaged: " + error.what());
  }
}
}  // namespace

std::shared_ptr<ZipArchive> OpenPackedArchive(std::string bytes) {
  // RC4 undoes itself when applied again with the same key, so this call decrypts. Encryption is
  // the outer layer and must come off before LZMA; PackArchive applies the two in the opposite
  // order.
  Rc4InPlace(bytes.data(), bytes.size(), Rc4::BuiltInKey());
  return ZipArchive::FromMemory(Lzma::Unpack(bytes));
}

std::string PackArchive(const std::string& zip) { return Rc4Text(Lzma::Pack(zip), Rc4::BuiltInKey()); }

void LuaManager::AddRestartStep(std::function<void()> step) { RestartSteps().push_back(std::move(step)); }

bool LuaManager::Init(std::string mainScript) {
  // In this case the engine and both archives stay as they are; the main script is required and
  // the functions are bound again.
  if (Script::IsCallingClient()) {  // a running script cannot stop itself
    Script::Run("require " + mainScript, "start");
    HostCallLuaFunctions::Init();
    return true;
  }
  try {
    scripts = OpenInstalledArchive(kScripts);
    // Forgets the tables of an earlier start, so that the next LoadConfigFile opens their archive
    // anew.
    tables = nullptr;
    // The loader captures the archive and not the manager, so it does not depend on the manager's
    // lifetime. Module names are lowered and their dots become folders before the extension is
    // added: "Game.Main" is read from "game/main.lua".
    Script::Start([scripts = scripts](std::string_view module) {
      return scripts->Read(Replace(Lower(module), ".", "/") + ".lua");
    });
    Script::Run("require " + mainScript, "start");
    HostCallLuaFunctions::Init();
    return true;
  } catch (const std::exception& error) {
    LogError("The scripts cannot start: " + std::string(error.what()));
    return false;
  }
}

void LuaManager::Start() {
  SCRIPTED(LuaManager, Start);
  // Raised before any script code of the start runs, so that errors inside StartLuaGame already
  // count as a failed start.
  starting = true;
  auto failed = [self = Ref<LuaManager>(this)] {
    // The exchange lets only the first error through: an error seen by both the watcher and the
    // catch below is reported once, and errors after StartUpdate are not reported here. The weak
    // reference covers a manager destroyed in the meantime.
    if (!self || !std::exchange(self->starting, false)) return;
    World::Post([self] {  // runs after the error was logged
      if (self) Upstairs::OnScriptsFailed();
    });
  };
  WatchScriptErrors(failed);
  try {
    auto start = Script::Global("StartLuaGame").To<std::shared_ptr<ScriptFunction>>();
    // A missing function takes the same path as a script that fails.
    if (!start) throw std::runtime_error("the scripts have no StartLuaGame");
    (*start)();
  } catch (const std::exception& error) {
    LogError("The scripts failed while the game started: " + std::string(error.what()));
    failed();
  }
}

void LuaManager::StartUpdate() {
  SCRIPTED(LuaManager, StartUpdate);
  starting = false;
}
bool LuaManager::IsRunning() const {
  SCRIPTED(LuaManager, IsRunning);
  return Script::IsRunning();
}

bool LuaManager::LoadConfigBinFile() {
  SCRIPTED(LuaManager, LoadConfigBinFile);
  // Cleared first, so that the result tells of this attempt and not of an archive opened earlier.
  tables = nullptr;
  RunGuarded("opening the tables", [this] { tables = OpenInstalledArchive(kTables); });
  return tables != nullptr;
}

std::optional<Bytes> LuaManager::LoadConfigFile(std::string filename) {
  SCRIPTED(LuaManager, LoadConfigFile, filename);
  std::string entry = "Data/" + filename + ".bytes";
  // The archive is opened on first use. After a failure `tables` stays empty, so the next request
  // tries again.
  if (!tables && !LoadConfigBinFile()) return std::nullopt;
  // Entries are looked up in lower case, "Data/Item.bytes" as "data/item.bytes", while the error
  // below shows the name as it was built.
  if (auto bytes = tables->Read(Lower(entry))) return Bytes(std::move(*bytes));
  LogError(Format("file: {0} not find!", entry));
  return std::nullopt;
}

Routine LuaManager::Restart() {
  // Lets the caller return first, since a script may have asked for the restart and must not be
  // running when the engine stops.
  co_await NextFrame();
  Upstairs::SetGameStartActive(false);
  // The steps run while the scripts still exist, then the bound functions go, and the engine stops
  // last. The list is kept, so the same steps run at each later restart.
  for (auto& step : RestartSteps()) RunGuarded("letting go of the scripts", step);
  HostCallLuaFunctions::Release();
  Script::Stop();
  Upstairs::SetGameStartActive(true);
}

void HostCallLuaFunctions::Init() {
  // Generic because the callbacks differ in signature. A global that is not defined gives a null
  // function, which leaves the callback empty.
  auto bind = [](auto& callback, const char* name) {
    callback = Script::Global(name).To<std::shared_ptr<ScriptFunction>>();
  };
  // The one function whose name in the scripts differs from that of its callback.
  bind(LoadLuaConfig, "LoadConfigFromBuffer");
  bind(GetLuaConfig, "GetLuaConfig");
  bind(LuaHashConfigToCS, "LuaHashConfigToCS");
  bind(LuaVectorConfigToCS, "LuaVectorConfigToCS");
  bind(LuaConfigsToDictionary, "LuaConfigsToDictionary");
  bind(LuaConfigsToList, "LuaConfigsToList");
  bind(LuaWindowOnInit, "LuaWindowOnInit");
  bind(LuaWindowOnDestroy, "LuaWindowOnDestroy");
  bind(LuaWindowOnClose, "LuaWindowOnClose");
  bind(LuaWindowOnRefresh, "LuaWindowOnRefresh");
  bind(LuaWindowOnOpen, "LuaWindowOnOpen");
  bind(LuaWindowOnUpdate, "LuaWindowOnUpdate");
  bind(DoLuaGc, "DoLuaGc");
  bind(SetClientConfigs, "SetClientConfigs");
  bind(GetGameEnumName, "GetGameEnumName");
}

void HostCallLuaFunctions::Release() {
  // Assigns null to each argument in turn. The list below must match the one in Init, or a
  // callback would keep a function of the stopped scripts.
  auto release = [](auto&... callbacks) { ((callbacks = nullptr), ...); };
  release(LoadLuaConfig, GetLuaConfig, LuaHashConfigToCS, LuaVectorConfigToCS, LuaConfigsToDictionary,
          LuaConfigsToList, LuaWindowOnInit, LuaWindowOnDestroy, LuaWindowOnClose, LuaWindowOnRefresh,
          LuaWindowOnOpen, LuaWindowOnUpdate, DoLuaGc, SetClientConfigs, GetGameEnumName);
}

// Nothing to do: script objects are referenced weakly.
void LuaObjects::Clear() { SCRIPTED_STATIC(LuaObjects, Clear); }
