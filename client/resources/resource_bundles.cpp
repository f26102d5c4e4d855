// The resource manager's bundles and their references.
#include "client/core/lua_manager.hpp"
#include "client/resources/resource_loader.hpp"
#include "client/resources/resource_manager.hpp"
#include "engine/data/mapped_file.hpp"
#include "engine/data/rc4.hpp"

namespace Common {

// Not replaceable by scripts: other threads call some of these methods, too.
METHODS(ResourceManager, GetResourceFileName, HasStreamingFile, GetDownladFile, LoadAssetBundleFile,
        LoadResourceDatas, LoadedAssetBundles);
RECORD(AssertBundleAsyncLoader);
FIELDS(AssertBundleAsyncLoader, assetBundle, progress, lastUpdateTime);

namespace {

void LogFailure(const NewResourceData& entry, const char* how) {
  LogError("Load AssetBundle : " + entry.key + how);
  LogError("Resource path : " + entry.path);
}

// Runs on any thread, and may outlive the manager.
std::shared_ptr<Bundle> OpenBundleFile(const std::string& path, bool packaged,
                                       const std::string& packagedKey) {
  // Turns an exception into a log line and none, so that a damaged packaged bundle still leads on
  // to the attempt below instead of ending the load.
  auto guarded = [&](auto open) -> std::shared_ptr<Bundle> {
    try {
      return open();
    } catch (const std::exception& error) {
      LogError(path + ": " + error.what());
      return nullptr;
    }
  };
  // A packaged file is looked up in the archives first. If that fails, the same path is tried as
  // an ordinary file.
  if (packaged) {
    auto bundle = guarded([&]() -> std::shared_ptr<Bundle> {
      std::string name = ResourceManager::StreamingPath + path;
      // The expansion file takes precedence over the package. Its names lack the "assets/" folder,
      // so the prefix is added just for the package.
      bool expanded = ObbAssetLoad::Archive()->ExistsFile(name);
      auto archive = expanded ? ObbAssetLoad::Archive() : StreamingAssetLoad::Archive();
      if (!expanded) name = "assets/" + name;
      // An uncompressed entry is opened in place within the mapped archive, and the key goes along
      // with it. A compressed one has no such place and is unpacked into memory.
      if (auto place = archive->FindPlace(name))
        return Bundle::Open(archive->File(), place->offset, place->size, packagedKey);
      auto bytes = archive->Read(name);
      if (!bytes) throw std::runtime_error("the package has no such file");
      // Has to come before FromMemory, which is given no key. An empty key means the bytes are
      // stored plain.
      if (!packagedKey.empty()) Rc4InPlace(bytes->data(), bytes->size(), packagedKey);
      return Bundle::FromMemory(std::move(*bytes));
    });
    if (bundle) return bundle;
    LogError("Read StreamingAssets : " + path + " fail!");
  }
  auto file = MappedFile::Open(path);
  if (!file) {
    LogInfo("The file : " + path + " not exist!!");
    return nullptr;
  }
  // Files outside the archives are opened without a key, from their first byte to their last.
  auto bundle = guarded([&] { return Bundle::Open(file, 0, file->Bytes().size()); });
  if (!bundle) LogError("The file : " + path + " error!!");
  return bundle;
}

}  // namespace

std::shared_ptr<Bundle> ResourceManager::FindLoadedBundle(const std::string& key) const {
  auto found = loaded.find(key);
  return found == loaded.end() ? nullptr : found->second;
}

Held<Bundle> ResourceManager::LoadAssetBundle(std::string key, std::string root) {
  SCRIPTED(ResourceManager, LoadAssetBundle, key, root);
  return Open(key);
}

// Not recursive: downloaded lists may have long dependency chains, and cycles.
std::vector<ResourceTable::Entry> ResourceManager::ListUnopenedBundles(const std::string& key) {
  // One step of a depth-first walk. The vector of visits replaces the call stack, and `next`
  // remembers where to go on after a dependency is done.
  struct Visit {
    ResourceTable::Entry entry;
    std::size_t next = 0;  // index of the next dependency to visit
  };
  std::vector<Visit> path;
  std::unordered_set<std::string> seen;
  auto enter = [&](const std::string& one) {
    // Open bundles are skipped along with what they depend on. Marking a key on entry, not on
    // leaving, ends cycles: if A and B need each other, the walk from A gives B, A.
    if (FindLoadedBundle(one) || !seen.insert(one).second) return;
    if (auto entry = GetResourceData(one)) path.push_back({entry});
  };
  std::vector<ResourceTable::Entry> order;
  for (enter(key); !path.empty();) {
    // `enter` may grow `path` and move its elements, so `visit` must not be used after that call.
    // Hence `next` is advanced before it.
    if (Visit& visit = path.back(); visit.next < visit.entry->depends.size()) {
      enter(visit.entry->depends[visit.next++]);
    } else {
      // An entry is listed after its dependencies. If A needs B and C, and B needs C, the order is
      // C, B, A. The requested key comes last, which Open and LoadAssetBundleAsync rely on.
      order.push_back(visit.entry);
      path.pop_back();
    }
  }
  return order;
}

// The last bundle opened is the requested one, so its result is returned. If it was open before,
// the list is empty and the loaded bundle stays the result. A dependency that fails is logged but
// does not stop the rest.
std::shared_ptr<Bundle> ResourceManager::Open(const std::string& key) {
  if (!GetResourceData(key)) return nullptr;
  auto bundle = FindLoadedBundle(key);
  for (auto& entry : ListUnopenedBundles(key)) bundle = OpenBundle(*entry, " fail!");
  return bundle;
}

std::shared_ptr<Bundle> ResourceManager::OpenBundle(const NewResourceData& entry, const char* failure) {
  // The list may be older than this call: LoadAssetBundleAsync waits for frames between entries,
  // and other code can open the bundle meanwhile.
  if (auto open = FindLoadedBundle(entry.key)) return open;
  auto place = PlaceOf(entry);
  auto bundle = LoadAssetBundleFile(place.path, place.packaged);
  // A failed bundle is not recorded, so the next request tries the file again.
  if (bundle)
    AddLoadedAssetBundle(entry.key, bundle);
  else
    LogFailure(entry, failure);
  return bundle;
}

Held<Bundle> ResourceManager::LoadAssetBundleFile(std::string path, bool packaged) {
  return OpenBundleFile(path, packaged, packagedKey);
}

std::future<std::shared_ptr<Bundle>> ResourceManager::LoadAssetBundleFileAsync(std::string path,
                                                                               bool packaged) {
  // The path and the key are handed to the new thread by value, so it reads no member of the
  // manager. A future from std::async waits in its destructor, so dropping it early blocks until
  // the file is opened.
  return std::async(std::launch::async, OpenBundleFile, std::move(path), packaged, packagedKey);
}

Routine ResourceManager::LoadAssetBundleAsync2(std::string key,
                                               std::shared_ptr<AssertBundleAsyncLoader> state, float rate,
                                               std::string root) {
  // Opens the files on other threads, one after another, and records them on the thread that runs
  // the routine. `rate` is the share of the progress this load may add to what `state` shows
  // already.
  SCRIPTED_ROUTINE(ResourceManager, LoadAssetBundleAsync2, key, state, rate, root);
  if (!GetResourceData(key)) co_return;
  const float start = state->progress;
  const auto entries = ListUnopenedBundles(key);
  float done = 0;
  for (auto& entry : entries) {
    // Checked again for each entry, as other code may have opened the bundle during the frames
    // spent waiting.
    if (!FindLoadedBundle(entry->key)) {
      auto place = PlaceOf(*entry);
      // Polled with a zero timeout once per frame, so the wait does not block the frame; `get`
      // then returns at once.
      auto opening = LoadAssetBundleFileAsync(place.path, place.packaged);
      while (opening.wait_for(std::chrono::seconds(0)) != std::future_status::ready) co_await NextFrame();
      if (auto bundle = opening.get())
        AddLoadedAssetBundle(entry->key, bundle);
      else
        LogFailure(*entry, " fail! 2");
    }
    // Failed and skipped entries count too, so the full share is reached. From 0.5 with a rate of
    // 0.5, four entries give 0.625, 0.75, 0.875 and 1. With nothing to open, the progress is left
    // alone.
    state->progress = start + rate * ++done / static_cast<float>(entries.size());
  }
  // None if the requested bundle itself failed, even if its dependencies opened.
  state->assetBundle = FindLoadedBundle(key);
}

// Opens the files on the calling thread and gives way between them. The progress starts from 0
// here, unlike in LoadAssetBundleAsync2.
Routine ResourceManager::LoadAssetBundleAsync(std::string key,
                                              std::shared_ptr<AssertBundleAsyncLoader> state) {
  SCRIPTED_ROUTINE(ResourceManager, LoadAssetBundleAsync, key, state);
  state->progress = 0;
  if (!GetResourceData(key)) co_return;
  const auto entries = ListUnopenedBundles(key);
  float done = 0;
  for (auto& entry : entries) {
    const bool isLast = entry == entries.back();
    OpenBundle(*entry, isLast ? " fail! 2" : " fail!");
    state->progress = ++done / static_cast<float>(entries.size());
    // Waits by time, not per bundle: if each takes 0.2 seconds, a frame passes after the second
    // one, at 0.4. After the last there is no wait, so the result is set without delay.
    if (!isLast && Time::Real() - state->lastUpdateTime > 0.3) {  // lets the loading screen update
      state->lastUpdateTime = Time::Real();
      co_await NextFrame();
    }
  }
  state->assetBundle = FindLoadedBundle(key);
}

void ResourceManager::AddLoadedAssetBundle(std::string key, std::shared_ptr<Bundle> bundle) {
  SCRIPTED(ResourceManager, AddLoadedAssetBundle, key, bundle);
  loaded[key] = std::move(bundle);
}

// Raw resources are read as files, others out of their bundle, where names carry the asset folder
// in front. A bundle opened for this stays open until it is cleared or removed as unused.
std::optional<std::string> ResourceManager::ReadAsset(std::string_view path) {
  auto entry = GetResourceData(ResourceKey(path));
  if (!entry) return std::nullopt;
  if (NewResourceDataExtension::IsUnpackage(entry)) {
    auto bytes = ResourceLoader::LoadUnpackageResBuffer(std::string(path));
    return bytes ? std::optional<std::string>(std::move(*bytes)) : std::nullopt;
  }
  auto bundle = Open(entry->key);
  return bundle ? bundle->Read(std::string(kAssetFolder) + std::string(path)) : std::nullopt;
}

// References

void ResourceManager::AddResourceReference(const std::string& key, const std::shared_ptr<Asset>& asset) {
  SCRIPTED(ResourceManager, AddResourceReference, key, asset);
  auto& list = resources[key];
  // Drops dead entries and an earlier one of the same asset, so an asset is listed once, at the
  // end. The list holds weak references: it tells whether an asset lives but does not keep it
  // alive.
  std::erase_if(list, [&](auto& known) { return known.expired() || known.lock() == asset; });
  list.push_back(asset);
}

void ResourceManager::AddResourcesReference(const std::string& key,
                                            const std::vector<std::shared_ptr<Asset>>& assets) {
  SCRIPTED(ResourceManager, AddResourcesReference, key, assets);
  for (auto& asset : assets) AddResourceReference(key, asset);
}

void ResourceManager::AddInstanceReference(std::string key, Node* node) {
  SCRIPTED(ResourceManager, AddInstanceReference, key, node);
  instances[key].push_back(node);
}

// Also tidies up: a list without a live entry is erased on the way. Don't call it while iterating
// over `resources` or `instances`.
bool ResourceManager::IsResourceReference(std::string key) {
  SCRIPTED(ResourceManager, IsResourceReference, key);
  if (auto found = resources.find(key); found != resources.end()) {
    for (auto& asset : found->second)
      if (!asset.expired()) return true;
    resources.erase(found);
  }
  if (auto found = instances.find(key); found != instances.end()) {
    for (auto& node : found->second)
      if (node) return true;
    instances.erase(found);
  }
  return false;
}

// The result holds strong references, so the assets live at least as long as the caller keeps it.
std::vector<std::shared_ptr<Asset>> ResourceManager::GetReferenceResources(const std::string& key) const {
  SCRIPTED(ResourceManager, GetReferenceResources, key);
  std::vector<std::shared_ptr<Asset>> live;
  if (auto found = resources.find(key); found != resources.end())
    for (auto& asset : found->second)
      if (auto one = asset.lock()) live.push_back(one);
  return live;
}

std::vector<std::shared_ptr<Asset>> ResourceManager::GetReferenceResources(const std::string& key,
                                                                           const std::string& type) const {
  SCRIPTED(ResourceManager, GetReferenceResources, key, type);
  auto all = GetReferenceResources(key);
  auto* wanted = ::Assets::FindType(type);
  // Compares the exact dynamic type, so an asset of a derived class does not match. An unknown
  // type name empties the list.
  std::erase_if(all, [&](auto& one) {
    const Asset& asset = *one;
    return !wanted || typeid(asset) != *wanted;
  });
  return all;
}

std::shared_ptr<Asset> ResourceManager::GetReferenceResource(const std::string& key,
                                                             const std::string& type) const {
  SCRIPTED(ResourceManager, GetReferenceResource, key, type);
  auto all = GetReferenceResources(key, type);
  return all.empty() ? nullptr : all.front();
}

// Protects a bundle and what it depends on, directly or not, from RemoveUnusedAssetBundles until
// the last copy of the handle is gone. It opens nothing. An unknown key gives a handle that
// protects nothing.
std::shared_ptr<void> ResourceManager::Keep(const std::string& key) {
  auto keys = std::make_shared<std::unordered_set<std::string>>();
  std::vector<std::string> next{key};
  while (!next.empty()) {
    std::string one = std::move(next.back());
    next.pop_back();
    auto entry = GetResourceData(one);
    // A key seen before adds no further work, which ends cycles.
    if (entry && keys->insert(one).second)
      next.insert(next.end(), entry->depends.begin(), entry->depends.end());
  }
  for (auto& one : *keys) ++kept[one];
  // The handle holds a null pointer, so it tests false although its deleter still runs. The
  // deleter uses the saved keys, not the table, and so takes back exactly what was counted. Two
  // handles sharing a dependency bring its count to 2; it is erased with the second, as the
  // removal checks just for the key's presence.
  return std::shared_ptr<void>(nullptr, [keys](void*) {
    if (!Exists()) return;
    for (auto& one : *keys)
      if (--Instance().kept[one] == 0) Instance().kept.erase(one);
  });
}

void ResourceManager::RemoveUnusedAssetBundles() {
  SCRIPTED(ResourceManager, RemoveUnusedAssetBundles);
  // A bundle being loaded asynchronously may have no reference yet and would look unused.
  if (ResourceLoader::IsAsyncLoading()) return;
  std::vector<std::string> unused;
  for (auto& [key, bundle] : loaded) {
    if (kept.contains(key) || IsResourceReference(key)) continue;
    // A bundle stays while one that depends on it is loaded. Since erasing waits until the loop is
    // done, the outcome does not depend on the map's order: if A needs B and both are unused, this
    // call removes A and the next one B.
    auto above = dependants.find(key);
    if (above != dependants.end() && std::any_of(above->second.begin(), above->second.end(),
                                                 [&](auto& one) { return loaded.contains(one); }))
      continue;
    unused.push_back(key);
  }
  for (auto& key : unused) loaded.erase(key);  // assets loaded from them stay
}

void ResourceManager::UnloadUnusedAssets() {
  SCRIPTED_STATIC(ResourceManager, UnloadUnusedAssets);
  LuaObjects::Clear();
  auto& manager = Instance();
  // Without a script collector there is nothing to wait for, so the bundles are checked at once.
  if (!HostCallLuaFunctions::DoLuaGc) return manager.RemoveUnusedAssetBundles();
  // Set before the check for a running Tidy, so that a routine already under way makes another
  // pass instead of a second one being started.
  manager.mayBeUnused = true;
  if (!Routines::IsRunning(&manager, "Tidy")) Routines::Start(&manager, manager.Tidy(), "Tidy");
}

// Scripts hold unused assets until their garbage is collected, which takes longer than one frame.
Routine ResourceManager::Tidy() {
  constexpr int kRounds = 2;  // a running cycle may have missed newly freed objects
  // The flag is cleared before the collection starts. A request that arrives during the frames
  // below sets it again and is served by another pass.
  while (std::exchange(mayBeUnused, false)) {
    // Each turn waits a frame and then runs a step of the collector, until a step returns false
    // and ends the round.
    for (int round = 0; round < kRounds; ++round) do
        co_await NextFrame();
      while (HostCallLuaFunctions::DoLuaGc());
    RemoveUnusedAssetBundles();
  }
}

void ResourceManager::ClearLoadedAssetBundles() {
  SCRIPTED(ResourceManager, ClearLoadedAssetBundles);
  // Ignores references and Keep; it gives up the manager's share of the bundles, and other owners
  // keep theirs.
  loaded.clear();
}

}  // namespace Common
