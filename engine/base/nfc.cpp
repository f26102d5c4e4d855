/*
 * Composes text with GLib's g_utf8_normalize. ToNfc looks for combining characters first, and text
 * without them returns unchanged, without loading GLib.
 */
#include "engine/base/nfc.hpp"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <memory>

#include "engine/base/lazy_function.hpp"
#include "engine/base/text.hpp"

namespace {

constexpr int kComposed = 1;  // NFC
const constinit LazyFunction<char*(const char*, std::ptrdiff_t, int)> normalize("libglib-2.0.so.0",
                                                                                "g_utf8_normalize");

// An e followed by U+0301 is caught by the first range, while the single sign é (U+00E9) is not.
bool IsCombining(char32_t c) {  // accents, parts of Korean syllables, kana marks
  return (c >= 0x300 && c < 0x370) || (c >= 0x1100 && c < 0x1200) || c == 0x3099 || c == 0x309A;
}

}  // namespace

std::string ToNfc(const std::string& text) {
  if (std::ranges::none_of(Decode(text), IsCombining)) return text;
  // GLib leaves the result to the caller, so `made` frees it once it is copied.
  const std::unique_ptr<char, decltype(&std::free)> made(
      normalize(text.data(), static_cast<std::ptrdiff_t>(text.size()), kComposed), std::free);
  return made ? made.get() : text;  // damaged text stays as it is
}
