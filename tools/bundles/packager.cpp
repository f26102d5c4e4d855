/*
 * Turns assets held in memory into a ZIP package, a folder of files for the update server, and
 * patches between packages. Add collects the assets; Files then builds, once, the bytes and the
 * list entry of each, with its type, dependencies, checksum and place in a packed file.
 * WritePackage and WriteServerFiles both draw on that result, so their lists agree. WritePatches
 * is separate and works from finished packages on disk.
 */
#include "tools/bundles/packager.hpp"

#include <zstd.h>

#include <memory>
#include <unordered_set>

#include "client/core/rc4.hpp"
#include "client/resources/patch_configs.hpp"
#include "client/resources/resource_loader.hpp"
#include "client/resources/resource_manager.hpp"
#include "engine/data/checksum.hpp"
#include "engine/data/lzma.hpp"
#include "engine/data/rc4.hpp"
#include "engine/device/files.hpp"
#include "tools/build/build.hpp"

namespace fs = std::filesystem;
using Common::NewResourceDatas;
using Common::ResourceManager;

namespace {

constexpr const char* kList = "NewResourceList.ab";

// Rounds up, so that a file of 1 byte counts as 1 and one of 1025 bytes as 2.
int KiB(std::size_t bytes) { return static_cast<int>((bytes + 1023) / 1024); }

// Keeps the modification time of files with the same content. Comparing sizes first avoids reading
// most files that differ.
void WriteIfChanged(const fs::path& file, std::string_view bytes) {
  if (fs::exists(file) && fs::file_size(file) == bytes.size() && Build::Read(file) == bytes) return;
  Build::Write(file, bytes);
}

}  // namespace

void Packager::Add(std::string path, std::string bytes) {
  if (path == "setting.txt") {
    buildSettings = std::move(bytes);
    return;
  }
  // Discards the result cached by Files, which would lack the new asset.
  files.clear();
  // The key is in lower case, so paths that differ only in case count as duplicates and are
  // refused; the path itself keeps its case.
  auto key = Lower(path);
  if (!assets.emplace(key, std::pair(path, std::move(bytes))).second)
    throw std::runtime_error("two assets are named " + path);
}

int Packager::TypeOf(std::string_view path) {
  using enum Common::ResourceType;
  int type = 0;
  // Looks at folders alone: the file name is cut off, so a file called "Optional.png" does not
  // become optional by its name.
  for (auto folder : Split(path.substr(0, path.find_last_of('/') + 1), '/')) {
    if (SameText(folder, "Unpackage")) type |= static_cast<int>(Unpackage);
    if (folder == "Install") type |= static_cast<int>(Install);
    if (!folder.starts_with("Optional")) continue;
    type |= static_cast<int>(Optional);
    // The level follows "Optional_", which has 9 characters: "Optional_3" sets the Optional flag
    // and the same flag shifted left by 3. The min keeps substr from throwing on a bare
    // "Optional", which has 8.
    if (auto level = ToNumber<int>(folder.substr(std::min<std::size_t>(folder.size(), 9)));
        level && *level >= 1 && *level <= 10)
      type |= static_cast<int>(Optional) << *level;
  }
  return type;
}

// Returns the assets that `bytes` names in quotes or in a quoted list.
std::vector<std::string> Packager::FindDependencies(const std::string& path, const std::string& bytes) const {
  std::vector<std::string> depends;
  // Starts with the asset's own path, so that it does not depend on itself.
  std::unordered_set<std::string> seen{Lower(path)};
  auto consider = [&](std::string name) {
    name = Lower(Trim(name));
    if (assets.contains(name) && seen.insert(name).second) depends.push_back(Common::ResourceKey(name));
  };
  // A zero byte marks binary data, which is not searched for names.
  if (bytes.find('\0') != std::string::npos) return depends;
  // The pieces include the text between quoted strings as well. That adds nothing unless it
  // matches an asset, and long pieces or those with line breaks are skipped.
  for (auto quoted : Split(bytes, '"')) {
    if (quoted.size() > 4096 || quoted.find('\n') != std::string_view::npos) continue;
    for (auto part : Split(quoted, ',')) {
      consider(std::string(part));
      // A quoted "Button" thus also finds "UI/Shared/Button.tmpl", if there is such an asset.
      consider("UI/Shared/" + std::string(Trim(part)) + ".tmpl");               // a template piece
      if (part.starts_with("Optional")) consider(std::string(part) + ".tmpl");  // downloaded when needed
    }
  }
  return depends;
}

