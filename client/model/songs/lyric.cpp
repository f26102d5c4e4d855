/*
 * Parses timed lyric lines into lists with one entry per line, and finds the line that belongs to
 * a moment of the music. Parse lets CheckWords split each line into shown text, items and a word
 * count, and adds up the counts so that words can be numbered through the whole song. The time
 * queries work on the sorted mTimes, except CheckTime, which uses up the copy in mTempTimes until
 * Begin2Check refills it.
 */
#include "client/model/songs/lyric.hpp"

#include <charconv>

#include "engine/base/reflect.hpp"

RECORD(Lyric);
FIELDS(Lyric, mStart, mLength, mTimes, mTempTimes, mLyrics, mWords, mWordsCount);
METHODS(Lyric, Line, Item, StartIndex, WordLength, Words, WordsCount, Mean, RemainsLyric);

namespace {

// The whole trimmed text has to be a finite number: "12x" gives nothing instead of 12.
std::optional<float> Number(std::string_view written) {
  const std::string text(Trim(written));
  float number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc() || end != text.data() + text.size() || !std::isfinite(number)) return {};
  return number;
}

std::optional<float> ParseTimeTag(std::string_view tag) {
  const auto parts = Split(tag, ':');
  if (parts.size() < 2) return {};
  const auto minutes = Number(parts[0]), seconds = Number(parts[1]);
  // "01:12.5" is 72.5 s. A tag with words in it fails to parse, which makes Parse skip its line.
  return minutes && seconds ? std::optional(*minutes * 60 + *seconds) : std::nullopt;
}

// Removes text in parentheses; an unclosed parenthesis extends to the end.
std::string WithoutParentheses(std::string text) {
  for (auto open = text.find('('); open != text.npos; open = text.find('(', open)) {
    const auto close = text.find(')', open);
    text.erase(open, close == text.npos ? text.npos : close - open + 1);
  }
  return text;
}

// Takes one UTF-8 character with all its continuation bytes, which have the form 10xxxxxx. The
// text must not be empty.
std::string TakeCharacter(std::string_view& text) {
  std::size_t size = 1;
  while (size < text.size() && (text[size] & 0xC0) == 0x80) ++size;
  std::string character(text.substr(0, size));
  text.remove_prefix(size);
  return character;
}

// Adds a group's syllables to `items`, and returns their count.
int AddSyllables(std::string_view group, Lyric::Items& items) {
  // "sun-shine" adds two items and returns 2. "a---b" adds "a", "-" and "b" but also returns 2,
  // because the visible hyphen is not sung. A double hyphen separates like a single one.
  for (int count = 1;; ++count) {
    const auto hyphen = group.find('-');
    items.emplace_back(group.substr(0, hyphen));
    if (hyphen == group.npos) return count;
    group.remove_prefix(hyphen);
    if (group.starts_with("---")) items.emplace_back("-");
    group.remove_prefix(group.starts_with("---") ? 3 : group.starts_with("--") ? 2 : 1);
  }
}

}  // namespace

std::shared_ptr<Lyric> Lyric::Parse(std::string text) {
  SCRIPTED_STATIC(Lyric, Parse, text);
  auto lyric = std::make_shared<Lyric>();
  for (std::string_view line : Split(text, '\n')) {
    const auto open = line.find('['), close = line.find(']');
    // A missing '[' gives npos, which is greater than any position, so the second test covers it
    // too.
    if (close == line.npos || open > close) continue;
    const auto time = ParseTimeTag(line.substr(open + 1, close - open - 1));
    if (!time) continue;
    Items items;
    int count = 0;
    std::string shown = CheckWords(std::string(Trim(line.substr(close + 1))), items, count);
    // A line that shows nothing leaves no entry, not even its time.
    if (shown.empty()) continue;
    lyric->mLyrics.push_back(std::move(shown));
    lyric->mTimes.push_back(*time);
    lyric->mWords.push_back(std::move(items));
    lyric->mLength.push_back(count);
    // The total so far is the line's first word, so it is stored before the count is added: lines
    // of 3 and 4 words start at 0 and 3.
    lyric->mStart.push_back(lyric->mWordsCount);
    lyric->mWordsCount += count;
  }
  LogInfo(Format("Words in lyric : {0}", lyric->mWordsCount));
  // CheckCurrentLyric's binary search and the uses of the first time need ascending order.
  std::ranges::sort(lyric->mTimes);
  lyric->mTempTimes = lyric->mTimes;
  return lyric;
}

