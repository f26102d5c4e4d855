/*
 * Gives access to files in two zip archives, the application package and its expansion file, and
 * to plain files through the same stream class. Each loader shares one archive, opened on first
 * use and again after a release. An archive maps names to entry numbers, from which it makes
 * streams, whole contents or the place of an uncompressed entry. Names in the package get
 * "assets/" put in front, while those in the expansion file are used as they are.
 */
#include "client/resources/packaged_files.hpp"

#include "engine/data/mapped_file.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/device/phone.hpp"

CLASS(AssetStream, Object);
METHODS(AssetStream, Read, ReadAll, Length, CanSeek, Seek, Position, Close);
CLASS(AssetZip, Object);
METHODS(AssetZip, Init, InitFileList, FindFileStream, ExistsFile, EachAllFile, Release);
CLASS(StreamingAssetLoad, Object);
CLASS(ObbAssetLoad, Object);
CLASS(GoogleObbPath, Object);
FIELDS(GoogleObbPath, EXP_PATH);

namespace {

// Makes a mapped file readable like a zip entry, with a position of its own. It holds the mapping
// for as long as it may be read.
class PlainStream : public ZipStream {
 public:
  explicit PlainStream(std::shared_ptr<MappedFile> file) : file(std::move(file)) {}
  std::size_t Read(char* buffer, std::size_t size) override {
    // Copies what is left if that is less than `size`, and nothing at the end. The position must
    // not pass the end, or `copy` throws; `Seek` ensures that.
    size = file->Bytes().copy(buffer, size, position);
    position += size;
    return size;
  }
  bool CanSeek() const override { return true; }
  void Seek(std::uint64_t to) override {
    if (to > file->Bytes().size()) throw std::out_of_range("a position beyond the file's end");
    position = to;
  }
  std::uint64_t Position() const override { return position; }

 private:
  Held<MappedFile> file;
  std::uint64_t position = 0;
};

// An archive that opens once, on first use, thread-safely.
class Opened {
 public:
  using Path = std::string (*)();
  // Takes a function, so that the path is asked for on first use and not while globals are
  // constructed.
  explicit Opened(Path path) : path(path) {}
  std::shared_ptr<AssetZip> Get() {
    std::lock_guard lock(mutex);
    if (!archive) {
      // Kept even if `Init` finds no file: a missing archive then acts as an empty one and is not
      // looked for again until `Release`.
      archive = std::make_shared<AssetZip>();
      archive->Init(path());
    }
    return archive;
  }
  void Release() {
    std::lock_guard lock(mutex);
    archive.reset();  // readers keep it alive
  }

 private:
  Path path;
  std::mutex mutex;
  Held<AssetZip> archive;
};

Opened package([] { return Device::dataPath; });
Opened expansion([] { return GoogleObbPath::GetMainObbPath(); });
constexpr std::string_view kFolder = "assets/";

}  // namespace

AssetStream::AssetStream(std::unique_ptr<ZipStream> entry, std::uint64_t length)
    : source(std::move(entry)), length(length) {}

Held<AssetStream> AssetStream::OpenFile(const std::string& path) {
  auto file = MappedFile::Open(path);
  if (!file) return nullptr;
  // Read before `file` is moved from; within the call below, the order of the arguments would not
  // be certain.
  auto size = file->Bytes().size();
  return std::make_shared<AssetStream>(std::make_unique<PlainStream>(std::move(file)), size);
}

// Reads and seeks pass through here, so using a stream without a source throws instead of
// following a null pointer.
ZipStream& AssetStream::Source() const {
  if (!source) throw std::runtime_error("the stream is closed");
  return *source;
}

