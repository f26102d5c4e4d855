#pragma once
// What client and media service agree on beside the names of their form fields.
#include <string>
#include <string_view>

namespace MediaForm {

// Unless the client's setting "MediaKey" and the server's --media-key name another.
constexpr std::string_view kUsualKey = "tb4096";

// Its own inverse. It keeps casual eyes off, and proves nothing.
inline std::string Scrambled(std::string text, std::string_view key) {
  for (std::size_t i = 0; i < text.size() && !key.empty(); ++i) text[i] ^= key[i % key.size()];
  return text;
}

}  // namespace MediaForm
