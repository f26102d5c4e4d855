#pragma once
#include <string>
#include <string_view>

// The RC4 stream cipher. Enciphering and deciphering are the same step, and each call starts afresh from the
// key, which has 1 to 256 bytes.
void Rc4InPlace(char* data, std::size_t size, std::string_view key);
inline std::string Rc4Text(std::string data, std::string_view key) {
  Rc4InPlace(data.data(), data.size(), key);
  return data;
}
