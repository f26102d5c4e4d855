#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

// A file's bytes, or a part of them, read from the disk as they are touched. Nothing is held open, and a file
// that is replaced meanwhile stays what it was for those who have it.
class MappedFile {
 public:
  static constexpr std::uint64_t kRest = ~std::uint64_t{0};
  // None when there is no such file, or no such part of it.
  static std::shared_ptr<MappedFile> Open(const std::string& path, std::uint64_t from = 0,
                                          std::uint64_t size = kRest);
  ~MappedFile();
  std::string_view Bytes() const { return bytes; }

 private:
  MappedFile() = default;
  void* start = nullptr;
  std::size_t length = 0;
  std::string copy;
  std::string_view bytes;
};
