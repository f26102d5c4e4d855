/*
 * Reads a chart's text in two passes and reduces it to notes and breaks measured in lines. The
 * first pass finds the tempo and the slider multiplier; the second needs both to turn milliseconds
 * and slider pixels into lines. Both walk the text through ForEachEntry and take lines apart with
 * Fields, whose parts are views into that text. Missing fields and impossible values end the
 * parsing with DamagedChart, so no partly read chart is returned.
 */
#include "client/model/songs/osu_data.hpp"

#include "client/model/songs/notes.hpp"
#include "engine/base/plain_records.hpp"

RECORD(OsuData);
FIELDS(OsuData, mBpm, mNotes, mBreaks);
METHODS(OsuData, Notes, Breaks, Bpm);
RECORD(OsuNote);
FIELDS(OsuNote, noteLine, endLine, notePos, longPos);
RECORD_METHODS(OsuNote, Line, EndLine, Pos, LongPos);

namespace {

using namespace ChartText;

constexpr int kSlider = 2, kSpinner = 8;  // flags of a hit object's type
constexpr double kPixelsPerBeat = 100;    // slider pixels at multiplier 1

// The parts of a line.
struct Fields {
  Fields(std::string_view line, char between) : parts(Split(line, between)) {}
  // Turns a short line into DamagedChart that names the missing field, where plain indexing would
  // read past the end.
  std::string_view Text(std::size_t i, const char* what) const {
    if (i >= parts.size()) throw DamagedChart(Format("{0} is missing", what));
    return parts[i];
  }
  template <class T = double>
  T Get(std::size_t i, const char* what) const {
    return Number<T>(Text(i, what), what);
  }
  Vector2 Place() const { return {Get<float>(0, "x"), Get<float>(1, "y")}; }
  std::vector<std::string_view> parts;
};

// Calls `read` with the section and text of each non-empty line.
template <class F>
void ForEachEntry(std::string_view text, F read) {
  // A header stays in force until the next one; entries before the first header get an empty
  // section.
  std::string_view section;
  ForEachLine(text, [&](std::string_view line) {
    if (line.starts_with('['))
      section = line;
    else if (!line.empty() && !line.starts_with("//"))
      read(section, line);
  });
}

int RoundToLine(double lines) {
  // The comparison is negated so that NaN fails it too. The limit also keeps the cast to int
  // within range. For times from 0 up, adding 0.5 rounds to the nearest line: 7.4 gives 7 and 7.5
  // gives 8.
  if (!(std::abs(lines) < kMostMeasures * kLinesPerMeasure)) throw DamagedChart("the time is too far");
  return static_cast<int>(lines + 0.5);
}

// Returns every second point of "B|10:20|30:40|50:60", which begins with the curve's letter.
std::vector<Vector2> PathOf(std::string_view curve) {
  auto points = Split(curve, '|');
  std::vector<Vector2> path;
  for (std::size_t i = 1; i < points.size(); i += 2) path.push_back(Fields(points[i], ':').Place());
  return path;
}

}  // namespace

std::shared_ptr<OsuData> OsuData::Parse(std::string text) {
  SCRIPTED_STATIC(OsuData, Parse, text);
  auto chart = std::make_shared<OsuData>();
  double beatLength = 0, multiplier = 1;  // milliseconds; sections may come in any order
  ForEachEntry(text, [&](std::string_view section, std::string_view line) {
    // Once a tempo is set, later timing points are ignored. A beat of 500 ms gives 60000 / 500 =
    // 120 beats per minute.
    if (section.starts_with("[TimingPoints]") && chart->mBpm == 0) {
      beatLength = Fields(line, ',').Get(1, "the beat's length");
      chart->mBpm = Tempo(beatLength > 0 ? 60000 / beatLength : 0);
    } else if (line.starts_with("SliderMultiplier")) {
      multiplier = Fields(line, ':').Get(1, "the slider multiplier");
      if (multiplier <= 0) throw DamagedChart("its sliders do not move");
    }
  });
  // Must precede the second pass, which divides by the beat's length.
  if (chart->mBpm == 0) throw DamagedChart("The chart has no timing point");

  // One counter covers breaks, hit objects and the points of slider paths.
  NoteLimit notes;
  ForEachEntry(text, [&](std::string_view section, std::string_view line) {
    const Fields fields(line, ',');
    auto lineAt = [&](std::size_t i) {
      return RoundToLine(fields.Get(i, "a time") * kLinesPerBeat / beatLength);
    };
    if (section.starts_with("[Events]") && line.starts_with("2,"))
      notes.Add(), chart->mBreaks.push_back(std::make_shared<BreakNote>(lineAt(1), lineAt(2), false));
    // Hit objects with fewer than four fields are skipped, not treated as damage.
    if (!section.starts_with("[HitObjects]") || fields.parts.size() < 4) return;

    notes.Add();
    OsuNote note{.noteLine = lineAt(2), .notePos = fields.Place()};
    int type = fields.Get<int>(3, "the type");
    // The type is a set of flags, so a type of 6 is a slider as well.
    if (type & kSlider) {
      int repeats = fields.Get<int>(6, "the slider's count of runs");
      double pixels = fields.Get(7, "the slider's length") * repeats;
      if (pixels < 0) throw DamagedChart("a slider ends before it begins");
      // A length of 150 pixels run twice at multiplier 1.5 lasts 300 / 1.5 * 8 / 100 = 16 lines,
      // two beats. The tempo plays no part, because slider speed is given per beat.
      note.endLine = note.noteLine + RoundToLine(pixels / multiplier * kLinesPerBeat / kPixelsPerBeat);
      // Field 5 needs no check here: reading field 7 above has proved that it exists.
      if (repeats <= 1) note.longPos = PathOf(fields.parts[5]);
      notes.Add(note.longPos.size());
    } else if (type & kSpinner) {
      // Returns before the push below, so a spinner does not become a note too. Breaks are kept in
      // the order of the text, not of time.
      return chart->mBreaks.push_back(std::make_shared<BreakNote>(note.noteLine, lineAt(5), true));
    }
    chart->mNotes.push_back(std::move(note));
  });
  return chart;
}
