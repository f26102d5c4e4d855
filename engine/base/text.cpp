/*
 * Splits, compares, recodes and formats UTF-8 text. Counting and cutting go through Next, which
 * takes characters off the front of a view, and Append writes them back, so damaged input comes
 * out as U+FFFD. Trimming and changes of case work on bytes and touch ASCII only, which leaves
 * longer characters intact. Formatting runs in one pass: FormatWithArguments finds a placeholder
 * and asks its Argument for the text in that form, for which Fixed rounds and Grouped separates
 * thousands.
 */
#include "engine/base/text.hpp"

#include <iconv.h>

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace {

constexpr char32_t kDamaged = 0xFFFD;
bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; }
char Small(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; }

// Removes and returns the first character; an invalid byte becomes U+FFFD.
char32_t Next(std::string_view& text) {
  // `text` must not be empty. Bytes 0x80 to 0xC1 and from 0xF5 on begin no valid character and get
  // length 0.
  auto first = static_cast<unsigned char>(text[0]);
  int length = first < 0x80                    ? 1
               : first >= 0xC2 && first < 0xE0 ? 2
               : first >= 0xE0 && first < 0xF0 ? 3
               : first >= 0xF0 && first < 0xF5 ? 4
                                               : 0;
  if (length == 1) return text.remove_prefix(1), first;
  char32_t value = length ? first & (0x7F >> length) : 0;
  for (int i = 1; i < length; ++i) {
    // A sequence cut off by the end of the text reads as 0, which is no continuation byte, so it
    // fails like a wrong one.
    auto next = static_cast<std::size_t>(i) < text.size() ? static_cast<unsigned char>(text[i]) : 0;
    if ((next & 0xC0) != 0x80) length = 0;
    value = value << 6 | (next & 0x3F);
  }
  constexpr char32_t kSmallest[] = {0, 0, 0x80, 0x800, 0x10000};
  // Refuses overlong forms, surrogates and values beyond Unicode, so a character has only one
  // accepted spelling.
  bool good = length && value >= kSmallest[length] && value < 0x110000 && (value < 0xD800 || value > 0xDFFF);
  // After a failure only one byte goes, so that a good character behind it is not lost: E2 82 41
  // gives U+FFFD twice and then A.
  text.remove_prefix(good ? static_cast<std::size_t>(length) : 1);
  return good ? value : kDamaged;
}

std::string Grouped(std::string digits) {
  std::size_t end = digits.find('.');
  if (end == std::string::npos) end = digits.size();
  // The sign is left out of the count, so -123456 becomes -123,456 and not -,123,456.
  std::size_t start = digits.starts_with('-') ? 1 : 0;
  for (std::size_t at = end; at > start + 3;) digits.insert(at -= 3, 1, ',');
  return digits;
}

std::string Fixed(double value, int decimals) {
  char buffer[400];
  double scale = std::pow(10.0, decimals);
  double rounded = std::round(value * scale) / scale;  // rounds half away from zero
  // The product can overflow to infinity for a huge value, which has no decimals to round anyway.
  if (!std::isfinite(rounded)) rounded = value;
  // A rounded -0.4 is a negative zero, which would print as -0.
  std::snprintf(buffer, sizeof buffer, "%.*f", decimals, rounded == 0 ? 0.0 : rounded);
  return buffer;
}

}  // namespace

std::vector<std::string_view> Words(std::string_view text) {
  // The views point into `text`, as those of Split and Trim do, so its characters must outlive
  // them.
  std::vector<std::string_view> words;
  for (std::size_t at = 0; at < text.size();) {
    if (IsBlank(text[at])) {
      ++at;
      continue;
    }
    std::size_t end = at;
    while (end < text.size() && !IsBlank(text[end])) ++end;
    words.push_back(text.substr(at, end - at));
    at = end;
  }
  return words;
}

std::vector<std::string_view> Split(std::string_view text, char at) {
  std::vector<std::string_view> parts;
  for (;;) {
    // Gives one part more than there are separators: "a,,b," makes four, and an empty text makes
    // one empty part.
    std::size_t end = text.find(at);
    parts.push_back(text.substr(0, end));
    if (end == std::string_view::npos) return parts;
    text.remove_prefix(end + 1);
  }
}