std::string Lyric::CheckWords(std::string content, Items& words, int& count) {
  SCRIPTED_STATIC(Lyric, CheckWords, content, words, count);
  // Spaces written as "_" are replaced only after the trimming in Parse, so they survive at the
  // ends of a line.
  const std::string text = Replace(WithoutParentheses(std::move(content)), "_", " ");
  const bool hasGroups = text.find('[') != text.npos;
  words.clear();
  count = 0;
  for (std::string_view rest = text; !rest.empty();) {
    if (rest.front() == '[') {
      // An unclosed bracket extends to the end of the line.
      const auto close = std::min(rest.find(']'), rest.size());
      count += AddSyllables(rest.substr(1, close - 1), words);
      rest.remove_prefix(std::min(close + 1, rest.size()));
    } else {
      const std::string& character = words.emplace_back(TakeCharacter(rest));
      // In a line with groups only spaces go uncounted, otherwise hyphens as well. "[sun-shine]
      // day" counts 2 syllables and 3 characters, so 5.
      count += hasGroups ? character != " " : !IsIgnoredChar(character);
    }
  }
  if (!hasGroups) return text;
  std::string shown;
  for (std::size_t i = 0; i < text.size(); ++i) {
    // The separators inside groups are not shown: "[sun-shine]" appears as "sunshine", and
    // "[a---b]" as "a-b".
    if (text.compare(i, 3, "---") == 0)
      shown += '-', i += 2;
    else if (text[i] != '[' && text[i] != ']' && text[i] != '-')
      shown += text[i];
  }
  return shown;
}

bool Lyric::IsIgnoredChar(std::string ch) {
  SCRIPTED_STATIC(Lyric, IsIgnoredChar, ch);
  return ch == "-" || ch == " ";
}

std::string Lyric::Item(int index) const { return index >= 0 && index < Line() ? mLyrics[index] : ""; }

bool Lyric::CheckTime(float time) {
  SCRIPTED(Lyric, CheckTime, time);
  // Each call takes at most one line off the cursor, so after a jump in time it needs one call per
  // line passed.
  if (mTempTimes.empty() || time < mTempTimes.front()) return false;
  mTempTimes.erase(mTempTimes.begin());
  return true;
}

void Lyric::Begin2Check(int current) {
  SCRIPTED(Lyric, Begin2Check, current);
  // The cursor continues with the line after `current`; -1 restores all lines, and an index past
  // the end leaves none.
  mTempTimes.assign(mTimes.begin() + std::clamp<std::ptrdiff_t>(current + 1L, 0, std::ssize(mTimes)),
                    mTimes.end());
}

int Lyric::CheckCurrentLyric(float time) {
  SCRIPTED(Lyric, CheckCurrentLyric, time);
  const auto next = std::ranges::upper_bound(mTimes, time);
  // With lines at 5, 10 and 15 s, time 10 gives index 1. The result is -1 both before the first
  // line and from the start of the last one on; BeforeFirst tells these apart.
  return next == mTimes.end() ? -1 : static_cast<int>(next - mTimes.begin()) - 1;
}

bool Lyric::BeforeFirst(float time) {
  SCRIPTED(Lyric, BeforeFirst, time);
  return !mTimes.empty() && time < mTimes.front();
}

int Lyric::CheckCountDownIndex(float time, float delta, int total) {
  SCRIPTED(Lyric, CheckCountDownIndex, time, delta, total);
  if (mTimes.empty()) return -1;
  const float steps = std::ceil((mTimes.front() - time) / delta);
  // With the first line at 10 s, time 7.5 and delta 1 give 3 steps left. The range is checked as
  // float before the cast, so an infinite or undefined quotient gives -1 too.
  return steps >= 1 && steps <= static_cast<float>(total) ? static_cast<int>(steps) : -1;
}
