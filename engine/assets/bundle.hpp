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

// A file of named assets. Names are found whatever their letters' case.
//
// Format, little-endian: "TBN1", the number of assets; for each the length of its name, the name, the place
// and the length of its bytes (4, n, 8 and 8 bytes); then the bytes. Places count from the beginning of the
// file.
class Bundle {
 public:
  // In place. Damaged data is an error, as is a part that the file does not have. What the key has ciphered
  // is read piece by piece, so that none of it stays in memory.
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
  std::shared_ptr<const void> owner;  // of the bytes
  std::string_view all;
  std::vector<Asset> assets;
  // As they stand at places that have been read; none: it lies in the clear.
  mutable std::map<std::uint64_t, Rc4Stream> ciphers;
  mutable std::mutex reading;
};