std::string_view Trim(std::string_view text) {
  while (!text.empty() && IsBlank(text.front())) text.remove_prefix(1);
  while (!text.empty() && IsBlank(text.back())) text.remove_suffix(1);
  return text;
}

std::string Lower(std::string_view text) {
  std::string lower(text);
  std::transform(lower.begin(), lower.end(), lower.begin(), Small);
  return lower;
}

bool SameText(std::string_view a, std::string_view b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](char x, char y) { return Small(x) == Small(y); });
}

std::string Replace(std::string text, std::string_view from, std::string_view to) {
  // An empty `from` would be found at every place without end.
  if (from.empty()) return text;
  for (std::size_t at = 0; (at = text.find(from, at)) != std::string::npos; at += to.size())
    text.replace(at, from.size(), to);
  return text;
}

std::size_t Utf16Length(std::string_view text) {
  std::size_t units = 0;
  while (!text.empty()) units += Next(text) > 0xFFFF ? 2 : 1;
  return units;
}

std::string Cut(std::string_view text, std::size_t from, std::size_t count) {
  std::string part;
  // Stops at the largest number, as `from + count` could wrap around with the default count.
  std::size_t end = count > std::string_view::npos - from ? std::string_view::npos : from + count;
  for (std::size_t at = 0; !text.empty() && at < end;) {
    char32_t character = Next(text);
    std::size_t next = at + (character > 0xFFFF ? 2 : 1);
    // A character of two units that crosses either edge is left out whole: with a letter followed
    // by an emoji, the first 2 units give only the letter.
    if (at >= from && next <= end) Append(part, character);
    at = next;
  }
  return part;
}

std::u32string Decode(std::string_view text) {
  std::u32string characters;
  characters.reserve(text.size());
  while (!text.empty()) characters.push_back(Next(text));
  return characters;
}

void Append(std::string& text, char32_t c) {
  if (c < 0x80) {
    text += static_cast<char>(c);
  } else if (c < 0x800) {
    text += static_cast<char>(0xC0 | c >> 6);
    text += static_cast<char>(0x80 | (c & 0x3F));
  } else if (c < 0x10000) {
    text += static_cast<char>(0xE0 | c >> 12);
    text += static_cast<char>(0x80 | (c >> 6 & 0x3F));
    text += static_cast<char>(0x80 | (c & 0x3F));
  } else {
    text += static_cast<char>(0xF0 | c >> 18);
    text += static_cast<char>(0x80 | (c >> 12 & 0x3F));
    text += static_cast<char>(0x80 | (c >> 6 & 0x3F));
    text += static_cast<char>(0x80 | (c & 0x3F));
  }
}

std::string Encode(std::u32string_view characters) {
  std::string text;
  for (char32_t character : characters) Append(text, character);
  return text;
}

std::string RepairUtf8(std::string_view text) {
  const bool isPlain = std::ranges::none_of(text, [](char c) { return c & 0x80; });
  return isPlain ? std::string(text) : Encode(Decode(text));
}

std::string FromGb2312(std::string_view bytes) {
  // GB18030 is a superset of GB2312, which newer editors write.
  iconv_t converter = iconv_open("UTF-8", "GB18030");
  std::string text;
  while (!bytes.empty()) {
    char buffer[256];
    char *in = const_cast<char*>(bytes.data()), *out = buffer;
    std::size_t left = bytes.size(), room = sizeof buffer;
    std::size_t result = iconv(converter, &in, &left, &out, &room);
    // With E2BIG the buffer is merely full: what fits is kept, and the next round goes on with the
    // rest.
    text.append(buffer, sizeof buffer - room);
    bytes.remove_prefix(bytes.size() - left);
    // An invalid or incomplete character costs one byte, which also makes sure that the loop ends.
    if (result == static_cast<std::size_t>(-1) && errno != E2BIG && !bytes.empty()) {
      Append(text, kDamaged);
      bytes.remove_prefix(1);
    }
  }
  iconv_close(converter);
  return text;
}

