#include <regex>

#include "engine/device/phone.hpp"

// Whatever form a log line has (JSON, `key=value`, `key: value`), the values of these keys never reach it.
std::string WithoutSecrets(std::string_view text) {
  static const std::regex secret(
      R"re(((?:"|\b)(?:passwd|password|passwdstr|roompasswd|pwd|key|sessionkey|accesskey|json|receipt|token|access_token)"?\s*[:=]\s*)("(?:[^"\\]|\\.)*"|[^\s,;&}\]]+))re",
      std::regex::icase | std::regex::optimize);
  return std::regex_replace(std::string(text), secret, "$1***");
}
