#pragma once
#include "client/model/songs/chart_text.hpp"
#include "engine/base/math.hpp"
#include "engine/base/object.hpp"

struct BreakNote;

// A circle or a slider.
struct OsuNote {
  int noteLine = 0;
  Vector2 notePos;
  int endLine = 0;               // 0 for a circle
  std::vector<Vector2> longPos;  // path of a slider without repeats

  int Line() const { return noteLine; }
  int EndLine() const { return endLine; }
  Vector2 Pos() const { return notePos; }
  const std::vector<Vector2>& LongPos() const { return longPos; }
};

// A chart of circles and sliders, reduced to the bubble mode's needs. Times are lines at the first timing
// point's tempo. Spinners are show times.
class OsuData : public Object {
 public:
  static std::shared_ptr<OsuData> Parse(std::string text);  // throws DamagedChart

  const std::vector<OsuNote>& Notes() const { return mNotes; }
  const std::vector<std::shared_ptr<BreakNote>>& Breaks() const { return mBreaks; }
  float Bpm() const { return mBpm; }

  float mBpm = 0;
  std::vector<OsuNote> mNotes;
  std::vector<std::shared_ptr<BreakNote>> mBreaks;
};
