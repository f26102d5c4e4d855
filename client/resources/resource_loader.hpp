#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "client/resources/download_file.hpp"
#include "client/resources/packaged_files.hpp"
#include "engine/assets/assets.hpp"
#include "engine/assets/bundle.hpp"
#include "engine/base/held.hpp"

namespace Qm {
class Downloader;
}

namespace Common {

inline constexpr std::string_view kAssetFolder =
    "Assets/ExportResources/";  // prefix of all paths inside a bundle

// State of an asynchronous load.
struct AssertBundleAsyncLoader {
  AssertBundleAsyncLoader() : lastUpdateTime(Time::Real()) {}
  Held<Bundle> assetBundle;
  float progress = 0;
  double lastUpdateTime;
};

// Loads the game's assets and raw files by path. Returns none for missing ones; each callback is called once.
// Optional resources that are missing or outdated are downloaded first: those calls return the download.
//
// Scripts name the type of an asset: ResourceLoader.Load("UI/LD/Shop/Hat.png", "Texture").
class ResourceLoader : public Object {
 public:
  using Assets = std::vector<std::shared_ptr<Asset>>;
  using Task = std::shared_ptr<Qm::Downloader>;

  static bool Exists(std::string path);  // call first if the asset may be missing
  static Held<Asset> Load(std::string path, std::string type);
  static Held<Assets> LoadAll(std::string path, std::string type = {});  // loads the path's whole bundle
  static void LoadAsync(std::string path, std::string type, ParamCallBack callback);
  static bool IsAsyncLoading() { return isAsyncLoading; }

  static Held<AssetStream> LoadUnpackageResStream(std::string path);
  static std::optional<Bytes> LoadUnpackageResBuffer(std::string path);

  static Task LoadOptionalRes(std::string path, std::string type, ParamCallBack callback);
  static Task LoadOptionalResAll(std::string path, std::string type, ParamCallBack callback);
  static Task LoadOptionalResAll(std::string path, ParamCallBack callback);
  static Task LoadOptionalUnpackageResStream(std::string path, ParamCallBack callback);
  static Task LoadOptionalUnpackageResBuffer(std::string path, ParamCallBack callback);
  static Task DownloadOptionalRes(std::string path, VoidCallBack callback);
  static void LoadOptionalAsync(std::string path, std::string type, ParamCallBack callback);
  static Routine LoadOptionalResAsync(std::string path, std::string type, ParamCallBack callback);

  template <class T>
  static Held<T> Load(std::string path) {
    return std::dynamic_pointer_cast<T>(Load(std::move(path), TypeName(typeid(T))));
  }
  template <class T>
  static void LoadAsync(std::string path, std::function<void(std::shared_ptr<T>)> callback) {
    LoadAsync(std::move(path), TypeName(typeid(T)), Taking<T>(std::move(callback)));
  }
  template <class T>
  static Task LoadOptionalRes(std::string path, std::function<void(std::shared_ptr<T>)> callback) {
    return LoadOptionalRes(std::move(path), TypeName(typeid(T)), Taking<T>(std::move(callback)));
  }

 private:
  static std::string TypeName(const std::type_info& type);
  template <class T>
  static ParamCallBack Taking(std::function<void(std::shared_ptr<T>)> callback) {
    return [callback](Value asset) {
      callback(asset.IsNone() ? nullptr : std::dynamic_pointer_cast<T>(asset.To<std::shared_ptr<Asset>>()));
    };
  }
  static Routine LoadResAsync(std::string path, std::string type, ParamCallBack callback);
  static inline bool isAsyncLoading = false;
};

}  // namespace Common
