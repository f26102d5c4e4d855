#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

// CRC-32 as in ZIP files. Pass the last result as `before` to continue a longer text.
std::uint32_t Crc32(std::string_view data, std::uint32_t before = 0);
std::optional<std::uint32_t> Crc32OfFile(const std::string& path);  // nothing when it cannot be read

// MD5 in 32 lower-case hex digits.
std::string Md5(std::string_view data);
std::optional<std::string> Md5OfFile(const std::string& path);  // nothing when it cannot be read

// The MD5 sum of data that arrives in pieces.
class Md5Sum {
 public:
  Md5Sum();
  ~Md5Sum();
  void Add(std::string_view data);
  std::string Finish();

 private:
  struct State;
  std::unique_ptr<State> state;
};
