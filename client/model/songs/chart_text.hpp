#pragma once
// Shared by the chart readers. Charts are untrusted input: from third-party editors and downloaded
// recordings.
#include <cmath>
#include <stdexcept>

#include "engine/base/text.hpp"

// Thrown for a missing or unplayable chart. what() is one line with the reason.
struct DamagedChart : std::runtime_error {
  using runtime_error::runtime_error;
};

namespace ChartText {

inline constexpr int kLinesPerMeasure = 32;
inline constexpr int kMostMeasures = 1000;

// Limits a chart's notes. The densest songs have some hundreds, and each becomes several objects before the
// round.
class NoteLimit {
 public:
  void Add(std::size_t more = 1) {
    constexpr std::size_t kMost = 5000;
    if ((all += more) > kMost) throw DamagedChart("nobody dances to so many notes");
  }

 private:
  std::size_t all = 0;
};

// Calls `read` with each trimmed line, and adds the line number to its errors.
template <class F>
void ForEachLine(std::string_view text, F read) {
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
  if (text.starts_with(kByteOrderMark)) text.remove_prefix(kByteOrderMark.size());
  int number = 0;
  for (auto line : Split(text, '\n')) {
    ++number;
    try {
      read(Trim(line));
    } catch (const DamagedChart& fault) {
      throw DamagedChart(Format("Line {0} of the chart: {1}", number, fault.what()));
    }
  }
}

template <class T>
T Number(std::string_view text, const char* what, int base = 10) {
  auto number = ToNumber<T>(text, base);
  if (!number || !std::isfinite(static_cast<float>(*number)))
    throw DamagedChart(Format("{0} is no number", what));
  return *number;
}

// Below one beat a minute the judge line would stand still.
inline float Tempo(double bpm) {
  constexpr double kFastest = 100000;
  if (!(bpm >= 1 && bpm <= kFastest)) throw DamagedChart(Format("nobody dances to a tempo of {0}", bpm));
  return static_cast<float>(bpm);
}

}  // namespace ChartText