std::string Argument::ToText(double value, int digits) {
  if (std::isnan(value)) return "NaN";
  if (std::isinf(value)) return value < 0 ? "-Infinity" : "Infinity";
  char buffer[64];
  // The general form drops trailing zeros and takes an exponent for very large or small numbers.
  // With 7 digits, 0.1f gives 0.1 and not the digits of its nearest binary value.
  auto end = std::to_chars(buffer, buffer + sizeof buffer, value, std::chars_format::general, digits).ptr;
  return Replace({buffer, end}, "e", "E");
}

std::string Argument::In(std::string_view form) const {
  // Has to come before the letters: "day|days" would pass for a D format.
  if (const auto bar = form.find('|'); bar != form.npos)  // singular or plural: "{0} {0:day|days}"
    return std::string(text == "1" ? form.substr(0, bar) : form.substr(bar + 1));
  if (form.empty() || plain) return text;
  if (form[0] == 'D' || form[0] == 'd') {
    if (!whole) return text;
    std::size_t width =
        static_cast<std::size_t>(std::clamp(ToNumber<int>(form.substr(1)).value_or(0), 0, 99));
    std::string digits = text.substr(text.starts_with('-') ? 1 : 0);
    if (digits.size() < width) digits.insert(0, width - digits.size(), '0');
    return text.starts_with('-') ? "-" + digits : digits;
  }
  if (form[0] == 'N' || form[0] == 'n' || form[0] == 'F' || form[0] == 'f') {
    int decimals = std::clamp(ToNumber<int>(form.substr(1)).value_or(2), 0, 99);
    // A whole number without decimals keeps its own digits, since a double is exact for all
    // integers only up to 2^53.
    std::string digits = whole && !decimals ? text : Fixed(number, decimals);
    return Small(form[0]) == 'n' ? Grouped(digits) : digits;
  }
  if (form.find_first_not_of("0.#") == std::string_view::npos) {  // number formats, such as "000" and "0.0"
    std::size_t point = form.find('.');
    std::size_t width = static_cast<std::size_t>(
        std::count(form.begin(), form.begin() + static_cast<long>(std::min(point, form.size())), '0'));
    int decimals = point == std::string_view::npos ? 0 : static_cast<int>(form.size() - point - 1);
    std::string digits = whole && !decimals ? text : Fixed(number, decimals);
    // Each # at the end allows one trailing zero to go: 1.5 as 0.0# is first 1.50, then 1.5.
    for (std::size_t i = form.size(); decimals > 0 && form[i - 1] == '#' && digits.ends_with('0');
         --i, --decimals)
      digits.pop_back();
    if (digits.ends_with('.')) digits.pop_back();
    bool negative = digits.starts_with('-');
    if (negative) digits.erase(0, 1);
    std::size_t length = std::min(digits.find('.'), digits.size());
    if (length < width) digits.insert(0, width - length, '0');
    return negative ? "-" + digits : digits;
  }
  return text;
}

std::string FormatWithArguments(std::string_view text, const std::vector<Argument>& arguments) {
  std::string result;
  while (!text.empty()) {
    std::size_t open = text.find('{');
    result += text.substr(0, open);
    if (open == std::string_view::npos) break;
    text.remove_prefix(open);
    std::size_t close = text.find('}');
    std::string_view place = close == std::string_view::npos ? std::string_view() : text.substr(1, close - 1);
    std::size_t colon = place.find(':');
    // ToNumber would trim blanks, so "{ 0}" is turned away here and stays as text.
    auto index =
        place.empty() || IsBlank(place[0]) ? std::nullopt : ToNumber<std::size_t>(place.substr(0, colon));
    if (index && *index < arguments.size()) {
      result += arguments[*index].In(colon == std::string_view::npos ? std::string_view()
                                                                     : place.substr(colon + 1));
      text.remove_prefix(close + 1);
    } else {
      // Only the brace is passed over, so "{{0}" still fills in the placeholder inside.
      result += '{';
      text.remove_prefix(1);
    }
  }
  return result;
}
