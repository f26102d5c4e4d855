#pragma once
#include <memory>
#include <string>
#include <string_view>

// A memory-mapped file. No descriptor is held open, and if the file is replaced, existing mappings keep the
// old content.
class MappedFile {
 public:
  static std::shared_ptr<MappedFile> Open(const std::string& path);  // null if it cannot be read
  ~MappedFile();
  std::string_view Bytes() const { return bytes; }

 private:
  MappedFile() = default;
  void* start = nullptr;
  std::string copy;
  std::string_view bytes;
};
