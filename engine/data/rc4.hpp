#pragma once
#include <array>
#include <cstdint>
#include <string>
#include <string_view>

// The RC4 stream cipher. Encrypting and decrypting are the same. The key has 1 to 256 bytes.
class Rc4Stream {
 public:
  explicit Rc4Stream(std::string_view key);
  void Apply(char* data, std::size_t size);  // uses the next bytes of the key stream
  void Skip(std::uint64_t size);

 private:
  std::uint8_t Next();
  std::array<std::uint8_t, 256> state;
  std::uint8_t i = 0, j = 0;
};

// Each call restarts from the key.
void Rc4InPlace(char* data, std::size_t size, std::string_view key);
inline std::string Rc4Text(std::string data, std::string_view key) {
  Rc4InPlace(data.data(), data.size(), key);
  return data;
}
