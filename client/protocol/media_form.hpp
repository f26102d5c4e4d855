#pragma once
// Constants shared by client and media service.
#include <string>
#include <string_view>

namespace MediaForm {

// Default for the client's setting "MediaKey" and the server's --media-key.
constexpr std::string_view kUsualKey = "tb4096";

// XOR: applying it twice restores the text. Not secure.
inline std::string Scrambled(std::string text, std::string_view key) {
  for (std::size_t i = 0; i < text.size() && !key.empty(); ++i) text[i] ^= key[i % key.size()];
  return text;
}

}  // namespace MediaForm
