/*
 * Generates the RC4 key stream and XORs it over data in place. The constructor shuffles the 256
 * byte values by the key; Apply and Skip then advance the same state, so a call continues where
 * the last one ended.
 */
#include "engine/data/rc4.hpp"

#include <stdexcept>
#include <utility>

Rc4Stream::Rc4Stream(std::string_view key) {
  if (key.empty() || key.size() > 256) throw std::invalid_argument("an RC4 key has 1 to 256 bytes");
  for (int n = 0; n < 256; ++n) state[static_cast<std::size_t>(n)] = static_cast<std::uint8_t>(n);
  for (std::size_t n = 0; n < 256; ++n) {
    j = static_cast<std::uint8_t>(j + state[n] + static_cast<std::uint8_t>(key[n % key.size()]));
    std::swap(state[n], state[j]);
  }
  // The key stream starts with both indexes at 0, but the shuffle has moved j.
  j = 0;
}

std::uint8_t Rc4Stream::Next() {
  // i wraps from 255 to 0 by its type.
  j = static_cast<std::uint8_t>(j + state[++i]);
  std::swap(state[i], state[j]);
  return state[static_cast<std::uint8_t>(state[i] + state[j])];
}

// Uses a copy, which stays in registers, as `data` may alias this object.
void Rc4Stream::Apply(char* data, std::size_t size) {
  Rc4Stream now = *this;
  for (std::size_t n = 0; n < size; ++n) data[n] = static_cast<char>(data[n] ^ now.Next());
  *this = now;
}

void Rc4Stream::Skip(std::uint64_t size) {
  for (; size > 0; --size) Next();
}

void Rc4InPlace(char* data, std::size_t size, std::string_view key) { Rc4Stream(key).Apply(data, size); }
