/*
 * Starts the script engine on construction, runs the main module from content/scripts, and only
 * then calls HostCallLuaFunctions::Init; destruction undoes both in reverse order.
 */
#pragma once
#include <filesystem>

#include "client/core/lua_manager.hpp"
#include "engine/device/files.hpp"
#include "engine/script/script.hpp"

// Runs the game's own scripts from their sources during its lifetime.
struct GameScripts {
  GameScripts() {
    // Drops the name up to its first dot and turns later dots into slashes: Lua.Guide.Step is read
    // from content/scripts/Guide/Step.lua.
    Script::Start([](std::string_view module) -> std::optional<std::string> {
      if (module == "Lua.All") return RequireLines();
      return Files::Read("content/scripts/" +
                         Replace(std::string(module.substr(module.find('.') + 1)), ".", "/") + ".lua");
    });
    Script::Run("require 'Lua.Main'", "start");
    HostCallLuaFunctions::Init();
  }
  ~GameScripts() {
    HostCallLuaFunctions::Release();
    Script::Stop();
  }

 private:
  static std::string RequireLines() {
    // The set sorts the lines, so modules load in the same order however the directory is listed.
    std::set<std::string> modules;
    for (auto& entry : std::filesystem::recursive_directory_iterator("content/scripts")) {
      auto name = entry.path().lexically_relative("content/scripts").replace_extension().generic_string();
      if (entry.path().extension() == ".lua" && name != "Main")
        modules.insert("require 'Lua." + Replace(name, "/", ".") + "'\n");
    }
    std::string all;
    for (auto& module : modules) all += module;
    return all;
  }
};
