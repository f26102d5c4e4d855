#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/data/mapped_file.hpp"
#include "engine/data/rc4.hpp"

// A file of named assets. Look-ups ignore case.
//
// Format, little-endian: "TBN1", the number of assets; for each the length of its name, the name, the offset
// and the length of its bytes (4, n, 8 and 8 bytes); then the bytes. Offsets count from the bundle's
// beginning.
class Bundle {
 public:
  // Reads the mapped file in place. Throws for damaged data, or a range outside of the file. With a key, each
  // asset is deciphered when read, so none stays in memory.
  static std::shared_ptr<Bundle> Open(std::shared_ptr<const MappedFile> file, std::uint64_t from,
                                      std::uint64_t size, std::string_view key = {});
  static std::shared_ptr<Bundle> FromMemory(std::string bytes);
  static std::string Write(const std::vector<std::pair<std::string, std::string>>& assets);

  std::vector<std::string> Names() const;  // in the file's order
  std::optional<std::string> Read(std::string_view name) const;

 private:
  struct Asset {
    std::string name, key;
    std::string_view bytes;
  };
  Bundle(std::shared_ptr<const void> owner, std::string_view bytes, std::string_view key = {});
  void Decipher(std::string& bytes, std::uint64_t from) const;
  std::shared_ptr<const void> owner;  // keeps `all` alive
  std::string_view all;
  std::vector<Asset> assets;
  // Cipher states by offset, where data was read; empty without a key.
  mutable std::map<std::uint64_t, Rc4Stream> ciphers;
  mutable std::mutex reading;
};