const std::vector<Packager::File>& Packager::Files() {
  if (!files.empty()) return files;
  // The map is ordered by lower-case path, so the same assets get the same order and places
  // whatever the order of the Add calls.
  for (auto& [key, asset] : assets) {
    auto& [path, bytes] = asset;
    File file{std::make_shared<Common::NewResourceData>(), {}};
    auto& entry = *file.entry;
    entry.path = path;
    entry.key = Common::ResourceKey(path);
    entry.type = TypeOf(path);
    if (Common::NewResourceDataExtension::IsUnpackage(file.entry)) {
      file.bytes = bytes;
      entry.suffix = fs::path(path).extension().string();
    } else {
      file.bytes = Bundle::Write({{std::string(Common::kAssetFolder) + path, bytes}});
      entry.depends = FindDependencies(path, bytes);
    }
    // Checksum and size describe the bytes before WritePackage encrypts them, which are also the
    // bytes the server offers.
    entry.crc = Crc32(file.bytes);
    entry.size = KiB(file.bytes.size());
    files.push_back(std::move(file));
  }
  // Assigns each file its place in the packed files.
  std::int64_t place = 0;
  int packed = 0;
  for (auto& file : files) {
    auto size = static_cast<std::int64_t>(file.bytes.size());
    // Starts a new packed file when this one would exceed the limit. With a limit of 8 MiB, files
    // of 5, 2 and 3 MiB go to 0-5 and 5-7 of the first and to the start of the second. A file
    // above the limit gets a packed file to itself; testing place > 0 avoids leaving an empty one
    // before it.
    if (place > 0 && place + size > settings.packedSize) place = 0, ++packed;
    file.entry->rootname = "packed" + std::to_string(packed) + ".bin";
    file.entry->startpos = static_cast<int>(place);
    file.entry->endpos = static_cast<int>(place + size);
    file.entry->bigfile = true;
    place += size;
  }
  return files;
}

void Packager::WritePackage(const Path& target) {
  ZipWriter zip;
  const std::string folder = "assets/" + ResourceManager::StreamingPath;
  // Without settings of its own, the package gets an empty JSON object, encrypted with the
  // built-in key.
  zip.Add("assets/setting.txt", buildSettings.empty() ? Rc4Text("{}", Rc4::BuiltInKey()) : buildSettings,
          false);
  zip.Add(folder + "info.dat", settings.bundleKey, false);
  NewResourceDatas list;
  // Lists every file, including the optional ones that the loop below leaves out of the package.
  for (auto& file : Files()) list.resources.push_back(file.entry);
  zip.Add(folder + kList, list.Encode(), false);
  for (auto& file : Files()) {
    using Flags = Common::NewResourceDataExtension;
    if (Flags::IsOptional(file.entry) && !Flags::IsInstall(file.entry)) continue;
    // Raw files are stored as they are, and an empty key turns encryption off for the bundles too.
    bool plain = Flags::IsUnpackage(file.entry) || settings.bundleKey.empty();
    zip.Add(folder + ResourceManager::GetResourceFileName(file.entry->key, file.entry->suffix),
            plain ? file.bytes : Rc4Text(file.bytes, settings.bundleKey), false);
  }
  Build::Write(target, zip.Finish());
}

