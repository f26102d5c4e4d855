#include "engine/base/text.hpp"
#include "engine/device/phone.hpp"

namespace {

constexpr std::string_view kSecrets[] = {"passwd",    "password", "passwdstr", "roompasswd",
                                         "pwd",       "key",      "json",      "sessionkey",
                                         "accesskey", "receipt",  "token",     "access_token"};

bool IsWord(char c) { return c == '_' || std::isalnum(static_cast<unsigned char>(c)); }

std::size_t Skip(std::string_view text, std::size_t at, std::string_view characters) {
  return std::min(text.find_first_not_of(characters, at), text.size());
}

// The end of a value. JSON inside of JSON has its quotes behind backslashes, more of them with each level.
std::size_t EndOfValue(std::string_view text, std::size_t at) {
  std::size_t quote = Skip(text, at, "\\"), level = quote - at;
  if (quote == text.size() || text[quote] != '"')
    return std::min(text.find_first_of(" \t\r\n,;&}]", at), text.size());
  for (std::size_t i = quote + 1, slashes = 0; i < text.size(); ++i) {
    if (text[i] == '"' && slashes >= level && (slashes - level) % (2 * (level + 1)) == 0) return i + 1;
    slashes = text[i] == '\\' ? slashes + 1 : 0;
  }
  return text.size();
}

}  // namespace

// Whatever form a log line has (JSON, `key=value`, `key: value`), the values of these keys never reach it.
std::string WithoutSecrets(std::string_view text) {
  std::string kept;
  std::size_t copied = 0;
  for (std::size_t at = 0; at < text.size();) {
    if (!IsWord(text[at])) {
      ++at;
      continue;
    }
    std::size_t end = at;
    while (end < text.size() && IsWord(text[end])) ++end;
    std::string_view word = text.substr(at, end - at);
    at = end;
    bool isSecret = word.size() <= 12 && std::ranges::count(kSecrets, Lower(word));
    std::size_t sign = isSecret ? Skip(text, Skip(text, end, "\\\""), " \t") : text.size();
    if (sign == text.size() || (text[sign] != ':' && text[sign] != '=')) continue;
    std::size_t value = Skip(text, sign + 1, " \t");
    if (value == text.size()) break;
    kept.append(text.substr(copied, value - copied)).append("***");
    at = copied = EndOfValue(text, value);
  }
  return kept.append(text.substr(copied));
}
