#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "client/core/singleton.hpp"
#include "engine/base/callback.hpp"
#include "engine/base/held.hpp"
#include "engine/base/routine.hpp"

class ZipArchive;

// Loads, starts and stops the game's scripts, from an archive among the assets.
class LuaManager : public Singleton<LuaManager> {
 public:
  static constexpr const char* kScripts = "Install/Unpackage/Lua.bin";
  static constexpr const char* kTables = "Install/Unpackage/Data.bin";

  // Adds a clean-up step that runs when the scripts restart: for handlers, timers, open windows.
  static void AddRestartStep(std::function<void()> step);

  bool Init(std::string mainScript);  // false on any failure, which is logged; may be called again
  void Start();  // runs the scripts; after an error before StartUpdate the next start repairs
  void StartUpdate();
  bool IsRunning() const;

  bool LoadConfigBinFile();  // (re)opens the archive of the tables
  std::optional<Bytes> LoadConfigFile(std::string filename);

  // Restarts the scripts without ending the program.
  Routine Restart();

 private:
  Held<ZipArchive> scripts, tables;
  bool starting = false;
};

// Opens a package archive: a ZIP, LZMA-compressed and encrypted with the package key. Throws if damaged.
std::shared_ptr<ZipArchive> OpenPackedArchive(std::string bytes);
std::string PackArchive(const std::string& zip);

// The scripts' functions that the client calls. A function that the scripts do not define stays empty, and
// returns an empty result.
class HostCallLuaFunctions : public Object {
 public:
  using ScriptObject = std::shared_ptr<ScriptTable>;
  static void Init();
  static void Release();

  // Tables. LoadLuaConfig reads the rows in `bytes`, if any, into `rows`; `type` is the type of a row.
  static inline Callback<Value(Value bytes, std::string type, Value rows, Value file)> LoadLuaConfig;
  static inline Callback<Value(std::string type, Value key)> GetLuaConfig, LuaHashConfigToCS;
  static inline Callback<Value(std::string type, int index)> LuaVectorConfigToCS;
  static inline Callback<void(std::string type, Value map)> LuaConfigsToDictionary;
  static inline Callback<void(std::string type, Value list)> LuaConfigsToList;

  static inline Callback<void(ScriptObject window)> LuaWindowOnInit, LuaWindowOnDestroy, LuaWindowOnClose,
      LuaWindowOnRefresh;
  static inline Callback<void(ScriptObject window, Args pars)> LuaWindowOnOpen;
  static inline Callback<bool(ScriptObject window, float seconds)> LuaWindowOnUpdate;

  static inline Callback<bool()> DoLuaGc;  // a garbage collection step; true if more remains
  static inline Callback<std::string(std::string codeVersion)> SetClientConfigs;  // "1" means failure
  static inline Callback<std::string(std::string enumeration, int value)> GetGameEnumName;
};

// The script objects of client objects.
class LuaObjects : public Object {
 public:
  static void Clear();  // kept for scripts; does nothing
};
