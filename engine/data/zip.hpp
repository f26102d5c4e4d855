#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

// Reads an entry of a ZIP archive in order. Uncompressed entries can also seek.
class ZipStream {
 public:
  virtual ~ZipStream() = default;
  virtual std::size_t Read(char* buffer, std::size_t size) = 0;  // fewer only at the end; damaged data throws
  virtual bool CanSeek() const = 0;
  virtual void Seek(std::uint64_t position) = 0;  // throws for a compressed entry
  virtual std::uint64_t Position() const = 0;
  std::string ReadAll();  // from the current position to the end
};

// A ZIP archive, in a file or in memory. Any thread may read, and many streams may be open at once; they hold
// the archive open. Throws for a damaged archive.
class ZipArchive {
 public:
  struct Entry {
    std::string name;  // as in the archive
    std::uint64_t size = 0;
    bool isFolder = false;
    bool isStored = false;  // uncompressed: can be read in place
  };

  static std::shared_ptr<ZipArchive> Open(const std::string& path);
  static std::shared_ptr<ZipArchive> FromMemory(std::string bytes);
  static std::string Key(std::string_view name);  // in lower case, with every "\" as "/"

  const std::vector<Entry>& Entries() const { return entries; }
  std::optional<std::size_t> Find(std::string_view key) const;  // first file with this key; no folders
  std::unique_ptr<ZipStream> Open(std::size_t index) const;
  std::string Read(std::size_t index) const;
  std::optional<std::string> Read(std::string_view key) const;
  std::uint64_t DataOffset(std::size_t index) const;  // where the entry's bytes begin in the archive

  struct Bytes;  // the archive's data

 private:
  explicit ZipArchive(std::shared_ptr<Bytes> bytes);
  struct Place {
    std::uint64_t directory, number, packed;
    std::uint32_t sum;
  };
  std::shared_ptr<Bytes> bytes;
  std::shared_ptr<void> reader;
  std::vector<Entry> entries;
  std::vector<Place> places;
  std::unordered_map<std::string, std::size_t> keys;
};

// Writes reproducible archives, without file times.
class ZipWriter {
 public:
  ZipWriter();
  ~ZipWriter();
  void Add(const std::string& name, std::string_view data, bool compress = true);
  std::string Finish();

 private:
  struct State;
  std::unique_ptr<State> state;
};