// Returns fewer bytes near the end: at position 90 of 100, a count of 20 gives 10. A negative
// count gives none.
Bytes AssetStream::Read(int count) {
  auto& from = Source();
  // The inner minimum keeps the unsigned difference from wrapping if the position lies beyond
  // `length`.
  std::uint64_t rest = length - std::min(length, from.Position());
  Bytes data;
  data.resize(std::min(rest, static_cast<std::uint64_t>(std::max(0, count))));
  std::size_t done = 0;
  // The source may deliver less than asked, so reading goes on until the buffer is full or nothing
  // more comes.
  while (done < data.size()) {
    std::size_t read = from.Read(data.data() + done, data.size() - done);
    if (!read) break;
    done += read;
  }
  data.resize(done);
  return data;
}

Bytes AssetStream::ReadAll() { return Bytes(Source().ReadAll()); }
bool AssetStream::CanSeek() const { return Source().CanSeek(); }
void AssetStream::Seek(std::int64_t position) { Source().Seek(static_cast<std::uint64_t>(position)); }
std::int64_t AssetStream::Position() const { return static_cast<std::int64_t>(Source().Position()); }

// A missing file leaves the archive empty without a message; other errors are logged and do not
// reach the caller. The password is ignored.
void AssetZip::Init(std::string path, std::string /*password*/) {
  if (!Files::Exists(path)) return;
  try {
    mZipfile = ZipArchive::Open(path);
    file = MappedFile::Open(path);
    InitFileList();
  } catch (const std::exception& error) {
    LogError(std::string("AssetZip.init error!") + error.what() + ",StackTrace:" + path);
  }
}

void AssetZip::InitFileList() {
  if (!mZipfile) return;
  auto& entries = mZipfile->Entries();
  for (std::size_t i = 0; i < entries.size(); ++i) {
    if (entries[i].isFolder) continue;
    // Lookups use the name in lower case, so the key must have that form, too.
    std::string key = ZipArchive::Key(entries[i].name);
    // A second entry with the same key could not be reached by name, so it is an error, which
    // `Init` logs.
    if (!mZipEntrys.emplace(key, i).second) throw std::runtime_error("two entries are named " + key);
    order.push_back(std::move(key));
  }
}

Held<AssetStream> AssetZip::FindFileStream(std::string name) {
  auto found = mZipEntrys.find(Lower(name));
  if (found == mZipEntrys.end()) {
    LogError("file: " + name + " not find!");
    return nullptr;
  }
  return std::make_shared<AssetStream>(mZipfile->Open(found->second),
                                       mZipfile->Entries()[found->second].size);
}

bool AssetZip::ExistsFile(std::string name) { return mZipEntrys.contains(Lower(name)); }

// Passes the keys, not the entries' original spelling, in the archive's order.
void AssetZip::EachAllFile(OnStringChange call) {
  for (auto& name : order) call(name);
}

// The names must go together with the archive: lookups use `mZipfile` unchecked once a name is
// found.
void AssetZip::Release() {
  mZipfile.reset();
  file.reset();
  mZipEntrys.clear();
  order.clear();
}

// Only a stored entry has a place, since its bytes lie unchanged in the archive and can be read
// there directly. A compressed entry gives none, just like a missing one.
std::optional<AssetZip::Place> AssetZip::FindPlace(const std::string& name) const {
  auto found = mZipEntrys.find(Lower(name));
  if (found == mZipEntrys.end() || !mZipfile->Entries()[found->second].isStored) return std::nullopt;
  return Place{mZipfile->DataOffset(found->second), mZipfile->Entries()[found->second].size};
}

// Unlike `FindFileStream`, this logs nothing for a missing name.
std::optional<std::string> AssetZip::Read(const std::string& name) const {
  auto found = mZipEntrys.find(Lower(name));
  if (found == mZipEntrys.end()) return std::nullopt;
  return mZipfile->Read(found->second);
}

Held<AssetZip> StreamingAssetLoad::Archive() { return package.Get(); }

void StreamingAssetLoad::Init() {
  SCRIPTED_STATIC(StreamingAssetLoad, Init);
  package.Get();
}

