/*
 * Loads resources by path for native code and scripts. A path is resolved to its entry, the
 * ResourceManager opens the bundle with its dependencies, and Take reads the asset and registers
 * it, which marks the bundle as in use. Raw resources, called Unpackage here, bypass bundles and
 * are read as streams. The optional variants check the kind of resource, download missing files
 * and then go the ordinary way. Asynchronous bundle loads run one at a time through the shared
 * flag `isAsyncLoading`, which also holds off the removal of unused bundles.
 */
#include "client/resources/resource_loader.hpp"

#include "client/core/prefab_manager.hpp"
#include "client/resources/downloader.hpp"
#include "client/resources/resource_manager.hpp"
#include "engine/base/missing.hpp"
#include "engine/device/files.hpp"

namespace Common {

CLASS(ResourceLoader, Object);
METHODS(ResourceLoader, IsAsyncLoading, LoadOptionalResAsync);
MAY_BE_NONE(ResourceLoader, LoadOptionalRes, 0);
MAY_BE_NONE(ResourceLoader, LoadOptionalResAll, 0);
MAY_BE_NONE(ResourceLoader, LoadOptionalUnpackageResStream, 0);
MAY_BE_NONE(ResourceLoader, LoadOptionalUnpackageResBuffer, 0);
MAY_BE_NONE(ResourceLoader, DownloadOptionalRes, 0);

using LoadedAsset = Held<Asset>;

namespace {

// The asset type of each extension.
constexpr std::pair<std::string_view, std::string_view> kKinds[] = {
    {".tmpl", "Template"},   {".png", "Texture"},        {".jpg", "Texture"},
    {".mat", "Material"},    {".anim", "AnimationClip"}, {".controller", "AnimationController"},
    {".mp3", "AudioClip"},   {".ogg", "AudioClip"},      {".mesh", "Mesh"},
    {".atlas", "Atlas"},     {".prefab", "Template"},    {".txt", "TextAsset"},
    {".bytes", "TextAsset"}, {".mixer", "AudioMixer"},   {".font", "Font"}};

// Ignores case; empty for an extension that is not in the table. The result points into the
// constant table, so it stays valid.
std::string_view AssetKindOf(const std::string& path) {
  std::string name = Lower(path);
  for (auto [ending, kind] : kKinds)
    if (name.ends_with(ending)) return kind;
  return {};
}

bool Contains(const std::string& text, std::string_view part) { return text.find(part) != std::string::npos; }

ResourceManager& Manager() { return ResourceManager::Instance(); }

std::shared_ptr<NewResourceData> ResourceEntryOf(const std::string& path) {
  return Manager().GetResourceData(Manager().GetResourceKey(path).value_or(""));
}

// Loads an asset of an open bundle; none if damaged.
LoadedAsset Take(const std::string& path, const std::string& type) {
  // The type name picks the reader. An unknown one is logged and gives none before the asset is
  // touched.
  auto* kind = ::Assets::FindType(type);
  LoadedAsset asset;
  if (!kind)
    LogError("nothing reads assets of the type " + type);
  else
    RunGuarded("asset " + path, [&] { asset = ::Assets::Load(path, *kind); });
  // This reference is what lets RemoveUnusedAssetBundles see that the bundle is in use. It is
  // weak, so the caller has to hold the asset.
  if (asset) Manager().AddResourceReference(ResourceKey(path), asset);
  return asset;
}

std::shared_ptr<ResourceLoader::Assets> ReadAllAssets(const std::string& path, const std::string& type,
                                                      const Bundle& bundle) {
  auto all = std::make_shared<ResourceLoader::Assets>();
  for (std::string name : bundle.Names()) {
    if (!name.starts_with(kAssetFolder)) continue;
    // Asset paths are relative to this folder, as ReadAsset adds it again.
    name.erase(0, kAssetFolder.size());
    std::string kind(AssetKindOf(name));
    // Files of unknown kind are skipped. An empty type admits the known kinds; "Texture" admits
    // .png and .jpg alike.
    if (kind.empty() || (!type.empty() && kind != type)) continue;
    if (auto asset = Take(name, kind)) all->push_back(asset);
  }
  // Take registered each asset under the key of its own path. This adds the key of the requested
  // path, so that bundle also counts as used while one of the assets lives.
  Manager().AddResourcesReference(ResourceKey(path), *all);
  return all;
}

}  // namespace

std::string ResourceLoader::TypeName(const std::type_info& type) { return reflect::ScriptName(type); }

LoadedAsset ResourceLoader::Load(std::string path, std::string type) {
  SCRIPTED_STATIC(ResourceLoader, Load, path, type);
  std::string key = Manager().GetResourceKey(path).value_or("");
  if (key.empty()) return Missing::Report("asset", path), nullptr;
  // Needs no message of its own for a bundle that fails, as the manager logs that.
  return Manager().LoadAssetBundle(key) ? Take(path, type) : nullptr;
}

// Tells whether the resource is listed, not whether its file is on the device: an optional one may
// still have to be downloaded.
bool ResourceLoader::Exists(std::string path) {
  SCRIPTED_STATIC(ResourceLoader, Exists, path);
  return ResourceEntryOf(path) != nullptr;
}

Held<ResourceLoader::Assets> ResourceLoader::LoadAll(std::string path, std::string type) {
  SCRIPTED_STATIC(ResourceLoader, LoadAll, path, type);
  std::string key = Manager().GetResourceKey(path).value_or("");
  auto bundle = key.empty() ? nullptr : Manager().LoadAssetBundle(key);
  // None means that the bundle is unknown or did not open; a bundle without matching assets gives
  // an empty list.
  return bundle ? ReadAllAssets(path, type, *bundle) : nullptr;
}

void ResourceLoader::LoadAsync(std::string path, std::string type, ParamCallBack callback) {
  SCRIPTED_STATIC(ResourceLoader, LoadAsync, path, type, callback);
  Routines::Start(&Manager(), LoadResAsync(path, type, callback), "LoadResAsync");
}

// The parameters are taken by value because the routine must own them across its waits. The
// callback runs once, with an empty value on failure.
Routine ResourceLoader::LoadResAsync(std::string path, std::string type, ParamCallBack callback) {
  auto entry = ResourceEntryOf(path);
  // Raw and unknown resources go straight to the messages below and do not wait for their turn.
  if (entry && !NewResourceDataExtension::IsUnpackage(entry)) {
    while (isAsyncLoading) co_await NextFrame();
    // The destructor clears the flag on each way out of the scope, including when the routine is
    // destroyed while it waits. A flag left set would stall later loads and the removal of
    // bundles.
    struct Taken {  // marks the loader as busy in this scope
      Taken() { isAsyncLoading = true; }
      ~Taken() { isAsyncLoading = false; }
    } taken;
    auto state = std::make_shared<AssertBundleAsyncLoader>();
    co_await Manager().LoadAssetBundleAsync2(entry->key, state, 1, {});
    state->progress = 1;
    if (state->assetBundle) {
      co_await NextFrame();
      // Still inside the busy scope, so the new bundle cannot be removed as unused before Take has
      // registered the asset. A bundle load started by the callback waits until this routine has
      // left the scope.
      callback(Take(path, type));
      co_return;
    }
  }
  // An entry decides by its own data whether it is raw; without one, the path's text has to do. A
  // listed bundle that failed to open gets no message here, having been logged before.
  if (entry ? NewResourceDataExtension::IsUnpackage(entry) : Contains(path, "Unpackage"))
    LogError("The source : " + path + " is Unpackage resource!");
  else if (!entry)
    Missing::Report("asset", path);
  callback(Value());
}

Held<AssetStream> ResourceLoader::LoadUnpackageResStream(std::string path) {
  SCRIPTED_STATIC(ResourceLoader, LoadUnpackageResStream, path);
  bool packaged = false;
  // The manager sets `packaged` if the file lies in the installed package, which needs another way
  // to open it than a file on disk.
  std::string file = Manager().GetUnpackageResPath(path, packaged);
  if (file.empty()) return nullptr;
  return packaged ? ResourceManager::GetStreamingFile(file) : AssetStream::OpenFile(file);
}

std::optional<Bytes> ResourceLoader::LoadUnpackageResBuffer(std::string path) {
  SCRIPTED_STATIC(ResourceLoader, LoadUnpackageResBuffer, path);
  auto stream = LoadUnpackageResStream(path);
  // A missing file gives no value, an empty file an empty buffer.
  return stream ? std::optional(stream->ReadAll()) : std::nullopt;
}

namespace {

// What a caller accepts: resources in bundles, raw files, or both.
enum class Kind { Bundle, Raw, Any };

// True just for a listed optional resource of the wanted kind, so callers may use `entry` without
// a check after it.
bool IsOptionalOfKind(const std::string& path, const std::shared_ptr<NewResourceData>& entry, Kind kind) {
  bool raw = entry && NewResourceDataExtension::IsUnpackage(entry);
  if (entry && Contains(entry->path, "Optional") && (kind == Kind::Any || raw == (kind == Kind::Raw)))
    return true;
  // An unlisted path that looks right is refused without an error. For Raw,
  // "Optional/Unpackage/a.txt" passes quietly, while for Bundle the same path is logged as a
  // mistake.
  bool expected = !entry && Contains(path, "Optional") &&
                  (kind == Kind::Any ||
                   Contains(path, "Unpackage") == (kind == Kind::Raw));  // an update may bring the file
  if (expected) return false;
  bool either = kind == Kind::Raw || (kind == Kind::Any && entry);
  LogError("The source : " + path +
           (either ? " is not Optional and UnpackageRes resource!" : " is not Optional resource!"));
  return false;
}

// Downloads missing files of an optional resource, then runs `step`; at once if none is missing.
ResourceLoader::Task RunAfterDownload(const std::string& key, std::function<void()> step) {
  auto files = Manager().GetOptionalNeedDownladList(key);
  // The step runs before this returns, so a caller's callback may be done by the time it receives
  // the empty task.
  if (files.empty()) return step(), nullptr;
  // The download's result is not looked at. If files are still missing, the load in `step` fails
  // and reports it in the usual way.
  return Qm::Downloader::DownloadFiles(files, [step](Value) { step(); });
}

}  // namespace

ResourceLoader::Task ResourceLoader::LoadOptionalRes(std::string path, std::string type,
                                                     ParamCallBack callback) {
  SCRIPTED_STATIC(ResourceLoader, LoadOptionalRes, path, type, callback);
  auto entry = ResourceEntryOf(path);
  if (!IsOptionalOfKind(path, entry, Kind::Bundle)) return callback(Value()), nullptr;
  // The step copies what it needs, since a download ends long after this call has returned.
  return RunAfterDownload(
      entry->key, [=] { callback(Manager().LoadAssetBundle(entry->key) ? Take(path, type) : nullptr); });
}

ResourceLoader::Task ResourceLoader::LoadOptionalResAll(std::string path, std::string type,
                                                        ParamCallBack callback) {
  SCRIPTED_STATIC(ResourceLoader, LoadOptionalResAll, path, type, callback);
  auto entry = ResourceEntryOf(path);
  if (!IsOptionalOfKind(path, entry, Kind::Bundle)) return callback(Value()), nullptr;
  return RunAfterDownload(entry->key, [=] { callback(LoadAll(path, type)); });
}

ResourceLoader::Task ResourceLoader::LoadOptionalResAll(std::string path, ParamCallBack callback) {
  SCRIPTED_STATIC(ResourceLoader, LoadOptionalResAll, path, callback);
  // The empty type asks for assets of the known kinds.
  return LoadOptionalResAll(path, {}, callback);
}

ResourceLoader::Task ResourceLoader::LoadOptionalUnpackageResStream(std::string path,
                                                                    ParamCallBack callback) {
  SCRIPTED_STATIC(ResourceLoader, LoadOptionalUnpackageResStream, path, callback);
  auto entry = ResourceEntryOf(path);
  if (!IsOptionalOfKind(path, entry, Kind::Raw)) return callback(Value()), nullptr;
  return RunAfterDownload(entry->key, [=] { callback(LoadUnpackageResStream(path)); });
}

ResourceLoader::Task ResourceLoader::LoadOptionalUnpackageResBuffer(std::string path,
                                                                    ParamCallBack callback) {
  SCRIPTED_STATIC(ResourceLoader, LoadOptionalUnpackageResBuffer, path, callback);
  auto entry = ResourceEntryOf(path);
  if (!IsOptionalOfKind(path, entry, Kind::Raw)) return callback(Value()), nullptr;
  return RunAfterDownload(entry->key, [=] {
    auto bytes = LoadUnpackageResBuffer(path);
    // Keeps a missing file apart from an empty one: the first gives an empty value, the second a
    // buffer of no bytes.
    callback(bytes ? Value(*bytes) : Value());
  });
}

ResourceLoader::Task ResourceLoader::DownloadOptionalRes(std::string path, VoidCallBack callback) {
  SCRIPTED_STATIC(ResourceLoader, DownloadOptionalRes, path, callback);
  auto entry = ResourceEntryOf(path);
  // The callback also runs when the path is refused. It takes no argument, so it means that the
  // request is over, not that the files are there.
  if (!IsOptionalOfKind(path, entry, Kind::Any)) return callback(), nullptr;
  return RunAfterDownload(entry->key, [callback] { callback(); });
}

void ResourceLoader::LoadOptionalAsync(std::string path, std::string type, ParamCallBack callback) {
  SCRIPTED_STATIC(ResourceLoader, LoadOptionalAsync, path, type, callback);
  Routines::Start(&Manager(), LoadOptionalResAsync(path, type, callback), "LoadOptionalResAsync");
}

Routine ResourceLoader::LoadOptionalResAsync(std::string path, std::string type, ParamCallBack callback) {
  auto entry = ResourceEntryOf(path);
  if (!IsOptionalOfKind(path, entry, Kind::Bundle)) {
    callback(Value());
    co_return;
  }
  // Shared, because the download may finish after this routine is gone. If nothing is missing, it
  // is set before the loop below, which then waits for no frame.
  auto done = std::make_shared<bool>(false);
  RunAfterDownload(entry->key, [done] { *done = true; });
  while (!*done) co_await NextFrame();
  // Looks the entry up anew, waits for its turn and calls the callback itself, so it must not be
  // called here as well.
  co_await LoadResAsync(path, type, callback);
}

}  // namespace Common
