#pragma once
// Texts are UTF-8. Characters are counted in UTF-16 units, as in the game's files and on its server.
#include <charconv>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

std::vector<std::string_view> Words(std::string_view text);           // splits at whitespace
std::vector<std::string_view> Split(std::string_view text, char at);  // empty parts stay
std::string_view Trim(std::string_view text);                         // removes whitespace at both ends
std::string Lower(std::string_view text);                             // ASCII letters only
bool SameText(std::string_view a, std::string_view b);                // ignores ASCII case
std::string Replace(std::string text, std::string_view from, std::string_view to);

// Parses the whole text as a number, with a decimal point in every locale; nullopt for anything else.
template <class T>
std::optional<T> ToNumber(std::string_view text, int base = 10) {
  text = Trim(text);
  if (text.starts_with('+')) text.remove_prefix(1);
  T value{};
  std::from_chars_result result;
  if constexpr (std::is_floating_point_v<T>)
    result = std::from_chars(text.data(), text.data() + text.size(), value);
  else
    result = std::from_chars(text.data(), text.data() + text.size(), value, base);
  if (result.ec != std::errc() || result.ptr != text.data() + text.size()) return std::nullopt;
  return value;
}

std::size_t Utf16Length(std::string_view text);
// A substring, in UTF-16 units; never splits a surrogate pair.
std::string Cut(std::string_view text, std::size_t from, std::size_t count = std::string_view::npos);
std::u32string Decode(std::string_view text);  // damaged bytes become U+FFFD
void Append(std::string& text, char32_t character);
std::string Encode(std::u32string_view characters);
std::string RepairUtf8(std::string_view text);  // replaces damaged bytes by U+FFFD
std::string FromGb2312(std::string_view bytes);

// A value for Format.
class Argument {
 public:
  template <class T>
    requires std::is_arithmetic_v<T>
  Argument(T value) : whole(std::is_integral_v<T>), number(static_cast<double>(value)) {
    if constexpr (std::is_same_v<T, bool>)
      text = value ? "True" : "False", whole = false, plain = true;
    else if constexpr (std::is_integral_v<T>)
      text = std::to_string(value);
    else
      text = ToText(static_cast<double>(value), std::is_same_v<T, float> ? 7 : 15);
  }
  Argument(std::string value) : text(std::move(value)), plain(true) {}
  Argument(std::string_view value) : text(value), plain(true) {}
  Argument(const char* value) : text(value), plain(true) {}
  std::string In(std::string_view form) const;

  static std::string ToText(double value, int digits);

 private:
  std::string text;
  bool whole = false, plain = false;
  double number = 0;
};

// "{0}" and, with a format, "{1:D2}", "{0:0.0}", "{0:00}", "{0:N0}". Placeholders without an argument stay,
// and those in the text of an argument are not replaced.
std::string FormatWithArguments(std::string_view text, const std::vector<Argument>& arguments);
template <class... T>
std::string Format(std::string_view text, T&&... arguments) {
  return FormatWithArguments(text, {Argument(std::forward<T>(arguments))...});
}
