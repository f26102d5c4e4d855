#pragma once
#include "engine/base/object.hpp"

// A karaoke song's lyrics: "[00:12.5][sun-shine] day". Each character has its own note, within brackets each
// syllable; word k of the song belongs to note k of the chart. "_" is a space, "---" a visible hyphen, and
// text in parentheses is dropped.
class Lyric : public Object {
 public:
  using Items = std::vector<std::string>;  // a line's words, and the spaces and hyphens between them

  static std::shared_ptr<Lyric> Parse(std::string text);                         // skips invalid lines
  static std::string CheckWords(std::string content, Items& words, int& count);  // returns shown text
  static bool IsIgnoredChar(std::string ch);

  int Line() const { return static_cast<int>(mLyrics.size()); }
  std::string Item(int index) const;                             // a line's text; empty beyond the last line
  const std::vector<int>& StartIndex() const { return mStart; }  // each line's first word
  const std::vector<int>& WordLength() const { return mLength; }
  const std::vector<Items>& Words() const { return mWords; }
  int WordsCount() const { return mWordsCount; }
  bool Mean() const { return !mLyrics.empty(); }

  // A cursor over the lines' start times
  bool RemainsLyric() const { return !mTempTimes.empty(); }
  bool CheckTime(float time);
  void Begin2Check(int current);
  int CheckCurrentLyric(float time);
  bool BeforeFirst(float time);
  int CheckCountDownIndex(float time, float delta, int total);

  std::vector<int> mStart, mLength;
  std::vector<float> mTimes, mTempTimes;
  std::vector<std::string> mLyrics;
  std::vector<Items> mWords;
  int mWordsCount = 0;
};