void Packager::WriteServerFiles(const Path& folder) {
  Path android = folder / "Android";
  // Gathers the name of each file that belongs to this release; whatever else is in the folder is
  // deleted at the end.
  std::unordered_set<std::string> names{"newversion.txt", kList};
  NewResourceDatas list;
  std::map<std::string, std::string> packed;
  for (auto& file : Files()) {
    auto& entry = *file.entry;
    list.resources.push_back(file.entry);
    // Appending in the order of Files reproduces the start and end positions it assigned; another
    // order would make the ranges point at the wrong bytes.
    packed[entry.rootname] += file.bytes;
    std::string name = entry.key + (entry.suffix.empty() ? ".ab" : entry.suffix);
    names.insert(name);
    WriteIfChanged(android / name, file.bytes);
  }
  for (auto& [name, bytes] : packed) {
    names.insert(name);
    WriteIfChanged(android / name, bytes);
  }
  std::string bytes = list.Encode();
  // The list follows the files it names, and the version file comes last, so neither announces
  // something that is still to be written.
  WriteIfChanged(android / kList, Lzma::Pack(bytes));
  // The checksum is that of the list before compression, so it has to be compared with the
  // unpacked bytes.
  WriteIfChanged(android / "newversion.txt",
                 settings.version + " " + std::to_string(Crc32(bytes)) + " " + settings.versionText);
  for (auto& entry : fs::directory_iterator(android))
    if (!names.contains(entry.path().filename().string())) fs::remove(entry.path());
}

std::string Packager::MakePatch(std::string_view old, std::string_view made) {
  std::unique_ptr<ZSTD_CCtx, decltype(&ZSTD_freeCCtx)> context(ZSTD_createCCtx(), ZSTD_freeCCtx);
  auto set = [&](ZSTD_cParameter what, int value) { ZSTD_CCtx_setParameter(context.get(), what, value); };
  // Finds the smallest power of two that holds both packages, from 2^10 up to 2^30, so that
  // matches can reach back to the start of the old one. Two packages of 3 MiB need 6 MiB and get
  // 2^23, which is 8 MiB.
  int window = 10;
  while (window < 30 && (std::size_t{1} << window) < old.size() + made.size()) ++window;
  set(ZSTD_c_compressionLevel, 3);
  set(ZSTD_c_windowLog, window);
  set(ZSTD_c_enableLongDistanceMatching, 1);
  // The old package serves as a prefix for the next frame only and is not copied, so it must stay
  // alive until the compression ends. Unpacking needs exactly the same bytes as prefix.
  ZSTD_CCtx_refPrefix(context.get(), old.data(), old.size());
  // Reserves the worst case, so the output fits even if nothing can be compressed; the string is
  // cut to the real size afterwards.
  std::string patch(ZSTD_compressBound(made.size()), '\0');
  std::size_t size = ZSTD_compress2(context.get(), patch.data(), patch.size(), made.data(), made.size());
  if (ZSTD_isError(size))
    throw std::runtime_error(std::string("a patch could not be made: ") + ZSTD_getErrorName(size));
  patch.resize(size);
  return patch;
}

void Packager::WritePatches(const Path& folder, const Path& package, const std::string& newVersion,
                            const std::string& name, const std::string& channel,
                            const std::vector<std::pair<std::string, Path>>& older) {
  std::string made = Build::Read(package);
  WriteIfChanged(folder / ("_" + name + ".apk"), made);
  PatchConfigs configs;
  configs.newVersion = newVersion;
  // Copies the shared pointer, so what is filled in below also reaches the entry in configs.
  auto offered = configs.channels.emplace_back(std::make_shared<PatchChannel>());
  offered->name = channel;
  offered->md5_all = offered->md5_mini = Md5(made);
  offered->size_all = offered->size_mini = KiB(made.size());
  for (auto& [version, file] : older) {
    std::string old = Build::Read(file), bytes = MakePatch(old, made);
    auto patch = offered->patchs.emplace_back(std::make_shared<Patch>());
    patch->oldVersion = version;
    patch->oldmd5_all = patch->oldmd5_mini = Md5(old);
    // Named after the checksum of the old package, so patches from different packages get
    // different files.
    patch->patch_all = patch->patch_mini = patch->oldmd5_all + ".patch";
    patch->size_all = patch->size_mini = KiB(bytes.size());
    WriteIfChanged(folder / patch->patch_all, bytes);
  }
  // Written last, when the package and the patches it names are in place.
  WriteIfChanged(folder / "patchs.txt", configs.ToJson());
}
