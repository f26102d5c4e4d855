#pragma once
#include <future>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "client/core/singleton.hpp"
#include "client/resources/download_file.hpp"
#include "client/resources/packaged_files.hpp"
#include "client/resources/resource_table.hpp"
#include "engine/assets/assets.hpp"
#include "engine/assets/bundle.hpp"
#include "engine/base/held.hpp"

namespace Common {

struct AssertBundleAsyncLoader;

// Owns the resource lists: where each file is, which bundles are open, and what uses them.
//
// A file is read from the data directory if it exists there, else from the installed package. Repair mode
// uses only the package.
class ResourceManager : public Singleton<ResourceManager> {
 public:
  static inline float CodeVersion = 18.1f;
  static inline std::string DataPath;                          // with a slash at its end
  static inline std::string StreamingPath = "GameResources/";  // in the package
  static inline std::string ResourceUrl, ResourceUrl2;  // addresses of the update server and its mirror
  static inline bool IsLuaDebug = false;

  Held<ResourceTable> ResourceList;           // the local list, else the package's
  Held<ResourceTable> StreamingResourceList;  // the package's

  ResourceManager();
  ~ResourceManager() override;

  // Loads the lists. False if the client cannot start: then the next call repairs it from the package.
  bool Init();
  void LoadStreamingResourceList();
  void LoadResourceList();
  void CopyStreamingFile(std::string name, std::string target);
  static std::shared_ptr<ResourceTable> LoadResourceDatas(const std::string& path);  // call from any thread

  std::optional<std::string> GetResourceKey(std::string path);  // none when the list lacks it
  Held<NewResourceData> GetResourceData(std::string key);
  static std::string GetResourceFileName(std::string key, std::string suffix);
  static bool HasStreamingFile(const std::string& name);  // callable from any thread
  static Held<AssetStream> GetStreamingFile(std::string name);
  std::string GetUnpackageResPath(std::string path, bool& packaged);  // empty when there is none
  static std::string GetFilePath(std::string path);

  std::vector<std::shared_ptr<Qm::DownloadFile>> GetOptionalNeedDownladList(std::string key);
  Held<Qm::DownloadFile> GetDownladFile(std::string url, std::string url2, std::string savePath,
                                        std::shared_ptr<NewResourceData> entry);
  static std::vector<std::shared_ptr<Qm::DownloadFile>> NeedDownloadFiles(std::vector<std::string> paths);
  static std::shared_ptr<std::vector<std::shared_ptr<Qm::DownloadFile>>> NeedDownloadFile(std::string path);
  static void SetOptionalResourveLevel(int level);
  static bool CanWrite();  // false on a full or read-only disk

  // Writes the CRC-32 and the record; with `updating` it only tests the encoding.
  static void SaveProtoBin(std::string path, std::shared_ptr<Message> record, bool updating);
  static void SaveResourceDatas(std::string path, std::shared_ptr<ResourceDatas> datas);

  // Bundles. Their dependencies are opened first; one that is missing does not stop the others.
  Held<Bundle> LoadAssetBundle(std::string key, std::string root = {});
  Held<Bundle> LoadAssetBundleFile(std::string path, bool packaged);  // callable from any thread
  std::future<std::shared_ptr<Bundle>> LoadAssetBundleFileAsync(std::string path, bool packaged);
  Routine LoadAssetBundleAsync2(std::string key, std::shared_ptr<AssertBundleAsyncLoader> state, float rate,
                                std::string root);
  Routine LoadAssetBundleAsync(std::string key, std::shared_ptr<AssertBundleAsyncLoader> state);
  void AddLoadedAssetBundle(std::string key, std::shared_ptr<Bundle> bundle);
  int LoadedAssetBundles() const { return static_cast<int>(loaded.size()); }

  // Weak references to the assets and nodes in use.
  void AddResourceReference(const std::string& key, const std::shared_ptr<Asset>& asset);
  void AddResourcesReference(const std::string& key, const std::vector<std::shared_ptr<Asset>>& assets);
  void AddInstanceReference(std::string key, Node* node);
  bool IsResourceReference(std::string key);
  std::vector<std::shared_ptr<Asset>> GetReferenceResources(const std::string& key) const;
  // Returns only assets of exactly `type`, such as "Texture".
  std::vector<std::shared_ptr<Asset>> GetReferenceResources(const std::string& key,
                                                            const std::string& type) const;
  std::shared_ptr<Asset> GetReferenceResource(const std::string& key, const std::string& type) const;
  template <class T>
  std::vector<std::shared_ptr<T>> GetReferenceResources(
      const std::string& key) const {  // assets of T and its subclasses
    std::vector<std::shared_ptr<T>> found;
    for (auto& asset : GetReferenceResources(key))
      if (auto one = std::dynamic_pointer_cast<T>(asset)) found.push_back(one);
    return found;
  }

  // Keeps the bundle and its dependencies open for the lifetime of the result.
  std::shared_ptr<void> Keep(const std::string& key);
  void RemoveUnusedAssetBundles();
  static void UnloadUnusedAssets();
  void ClearLoadedAssetBundles();

 private:
  struct Place {  // where an entry's file is to be read
    std::string path;
    bool packaged;
  };
  void DropOldCopies();
  Place PlaceOf(const NewResourceData& entry) const;
  std::shared_ptr<Bundle> FindLoadedBundle(const std::string& key) const;
  // Returns the entries to open for `key`, each once and after its dependencies; that of `key` comes last.
  std::vector<ResourceTable::Entry> ListUnopenedBundles(const std::string& key);
  std::shared_ptr<Bundle> Open(const std::string& key);
  std::shared_ptr<Bundle> OpenBundle(const NewResourceData& entry, const char* failure);
  std::optional<std::string> ReadAsset(std::string_view path);
  Routine Tidy();

  bool repair = false, mayBeUnused = false;
  std::string packagedKey;  // decrypts the package's bundles; empty: not encrypted
  std::unordered_map<std::string, std::vector<std::string>> dependants;

  std::unordered_map<std::string, std::shared_ptr<Bundle>> loaded;
  std::unordered_map<std::string, std::vector<std::weak_ptr<Asset>>> resources;
  std::unordered_map<std::string, std::vector<Ref<Node>>> instances;
  std::unordered_map<std::string, int> kept;
};

}  // namespace Common