void StreamingAssetLoad::Release() {
  SCRIPTED_STATIC(StreamingAssetLoad, Release);
  package.Release();
}

Held<AssetStream> StreamingAssetLoad::GetFile(std::string fileName) {
  SCRIPTED_STATIC(StreamingAssetLoad, GetFile, fileName);
  return Archive()->FindFileStream(std::string(kFolder) + fileName);
}

// For readers that open the package themselves at an offset. False also for a file that exists but
// is compressed; then `path` is empty and `offset` is 0.
bool StreamingAssetLoad::GetFile(std::string fileName, std::string& path, std::int64_t& offset) {
  SCRIPTED_STATIC(StreamingAssetLoad, GetFile, fileName, path, offset);
  auto place = Archive()->FindPlace(std::string(kFolder) + fileName);
  path = place ? Device::dataPath : "";
  offset = place ? static_cast<std::int64_t>(place->offset) : 0;
  return place.has_value();
}

bool StreamingAssetLoad::ExistsFile(std::string fileName) {
  SCRIPTED_STATIC(StreamingAssetLoad, ExistsFile, fileName);
  return Archive()->ExistsFile(std::string(kFolder) + fileName);
}

void StreamingAssetLoad::EachAllFile(OnStringChange call) {
  SCRIPTED_STATIC(StreamingAssetLoad, EachAllFile, call);
  Archive()->EachAllFile([&](std::string name) {
    // Cuts the folder off, so that the names fit `GetFile`: "assets/ui/a.png" is passed as
    // "ui/a.png". Entries elsewhere in the package are skipped.
    if (name.starts_with(kFolder)) call(name.substr(kFolder.size()));
  });
}

Held<AssetZip> ObbAssetLoad::Archive() { return expansion.Get(); }

void ObbAssetLoad::Init() {
  SCRIPTED_STATIC(ObbAssetLoad, Init);
  expansion.Get();
}

void ObbAssetLoad::Release() {
  SCRIPTED_STATIC(ObbAssetLoad, Release);
  expansion.Release();
}

Held<AssetStream> ObbAssetLoad::GetFile(std::string fileName) {
  SCRIPTED_STATIC(ObbAssetLoad, GetFile, fileName);
  return Archive()->FindFileStream(fileName);
}

bool ObbAssetLoad::ExistsFile(std::string fileName) {
  SCRIPTED_STATIC(ObbAssetLoad, ExistsFile, fileName);
  return Archive()->ExistsFile(fileName);
}

void ObbAssetLoad::EachAllFile(OnStringChange call) {
  SCRIPTED_STATIC(ObbAssetLoad, EachAllFile, call);
  Archive()->EachAllFile(call);
}

std::string GoogleObbPath::GetExtSDPath() {
  SCRIPTED_STATIC(GoogleObbPath, GetExtSDPath);
  return Phone::Instance().ExternalStoragePath();
}

std::string GoogleObbPath::GetApkPackName() {
  SCRIPTED_STATIC(GoogleObbPath, GetApkPackName);
  return Phone::Instance().PackageName();
}

int GoogleObbPath::GetApkVerCode() {
  SCRIPTED_STATIC(GoogleObbPath, GetApkVerCode);
  return Phone::Instance().PackageVersion();
}

int GoogleObbPath::GetAndroidVersion() {
  SCRIPTED_STATIC(GoogleObbPath, GetAndroidVersion);
  return Phone::Instance().SystemLevel();
}

// For package com.example.game with version 12, the path ends in
// "com.example.game/main.12.com.example.game.obb". The version is the installed package's, so a
// file named for another version is not found.
std::string GoogleObbPath::GetMainObbPath() {
  SCRIPTED_STATIC(GoogleObbPath, GetMainObbPath);
  std::string name = GetApkPackName();
  return GetExtSDPath() + EXP_PATH + name + "/main." + std::to_string(GetApkVerCode()) + "." + name + ".obb";
}
