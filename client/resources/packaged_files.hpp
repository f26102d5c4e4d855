#pragma once
#include <memory>
#include <mutex>
#include <string>

#include "client/core/callbacks.hpp"
#include "engine/base/held.hpp"
#include "engine/data/mapped_file.hpp"
#include "engine/data/zip.hpp"

// A stream of a file, closed by its owner. Seek works for uncompressed files only.
class AssetStream : public Object {
 public:
  explicit AssetStream(std::unique_ptr<ZipStream> entry, std::uint64_t length);
  static Held<AssetStream> OpenFile(const std::string& path);  // none if it cannot be read

  Bytes Read(int count);  // fewer bytes only at the end
  Bytes ReadAll();
  std::int64_t Length() const { return static_cast<std::int64_t>(length); }
  bool CanSeek() const;
  void Seek(std::int64_t position);
  std::int64_t Position() const;
  void Close() { source.reset(); }

 private:
  ZipStream& Source() const;
  std::unique_ptr<ZipStream> source;
  std::uint64_t length;
};

// The files of an archive, by case-insensitive names. Any thread may read once it is open.
class AssetZip : public Object {
 public:
  void Init(std::string path, std::string password = {});  // empty if the file is missing or unreadable
  void InitFileList();
  Held<AssetStream> FindFileStream(std::string name);  // none, with a logged error, if missing
  bool ExistsFile(std::string name);
  void EachAllFile(OnStringChange call);  // in the archive's order
  void Release();

  // An uncompressed entry's position in the archive.
  struct Place {
    std::uint64_t offset = 0, size = 0;
  };
  std::optional<Place> FindPlace(const std::string& name) const;
  std::shared_ptr<const MappedFile> File() const { return file; }
  std::optional<std::string> Read(const std::string& name) const;

 private:
  Held<ZipArchive> mZipfile;
  Held<MappedFile> file;
  std::unordered_map<std::string, std::size_t> mZipEntrys;
  std::vector<std::string> order;
};

// The files of the installed package: those below its folder "assets/".
class StreamingAssetLoad : public Object {
 public:
  static void Init();
  static void Release();
  static Held<AssetStream> GetFile(std::string fileName);
  static bool GetFile(std::string fileName, std::string& path,
                      std::int64_t& offset);  // false for compressed or missing files
  static bool ExistsFile(std::string fileName);
  static void EachAllFile(OnStringChange call);
  static Held<AssetZip> Archive();
};

// The files of the main expansion file, which a store delivers beside a large package.
class ObbAssetLoad : public Object {
 public:
  static void Init();
  static void Release();
  static Held<AssetStream> GetFile(std::string fileName);
  static bool ExistsFile(std::string fileName);
  static void EachAllFile(OnStringChange call);
  static Held<AssetZip> Archive();
};

// The package's data and its expansion file's path, queried from the phone on each call.
class GoogleObbPath : public Object {
 public:
  static inline std::string EXP_PATH = "/Android/obb/";
  static std::string GetExtSDPath();
  static std::string GetApkPackName();
  static int GetApkVerCode();
  static std::string GetMainObbPath();
  static int GetAndroidVersion();
};
