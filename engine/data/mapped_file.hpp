#pragma once
#include <memory>
#include <string>
#include <string_view>

// A file's bytes, read from the disk as they are touched. Nothing is held open, and a file that is replaced
// meanwhile stays what it was for those who have it.
class MappedFile {
 public:
  static std::shared_ptr<MappedFile> Open(const std::string& path);  // none when there is no such file
  ~MappedFile();
  std::string_view Bytes() const { return bytes; }

 private:
  MappedFile() = default;
  void* start = nullptr;
  std::string copy;
  std::string_view bytes;
};
