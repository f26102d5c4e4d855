/*
 * Decides whether each game file is read from the data directory or from the installed package,
 * and works out which files must be downloaded. A path becomes a key, the key finds a list entry,
 * and the entry gives the file name, the checksum and the other entries it depends on. Init has to
 * run before such lookups: it loads the package's list, refreshes the local copy when the client's
 * version has changed, loads that copy and checks the files the first screen needs. Repair mode,
 * read from the settings, makes the later lookups ignore the data directory.
 */
#include "client/resources/resource_manager.hpp"

#include <fstream>

#include "client/core/lua_manager.hpp"
#include "client/resources/downloader.hpp"
#include "client/resources/fetched_pictures.hpp"
#include "engine/data/checksum.hpp"
#include "engine/data/mapped_file.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/device/settings.hpp"

namespace Common {

CLASS(ResourceManager, LuaObjectBase);
MAY_BE_NONE(ResourceManager, NeedDownloadFile, 0);
MAY_BE_NONE(ResourceManager, GetReferenceResource, 0);
FIELDS(ResourceManager, CodeVersion, DataPath, StreamingPath, ResourceUrl, ResourceUrl2, IsLuaDebug,
       ResourceList, StreamingResourceList);

namespace {

// The package and the data directory use the same name, so copying the package's list replaces the
// local one.
constexpr const char* kListName = "NewResourceList.ab";
// Held while SaveProtoBin writes, so that its calls on several threads cannot mix their output.
std::mutex saving;

std::string SuffixOrDefault(std::string suffix) { return suffix.empty() ? ".ab" : suffix; }

// Looks in the OBB archive first. The second archive needs another prefix: with the default
// StreamingPath, "info.dat" is sought as "GameResources/info.dat" and then as
// "assets/GameResources/info.dat".
std::optional<std::string> ReadStreamingFile(const std::string& name) {
  std::string full = ResourceManager::StreamingPath + name;
  if (auto bytes = ObbAssetLoad::Archive()->Read(full)) return bytes;
  return StreamingAssetLoad::Archive()->Read("assets/" + full);
}

std::string BoolText(bool value) { return value ? "True" : "False"; }

}  // namespace

ResourceManager::ResourceManager() {
  DataPath = Device::persistentPath + "/files/";
  LogInfo("dataPath : " + DataPath);
  LogInfo("streamingPath : " + StreamingPath);
  LogInfo("obbPath : " + GoogleObbPath::GetMainObbPath());
  if (HasStreamingFile("info.dat")) packagedKey = ReadStreamingFile("info.dat").value_or("");
  // If this file exists, its content replaces a key read from the package above.
  if (std::ifstream file("GameResources/info.dat", std::ios::binary); file)  // desktop layout
    packagedKey.assign(std::istreambuf_iterator<char>(file), {});
  // An asset is tracked only if the key of its path belongs to a bundle in `loaded`; other assets
  // are ignored here.
  Assets::WhenLoaded([this](const std::shared_ptr<Asset>& asset) {
    if (std::string key = ResourceKey(asset->path); loaded.contains(key)) AddResourceReference(key, asset);
  });
}

ResourceManager::~ResourceManager() {
  reflect::RunWithoutScripts("the end of the downloads", Qm::Downloader::DropAll);
  // The asset source and the load hook both capture `this`, so they must be gone before the
  // members are destroyed.
  Assets::RemoveSource("bundles");
  Assets::WhenLoaded(nullptr);
}

bool ResourceManager::Init() {
  SCRIPTED(ResourceManager, Init);
  // Comes first because LoadResourceList falls back on this list, and the check at the end takes
  // the checksums of packaged files from it.
  LoadStreamingResourceList();
  // The flag is left by an earlier Init that failed its final check.
  repair = Settings::GetInt("FIX_GAME_CLIENT") == 1;
  bool changed = false;
  if (repair) {
    LogError("Run to fix game client!!");
    CopyStreamingFile(kListName, DataPath + kListName);
  } else {
    float code = Settings::GetFloat("CLIENT_CODE_VERSION", -1);
    int native = GoogleObbPath::GetApkVerCode();
    // The tolerance absorbs rounding of the stored float: 18.1 against 18.1 is no change, 18.2 is
    // one. On a first start the default of -1 differs from CodeVersion, so the list is copied.
    changed = std::abs(code - CodeVersion) > 0.01f || native != Settings::GetInt("NATIVE_VERSION_CODE", -1);
    LogInfo("newVersion : " + BoolText(changed));
    if (changed) {
      CopyStreamingFile(kListName, DataPath + kListName);
      // CopyStreamingFile reports no failure, so the copy is read back and compared before the new
      // versions are stored.
      if (Files::Read(DataPath + kListName) ==
          ReadStreamingFile(kListName)) {  // else the next start tries again
        Settings::SetFloat("CLIENT_CODE_VERSION", CodeVersion);
        Settings::SetInt("NATIVE_VERSION_CODE", native);
        Settings::Save();
      }
    }
  }
  LoadResourceList();
  // A repairing start skips the check below, so it cannot end in another failure.
  if (repair) return true;
  // Needs both lists, and must precede the check: an outdated copy in the data directory would
  // hide the package's good file and fail the start.
  if (changed) DropOldCopies();

  // Without these files, nothing would appear on the screen.
  for (const char* path : {"Game.scene", "Install/Unpackage/Lua.bin", "Install/Unpackage/Data.bin",
                           "UI/LD/Install/LaunchWindow.tmpl"}) {
    // Each path must be listed, and neither its file nor a dependency may need a download. An
    // empty key means the list lacks the path.
    std::string key = GetResourceKey(path).value_or("");
    if (!key.empty() && GetOptionalNeedDownladList(key).empty()) continue;
    LogError(key.empty() ? std::string("ResouceManager Init fail! resourceName ") + path
                         : "ResouceManager Init fail 2!");
    Settings::SetInt("FIX_GAME_CLIENT", 1);
    Settings::Save();
    return false;
  }
  return true;
}

// Deletes files of earlier updates that would hide newer ones of a new package.
void ResourceManager::DropOldCopies() {
  if (!ResourceList || !StreamingResourceList) return;
  for (auto& entry : StreamingResourceList->GetUnits()) {
    std::string name = GetResourceFileName(entry->key, entry->suffix);
    // Only files that the package also carries are compared, so files that exist only as downloads
    // stay. If the copy's checksum is 5 and the package's entry says 7, the copy is deleted and
    // PlaceOf turns to the package.
    auto crc = HasStreamingFile(name) ? Crc32OfFile(DataPath + name) : std::nullopt;
    if (crc && crc != entry->crc) Files::Delete(DataPath + name);
  }
}

void ResourceManager::LoadStreamingResourceList() {
  SCRIPTED(ResourceManager, LoadStreamingResourceList);
  // Reset first, so that a failed read leaves null and not the list of an earlier call.
  StreamingResourceList = nullptr;
  try {
    if (auto bytes = ReadStreamingFile(kListName)) StreamingResourceList = ResourceTable::Read(*bytes);
  } catch (const std::exception& error) {
    LogError(error.what());
  }
  if (StreamingResourceList)
    LogInfo("Streaming Resource count : " + std::to_string(StreamingResourceList->Count()));
  else
    LogError("StreamingResourceList load fail!!!");
}

void ResourceManager::LoadResourceList() {
  SCRIPTED(ResourceManager, LoadResourceList);
  std::string path = DataPath + kListName;
  ResourceList = LoadResourceDatas(path);
  // A missing, damaged or empty local list is replaced by the package's and read once more. If
  // there is still no table, the package's list already in memory serves.
  if (!ResourceList || !ResourceList->Count()) {
    CopyStreamingFile(kListName, path);
    ResourceList = LoadResourceDatas(path);
    if (!ResourceList) ResourceList = StreamingResourceList;  // full disk: start anyway
  }
  if (!ResourceList) return LogError("ResourceList load fail!!!");
  // A template and its references must come from the same bundles: after an update, new windows must not get
  // old parts that the launch screen still shows.
  ClearLoadedAssetBundles();
  Assets::RemoveSource("bundles");
  Assets::AddSource("bundles",
                    [this](std::string_view path) { return ReadAsset(FetchedPictures::Choose(path)); });
  LogInfo("Resource count : " + std::to_string(ResourceList->Count()));
  // Inverts the dependencies: if A and B both need C, dependants[C] becomes {A, B}. Without the
  // clearing, a second load would append the same keys again.
  dependants.clear();
  for (auto& entry : ResourceList->GetUnits())
    for (auto& needed : entry->depends) dependants[needed].push_back(entry->key);
}

// A missing file and a damaged one both give null, but only the damaged one is logged.
std::shared_ptr<ResourceTable> ResourceManager::LoadResourceDatas(const std::string& path) {
  auto file = MappedFile::Open(path);
  if (!file) return nullptr;
  try {
    return ResourceTable::Read(file->Bytes());
  } catch (const std::exception& error) {
    LogError(path + ": " + error.what());
    return nullptr;
  }
}

// Does nothing if the package lacks `name`. A caller that depends on the copy must check `target`
// itself.
void ResourceManager::CopyStreamingFile(std::string name, std::string target) {
  SCRIPTED(ResourceManager, CopyStreamingFile, name, target);
  if (auto bytes = ReadStreamingFile(name))
    RunGuarded("copying " + name, [&] { Files::Write(target, *bytes); });
}

// Any path can be hashed, so the lookup decides whether the key is returned.
std::optional<std::string> ResourceManager::GetResourceKey(std::string path) {
  SCRIPTED(ResourceManager, GetResourceKey, path);
  std::string key = ResourceKey(path);
  return GetResourceData(key) ? std::optional(key) : std::nullopt;
}

// The list wins over an entry that scripts supply for the same key. Callers pass an empty key for
// an unknown path; it matches no list entry, since listed keys have 32 characters.
Held<NewResourceData> ResourceManager::GetResourceData(std::string key) {
  SCRIPTED(ResourceManager, GetResourceData, key);
  if (auto entry = ResourceList ? ResourceList->Find(key) : nullptr) return entry;
  if (!HostCallLuaFunctions::LuaHashConfigToCS) return nullptr;
  // Scripts may add files that no list has.
  return HostCallLuaFunctions::LuaHashConfigToCS("Common.NewResourceData", key)
      .To<std::shared_ptr<NewResourceData>>();
}

// Spreads the files over subfolders named after the first two characters of the key: a key
// starting with "3f" and no suffix gives "3f/3f....ab".
std::string ResourceManager::GetResourceFileName(std::string key, std::string suffix) {
  return key.substr(0, 2) + "/" + key + SuffixOrDefault(suffix);
}

bool ResourceManager::HasStreamingFile(const std::string& name) {
  std::string full = StreamingPath + name;
  return ObbAssetLoad::Archive()->ExistsFile(full) ||
         StreamingAssetLoad::Archive()->ExistsFile("assets/" + full);
}

// Unlike the calls on Archive(), these take the path without the "assets/" prefix.
Held<AssetStream> ResourceManager::GetStreamingFile(std::string name) {
  SCRIPTED_STATIC(ResourceManager, GetStreamingFile, name);
  std::string full = StreamingPath + name;
  return ObbAssetLoad::ExistsFile(full) ? ObbAssetLoad::GetFile(full) : StreamingAssetLoad::GetFile(full);
}

// A packaged path is relative to StreamingPath, the other is complete. The package itself is not
// searched, so `packaged` does not prove that the file is there.
ResourceManager::Place ResourceManager::PlaceOf(const NewResourceData& entry) const {
  std::string name = GetResourceFileName(entry.key, entry.suffix);
  if (!repair && Files::Exists(DataPath + name)) return {DataPath + name, false};
  return {name, true};
}

// `packaged` is reset at the start, so it is false whenever the result is empty.
std::string ResourceManager::GetUnpackageResPath(std::string path, bool& packaged) {
  SCRIPTED(ResourceManager, GetUnpackageResPath, path, packaged);
  packaged = false;
  auto entry = GetResourceData(GetResourceKey(path).value_or(""));
  if (!entry) return {};
  if (!NewResourceDataExtension::IsUnpackage(entry)) {
    LogError(path + " is not Unpackage resource!! 1");
    return {};
  }
  auto place = PlaceOf(*entry);
  packaged = place.packaged;
  return place.path;
}

std::string ResourceManager::GetFilePath(std::string path) {
  SCRIPTED_STATIC(ResourceManager, GetFilePath, path);
  auto& manager = Instance();
  auto entry = manager.GetResourceData(manager.GetResourceKey(path).value_or(""));
  if (!entry) return Device::dataPath + "/ExportResources/" + path;  // developers' layout
  auto place = manager.PlaceOf(*entry);
  return place.packaged ? StreamingPath + place.path : place.path;
}

std::vector<std::shared_ptr<Qm::DownloadFile>> ResourceManager::GetOptionalNeedDownladList(std::string key) {
  SCRIPTED(ResourceManager, GetOptionalNeedDownladList, key);
  std::vector<std::shared_ptr<Qm::DownloadFile>> files;
  // Lists an entry that several others share only once, and ends the walk if dependencies form a
  // circle.
  std::unordered_set<std::string> seen;
  for (std::vector next{key}; !next.empty();) {
    const std::string one = std::move(next.back());
    next.pop_back();
    auto entry = GetResourceData(one);
    if (!entry || !seen.insert(one).second) continue;
    // Pushed in reverse because the stack is popped from its end: if A needs B and C, the order is
    // A, B, C.
    next.insert(next.end(), entry->depends.rbegin(), entry->depends.rend());
    std::string name = GetResourceFileName(one, entry->suffix);
    // A copy in the data directory is judged alone, even if the package has a good one, because
    // PlaceOf would read that copy.
    auto crc = repair ? std::nullopt : Crc32OfFile(DataPath + name);
    // The packaged file is not read: the checksum in the package's list stands for it, provided
    // the file is present.
    if (!crc && StreamingResourceList)
      if (auto packaged = StreamingResourceList->Find(one); packaged && HasStreamingFile(name))
        crc = packaged->crc;
    // With no file in either place `crc` is empty, which equals no checksum, so the file is listed
    // for download.
    if (crc == entry->crc) continue;
    // The server's addresses have no two-character subfolder; only the save path does.
    std::string file = one + SuffixOrDefault(entry->suffix);
    files.push_back(GetDownladFile(ResourceUrl + file, ResourceUrl2 + file, DataPath + name, entry));
  }
  return files;
}

Held<Qm::DownloadFile> ResourceManager::GetDownladFile(std::string url, std::string url2,
                                                       std::string savePath,
                                                       std::shared_ptr<NewResourceData> entry) {
  auto file = std::make_shared<Qm::DownloadFile>(url, url2, savePath, entry->size, entry->crc, false);
  file->LimitSize(entry->size);
  if (Qm::Downloader::downloadType && !entry->rootname.empty())
    file->SetBigDownloadParam(ResourceUrl + entry->rootname, ResourceUrl2 + entry->rootname, entry->startpos,
                              entry->endpos, entry->bigfile);
  return file;
}

// Skips unknown paths. Repeats are removed only among the dependencies of one path, so two paths
// that share a bundle list it twice.
std::vector<std::shared_ptr<Qm::DownloadFile>> ResourceManager::NeedDownloadFiles(
    std::vector<std::string> paths) {
  SCRIPTED_STATIC(ResourceManager, NeedDownloadFiles, paths);
  std::vector<std::shared_ptr<Qm::DownloadFile>> files;
  for (auto& path : paths)
    if (std::string key = Instance().GetResourceKey(path).value_or(""); !key.empty())
      for (auto& file : Instance().GetOptionalNeedDownladList(key)) files.push_back(file);
  return files;
}

// Null means that the path is unknown; an empty list means that nothing needs downloading.
std::shared_ptr<std::vector<std::shared_ptr<Qm::DownloadFile>>> ResourceManager::NeedDownloadFile(
    std::string path) {
  SCRIPTED_STATIC(ResourceManager, NeedDownloadFile, path);
  std::string key = Instance().GetResourceKey(path).value_or("");
  if (key.empty()) return nullptr;
  return std::make_shared<std::vector<std::shared_ptr<Qm::DownloadFile>>>(
      Instance().GetOptionalNeedDownladList(key));
}

void ResourceManager::SetOptionalResourveLevel(int level) {
  SCRIPTED_STATIC(ResourceManager, SetOptionalResourveLevel, level);
  auto levels = static_cast<unsigned>(Settings::GetInt("RESOURCE_OPTIONAL_STATE"));
  // Adds one level and keeps those already set: level 3 sets bit 2, so a stored 1 becomes 5. The
  // unsigned remainder keeps the shift within 0 to 31, even for level 0, which gives bit 31.
  Settings::SetInt("RESOURCE_OPTIONAL_STATE",
                   static_cast<int>(levels | 1u << (static_cast<unsigned>(level - 1) % 32)));
}

bool ResourceManager::CanWrite() {
  SCRIPTED_STATIC(ResourceManager, CanWrite);
  bool written = false;
  RunGuarded("writing into the game's folder", [&] {
    const std::string file = Files::Join(Device::persistentPath, "room");
    // One mebibyte is written because a tiny file could still fit on a nearly full disk. `written`
    // is set last, so an error in any step leaves it false.
    Files::Write(file, std::string(1 << 20, ' '));
    Files::Delete(file);
    written = true;
  });
  return written;
}

void ResourceManager::SaveProtoBin(std::string path, std::shared_ptr<Message> record, bool updating) {
  SCRIPTED_STATIC(ResourceManager, SaveProtoBin, path, record, updating);
  try {
    std::string body = record->Encode(), file;
    // Puts the checksum in front with its lowest byte first, whatever the machine's byte order:
    // 0x12345678 becomes 78 56 34 12.
    for (std::uint32_t crc = Crc32(body), i = 0; i < 4; ++i) file += static_cast<char>(crc >> (8 * i));
    file += body;
    if (updating) return;
    std::lock_guard lock(saving);
    Files::Write(path, file);
  } catch (const std::exception& error) {
    LogError("Save Proto file : " + path + " fail!");
    LogError(error.what());
  }
}

// Unlike SaveProtoBin, this adds no checksum, takes no lock and catches no errors.
void ResourceManager::SaveResourceDatas(std::string path, std::shared_ptr<ResourceDatas> datas) {
  SCRIPTED_STATIC(ResourceManager, SaveResourceDatas, path, datas);
  Files::Write(path, datas->Encode());
}

}  // namespace Common
