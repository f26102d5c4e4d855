/*
 * Turns bytes into Base64 text and back through one digit table: indexing it writes a digit,
 * searching it reads one.
 */
#include "engine/data/base64.hpp"

#include <cstdint>
#include <stdexcept>

static constexpr std::string_view kDigits =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

std::string ToBase64(std::string_view data) {
  std::string text;
  // Rounds up to whole groups: 4 bytes need 8 characters.
  text.reserve((data.size() + 2) / 3 * 4);
  for (std::size_t i = 0; i < data.size(); i += 3) {
    std::uint32_t three = 0;
    for (std::size_t k = 0; k < 3; ++k)
      three = three << 8 | (i + k < data.size() ? static_cast<std::uint8_t>(data[i + k]) : 0u);
    // A lone "A" fills two digits and leaves two '=', giving "QQ==".
    for (std::size_t k = 0; k < 4; ++k)
      text += i + k <= data.size() ? kDigits[three >> (18 - 6 * k) & 63] : '=';
  }
  return text;
}

std::string FromBase64(std::string_view text) {
  std::string data;
  std::uint32_t bits = 0;
  int digits = 0, padding = 0;
  for (char c : text) {
    if (c == ' ' || c == '\t' || c == '\r' || c == '\n') continue;
    auto value = kDigits.find(c);
    if (c == '=')
      ++padding;
    else if (value == std::string_view::npos || padding)
      throw std::runtime_error("damaged Base64 text");
    bits = bits << 6 | (c == '=' ? 0u : static_cast<std::uint32_t>(value));
    if (++digits % 4 == 0)
      for (int k = 0; k < 3; ++k) data += static_cast<char>(bits >> (16 - 8 * k));
  }
  // Must come before the resize: whole groups with at most two '=' guarantee enough bytes to drop.
  // "QQ==" decodes to three bytes and loses two.
  if (digits % 4 || padding > 2) throw std::runtime_error("damaged Base64 text");
  data.resize(data.size() - static_cast<std::size_t>(padding));
  return data;
}
