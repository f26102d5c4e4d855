/*
 * Sets up a client installation in a temporary folder, together with an HTTP server that offers
 * its updates. A release is packed into the server's folder, and the same packager can then write
 * it as the installed package, so a test can let the two differ. The paths and addresses are
 * global state, so one process can use one installation at a time.
 */
#pragma once
#include <gtest/gtest.h>

#include <filesystem>

#include "client/core/timer_manager.hpp"
#include "client/resources/downloader.hpp"
#include "client/resources/resource_loader.hpp"
#include "client/resources/resource_manager.hpp"
#include "engine/assets/text_asset.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/device/settings.hpp"
#include "engine/objects/world.hpp"
#include "server/http/http_server.hpp"
#include "tests/errors.hpp"
#include "tools/bundles/packager.hpp"

// An installed client in its own folder, with an update server.
class Installation {
 public:
  explicit Installation(std::map<std::string, std::string> assets = {}) {
    // The process id keeps test processes that run side by side apart.
    folder = std::filesystem::temp_directory_path() / ("installation" + std::to_string(getpid()));
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder / "data");
    Device::persistentPath = (folder / "data").string();
    Device::dataPath = (folder / "game.apk").string();
    Settings::Open((folder / "settings").string());
    for (const char* path : {"Game.scene", "Install/Unpackage/Lua.bin", "Install/Unpackage/Data.bin",
                             "UI/LD/Install/LaunchWindow.tmpl"})
      assets.emplace(path, path);
    Release(assets);
    server.ServeFolder("/", (folder / "server").string());
    InstallPackage();
    Common::ResourceManager::ResourceUrl = Common::ResourceManager::ResourceUrl2 = server.Url() + "Android/";
  }
  ~Installation() {
    // Objects and open packages go before the folder that holds their files.
    Singletons::Clear();
    World::Clear();
    StreamingAssetLoad::Release();
    ObbAssetLoad::Release();
    std::filesystem::remove_all(folder);
  }

  // Releases `assets` on the update server.
  void Release(std::map<std::string, std::string> assets, Packager::Settings settings = {}) {
    packager = std::make_unique<Packager>(settings);
    for (auto& [path, bytes] : assets) packager->Add(path, bytes);
    packager->WriteServerFiles(folder / "server");
    released = std::move(assets);
  }
  void InstallPackage() {  // installs the latest release
    packager->WritePackage(folder / "game.apk");
    // Lets go of the package that was open before, which has just been overwritten.
    StreamingAssetLoad::Release();
  }

  std::string DataPathOf(const std::string& path) const {
    // The path must be in the resource table, as the entry is used unchecked.
    auto entry = Common::ResourceManager::Instance().GetResourceData(Common::ResourceKey(path));
    return Common::ResourceManager::DataPath +
           Common::ResourceManager::GetResourceFileName(entry->key, entry->suffix);
  }

  // Measures real time, while each round advances the world by 0.01 seconds. The condition is
  // checked after a frame, so at least one frame runs even if it already holds.
  static bool Until(const std::function<bool()>& done, double seconds = 20) {
    for (auto end = std::chrono::steady_clock::now() + std::chrono::duration<double>(seconds);
         std::chrono::steady_clock::now() < end; std::this_thread::sleep_for(std::chrono::milliseconds(1))) {
      World::Frame(0.01);
      TimerManager::Instance().Update();
      if (done()) return true;
    }
    return false;
  }

  std::filesystem::path folder;
  std::unique_ptr<Packager> packager;
  std::map<std::string, std::string> released;
  HttpServer server;
};
