/*
 * Searches UTF-8 texts with PCRE2. The constructor compiles the expression once, and copies of a
 * Pattern share the result. All repeats Find from the end of the last match, and Replace builds on
 * All. Each search allocates its own match data, so it changes nothing in the Pattern.
 */
#include "engine/data/pattern.hpp"

#define PCRE2_CODE_UNIT_WIDTH 8
#include <pcre2.h>

#include <stdexcept>

Pattern::Pattern(std::string_view expression, bool anyCase) {
  int error = 0;
  PCRE2_SIZE place = 0;
  // Invalid UTF-8 in a searched text is no error, but can't be part of a match. PCRE2_UCP makes \w
  // and \d follow Unicode.
  auto* compiled =
      pcre2_compile(reinterpret_cast<PCRE2_SPTR>(expression.data()), expression.size(),
                    PCRE2_UTF | PCRE2_UCP | PCRE2_MATCH_INVALID_UTF | (anyCase ? PCRE2_CASELESS : 0u), &error,
                    &place, nullptr);
  if (!compiled) {
    char text[120];
    pcre2_get_error_message(error, reinterpret_cast<PCRE2_UCHAR*>(text), sizeof text);
    throw std::runtime_error("\"" + std::string(expression) + "\" is no regular expression: " + text +
                             " at " + std::to_string(place));
  }
  code = std::shared_ptr<void>(compiled, [](void* p) { pcre2_code_free(static_cast<pcre2_code*>(p)); });
}

std::optional<Pattern::Match> Pattern::Find(std::string_view text, std::size_t from) const {
  if (from > text.size()) return std::nullopt;
  auto* compiled = static_cast<pcre2_code*>(code.get());
  std::unique_ptr<pcre2_match_data, decltype(&pcre2_match_data_free)> data(
      pcre2_match_data_create_from_pattern(compiled, nullptr), pcre2_match_data_free);
  std::unique_ptr<pcre2_match_context, decltype(&pcre2_match_context_free)> limits(
      pcre2_match_context_create(nullptr), pcre2_match_context_free);
  // Bounds the backtracking; beyond it pcre2_match returns an error other than NOMATCH, and Find
  // throws.
  pcre2_set_match_limit(limits.get(), 1'000'000);
  const char* start = text.data() ? text.data() : "";
  int count = pcre2_match(compiled, reinterpret_cast<PCRE2_SPTR>(start), text.size(), from, 0, data.get(),
                          limits.get());
  if (count == PCRE2_ERROR_NOMATCH) return std::nullopt;
  if (count < 0) throw std::runtime_error("a regular expression gave up on a text");
  auto* places = pcre2_get_ovector_pointer(data.get());
  Match match{places[0], {}};
  // `count` is one more than the highest group that matched. Groups beyond it and skipped ones
  // become empty, so each group of the expression has an entry: (a)|(b) on "a" gives "a", "a" and
  // "".
  for (std::uint32_t i = 0; i < pcre2_get_ovector_count(data.get()); ++i)
    match.groups.push_back(places[2 * i] == PCRE2_UNSET || static_cast<int>(i) >= count
                               ? std::string_view()
                               : text.substr(places[2 * i], places[2 * i + 1] - places[2 * i]));
  return match;
}

std::vector<Pattern::Match> Pattern::All(std::string_view text) const {
  std::vector<Match> all;
  // An empty match at the end of the text sets `from` to size + 1, where Find returns nothing and
  // the loop ends.
  for (std::size_t from = 0; auto match = Find(text, from);) {
    from = match->position + match->groups[0].size();
    // Without this step, Find would return the same empty match again. For x* on "é" the matches
    // are at 0 and 2, as byte 1 continues the character.
    if (match->groups[0].empty())  // after an empty match, skips a whole character
      for (++from; from < text.size() && (text[from] & 0xC0) == 0x80;) ++from;
    all.push_back(std::move(*match));
  }
  return all;
}

std::string Pattern::Replace(std::string_view text,
                             const std::function<std::string(const Match&)>& with) const {
  std::string result;
  std::size_t done = 0;
  for (auto& match : All(text)) {
    result += text.substr(done, match.position - done);
    result += with(match);
    done = match.position + match.groups[0].size();
  }
  return result += text.substr(done);
}
