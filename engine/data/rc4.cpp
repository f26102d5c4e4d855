#include "engine/data/rc4.hpp"

#include <array>
#include <cstdint>
#include <stdexcept>
#include <utility>

void Rc4InPlace(char* data, std::size_t size, std::string_view key) {
  if (key.empty() || key.size() > 256) throw std::invalid_argument("an RC4 key has 1 to 256 bytes");
  std::array<std::uint8_t, 256> state;
  for (int i = 0; i < 256; ++i) state[static_cast<std::size_t>(i)] = static_cast<std::uint8_t>(i);
  std::uint8_t j = 0;
  for (std::size_t i = 0; i < 256; ++i) {
    j = static_cast<std::uint8_t>(j + state[i] + static_cast<std::uint8_t>(key[i % key.size()]));
    std::swap(state[i], state[j]);
  }
  std::uint8_t i = 0;
  j = 0;
  for (std::size_t n = 0; n < size; ++n) {
    j = static_cast<std::uint8_t>(j + state[++i]);
    std::swap(state[i], state[j]);
    data[n] = static_cast<char>(data[n] ^ state[static_cast<std::uint8_t>(state[i] + state[j])]);
  }
}
