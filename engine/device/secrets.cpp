#include "engine/base/text.hpp"
#include "engine/device/phone.hpp"

namespace {

constexpr std::string_view kSecrets[] = {"passwd", "password",   "passwdstr", "roompasswd", "pwd", "key",
                                         "json",   "sessionkey", "accesskey", "receipt",    "sign"};

bool IsSecret(std::string_view word, std::string_view before) {
  if (word == "key" && (before.ends_with(" has ") || before.ends_with(" has no ")))
    return false;  // as in "has no key 5": the key of a table
  const std::string name = Lower(word);
  return name.ends_with("token") || name.ends_with("signature") || name.ends_with("secret") ||
         name.ends_with("_private") || std::ranges::count(kSecrets, name);
}

bool IsWordCharacter(char c) { return c == '_' || std::isalnum(static_cast<unsigned char>(c)); }

std::size_t Skip(std::string_view text, std::size_t at, std::string_view characters) {
  return std::min(text.find_first_not_of(characters, at), text.size());
}

// Nested JSON escapes its quotes by backslashes, more of them at each level.
std::size_t EndOfQuotedText(std::string_view text, std::size_t quote, std::size_t level) {
  for (std::size_t i = quote + 1, slashes = 0; i < text.size(); ++i) {
    if (text[i] == '"' && slashes >= level && (slashes - level) % (2 * (level + 1)) == 0) return i + 1;
    slashes = text[i] == '\\' ? slashes + 1 : 0;
  }
  return text.size();
}

// Returns the end of a word, of a quoted text, or of a whole list or object.
std::size_t EndOfValue(std::string_view text, std::size_t at) {
  int depth = 0;
  do {
    std::size_t sign = Skip(text, at, "\\");
    if (sign == text.size()) return sign;
    if (text[sign] == '"') {
      at = EndOfQuotedText(text, sign, sign - at);
      continue;
    }
    depth += text[sign] == '[' || text[sign] == '{';
    if (depth == 0) return std::min(text.find_first_of(" \t\r\n,;&}]", at), text.size());
    depth -= text[sign] == ']' || text[sign] == '}';
    at = sign + 1;
  } while (depth > 0);
  return at;
}

}  // namespace

// Masks the values of secret keys in any form of a log line: JSON, `key=value` or `key: value`.
std::string WithoutSecrets(std::string_view text) {
  std::string kept;
  std::size_t copied = 0;
  for (std::size_t at = 0; at < text.size();) {
    if (!IsWordCharacter(text[at])) {
      ++at;
      continue;
    }
    std::size_t end = at;
    while (end < text.size() && IsWordCharacter(text[end])) ++end;
    std::string_view word = text.substr(at, end - at);
    bool isSecret = IsSecret(word, text.substr(0, at));
    at = end;
    std::size_t sign = isSecret ? Skip(text, Skip(text, end, "\\\""), " \t") : text.size();
    if (sign == text.size() || (text[sign] != ':' && text[sign] != '=')) continue;
    std::size_t value = Skip(text, sign + 1, " \t");
    if (value == text.size()) break;
    kept.append(text.substr(copied, value - copied)).append("***");
    at = copied = EndOfValue(text, value);
  }
  return kept.append(text.substr(copied));
}
