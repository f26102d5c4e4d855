/*
 * Turns chart text into notes and tempo changes. Both readers cut data lines into measure, channel
 * and hex cells, but DanceParse places notes on a grid of 32 lines per measure, while Parse places
 * them in seconds. Long-note markers are collected per lane during reading and paired only after
 * the last line, since a start and its end may stand on different data lines. A detected fault
 * throws, so the caller gets a complete chart or none.
 */
#include "client/model/songs/bms_data.hpp"

#include "engine/base/plain_records.hpp"

RECORD(BmsData);
FIELDS(BmsData, mBpm, mBeatsCount, mNotes, mBpms, mBeatDuration, mShotDuration);
METHODS(BmsData, Notes, Bpms, Bpm, BeatDuration, ShotDuration, BeatsCount);
RECORD(BmsNote);
FIELDS(BmsNote, level, num, end, line, duration, time, fend, fduration);
RECORD_METHODS(BmsNote, Level, Num, End, Line, Duration, Time, FEnd, FDuration);
RECORD(BpmItem);
FIELDS(BpmItem, line, bpm);
DISTINCT(DanceBmsChannel);  // selects a GetChannel overload
DISTINCT(SingBmsChannel);

namespace {

using namespace ChartText;

constexpr int kDanceLanes = 8, kPitchLanes = 4;
constexpr int kTempoChannel = 3, kTempoTableChannel = 8;
constexpr int kShortNotes = 1, kLongNotes = 5;  // tens digit of the channel
constexpr std::string_view kTempoHeader = "#BPM";

// "#01213:000A" becomes measure 12, channel 13 and two cells. `cells` is a view, so the chart text
// has to outlive the DataLine.
struct DataLine {
  int measure, channel;
  std::string_view cells;

  int ChannelTens() const { return channel / 10; }
  int Digit() const { return channel % 10; }
  // An odd last digit is dropped: "010" holds one cell.
  int Count() const { return static_cast<int>(cells.size() / 2); }
  template <class F>
  void ForEachFilledCell(F take) const {
    // "0A" calls take with 10, while "00" is an empty cell and is skipped. The index counts empty
    // cells too, because it determines the position within the measure.
    for (int i = 0; i < Count(); ++i)
      if (int value = Number<std::uint8_t>(cells.substr(2 * static_cast<std::size_t>(i), 2), "a cell", 16))
        take(i, value);
  }
  // A cell spans whole lines; cells finer than a line are rounded down to a line.
  int LineOfCell(int cell) const {
    int within = Count() <= kLinesPerMeasure
                     ? cell * (kLinesPerMeasure / Count())
                     : static_cast<int>(std::int64_t{cell} * kLinesPerMeasure / Count());
    return measure * kLinesPerMeasure + within;
  }
};

// Returns nothing for headers and other text, so the readers can pass it every line; only an
// address of digits can fail.
std::optional<DataLine> ReadDataLine(std::string_view line) {
  if (!line.starts_with('#')) return {};
  auto parts = Split(line.substr(1), ':');
  auto head = parts.size() > 1 ? Trim(parts[0]) : "";
  if (head.empty() || head.find_first_not_of("0123456789") != head.npos) return {};
  auto address = ToNumber<int>(head);
  // The last two digits are the channel and all before them the measure. The limit keeps measures
  // at 999 or less, so the highest line of a chart is 999 * 32 + 31 = 31999.
  if (!address || *address / 100 >= kMostMeasures) throw DamagedChart("the measure is too far");
  return DataLine{*address / 100, *address % 100, Trim(parts[1])};
}

// The result lies between 1 and 100000, so callers may divide by it.
float TempoOf(std::string_view header) {
  auto words = Words(header);
  return Tempo(Number<double>(words.size() > 1 ? words[1] : "", "the tempo"));
}

// The digit that ends the channel's name; an unnamed value is its own digit.
template <class Channel>
int ChannelNumber(Channel channel) {
  // Digit 4 of a dance channel is named Level8 and gives 8. The names have to end in a single
  // digit for this to work.
  return NameOf(channel).back() - '0';
}

template <class Channel>
int LaneOf(const DataLine& data, int lanes) {
  // Dance digit 3 is Level1 and becomes lane 0. Digit 0 would give lane -1, which is rejected
  // because lanes index the marker arrays.
  int lane = BmsData::GetChannel(static_cast<Channel>(data.Digit())) - 1;
  if (lane < 0 || lane >= lanes) throw DamagedChart(Format("channel {0} has no lane", data.channel));
  return lane;
}

// Pairs each lane's markers to long notes.
template <class Markers, class F>
void ForEachLongNote(const Markers& lanes, F take) {
  for (std::size_t lane = 0; lane < lanes.size(); ++lane) {
    auto& markers = lanes[lane];
    // Markers pair in reading order, first with second and third with fourth, so an odd count
    // leaves a start without an end. This runs outside ForEachLine, so the error names the lane
    // and gets no line number.
    if (markers.size() % 2)
      throw DamagedChart(Format("A long note on lane {0} of the chart never ends", lane));
    for (std::size_t i = 0; i < markers.size(); i += 2)
      take(static_cast<int>(lane), markers[i], markers[i + 1]);
  }
}

void RequireEndAfterStart(bool holds) {
  if (!holds) throw DamagedChart("A long note of the chart ends before it begins");
}

struct TimeNum {
  int line, num;
};

}  // namespace

int BmsData::GetChannel(DanceBmsChannel channel) {
  SCRIPTED_STATIC(BmsData, GetChannel, channel);
  return ChannelNumber(channel);
}

int BmsData::GetChannel(SingBmsChannel channel) {
  SCRIPTED_STATIC(BmsData, GetChannel, channel);
  return ChannelNumber(channel);
}

std::shared_ptr<BmsData> BmsData::DanceParse(std::string text) {
  SCRIPTED_STATIC(BmsData, DanceParse, text);
  auto chart = std::make_shared<BmsData>();
  std::map<int, float> tempos;
  std::array<std::vector<TimeNum>, kDanceLanes> markers;
  NoteLimit notes;
  // A cell on channel 3 is the tempo itself: "78" means 120. Channel 8 refers to an entry of the
  // tempo table, which must stand earlier in the text because cells are resolved while reading.
  auto tempoOfCell = [&](const DataLine& data, int value) {
    if (data.channel == kTempoChannel) return static_cast<float>(value);
    if (!tempos.contains(value)) throw DamagedChart(Format("the table has no tempo {0}", value));
    return tempos[value];
  };
  ForEachLine(text, [&](std::string_view line) {
    // The space separates the song's tempo from table entries such as "#BPM01 150.5", so this test
    // has to come first. Only the whole part is kept in mBpm.
    if (line.starts_with("#BPM "))
      chart->mBpm = static_cast<int>(TempoOf(line));
    else if (line.starts_with(kTempoHeader))
      tempos[Number<int>(line.substr(kTempoHeader.size(), 2), "the tempo's id")] = TempoOf(line);
    auto data = ReadDataLine(line);
    if (!data) return;
    // Set before the channel is examined, so data lines on skipped channels count as well.
    chart->mBeatsCount = data->measure;
    if (data->channel == kTempoChannel || data->channel == kTempoTableChannel) {
      data->ForEachFilledCell([&](int cell, int value) {
        // Tempo changes share the limit with the notes, and a long note counts twice, once per
        // marker.
        notes.Add();
        chart->mBpms.push_back({data->LineOfCell(cell), tempoOfCell(*data, value)});
      });
    } else if (data->ChannelTens() == kShortNotes || data->ChannelTens() == kLongNotes) {
      int lane = LaneOf<DanceBmsChannel>(*data, kDanceLanes);
      data->ForEachFilledCell([&](int cell, int value) {
        int at = data->LineOfCell(cell);
        notes.Add();
        if (data->ChannelTens() == kShortNotes)
          chart->mNotes.push_back({.level = lane, .num = value, .end = at + 1, .line = at, .duration = 1});
        else
          markers[static_cast<std::size_t>(lane)].push_back({at, value});
      });
    }
  });
  ForEachLongNote(markers, [&](int lane, TimeNum start, TimeNum last) {
    RequireEndAfterStart(last.line >= start.line);
    int end = last.line + 1;
    chart->mNotes.push_back(
        {.level = lane, .num = last.num, .end = end, .line = start.line, .duration = end - start.line});
  });
  LogInfo(Format("Notes in BMS : {0}", chart->mNotes.size()));
  return chart;
}

std::shared_ptr<BmsData> BmsData::Parse(std::string text) {
  SCRIPTED_STATIC(BmsData, Parse, text);
  constexpr int kFirstChannel = 11;
  auto chart = std::make_shared<BmsData>();
  // These refer to the chart's own fields. Note times are computed from them during reading, so
  // the tempo header has to precede the data lines.
  float &measure = chart->mBeatDuration, &sixteenth = chart->mShotDuration;
  std::array<std::vector<float>, kPitchLanes> markers;
  NoteLimit notes;
  auto add = [&](int lane, int num, float time, float length) {
    chart->mNotes.push_back(
        {.level = lane, .num = num, .time = time, .fend = time + length, .fduration = length});
  };
  ForEachLine(text, [&](std::string_view line) {
    if (line.starts_with(kTempoHeader)) {
      float bpm = TempoOf(line);
      chart->mBpm = static_cast<int>(bpm);
      // A measure has four beats of 60 / bpm seconds: at 120 it lasts 2 s and its sixteenth 0.125
      // s. The unrounded tempo is used here, unlike in mBpm.
      measure = 240 / bpm;
      sixteenth = measure / 16;
    }
    auto data = ReadDataLine(line);
    // Lower channels are skipped quietly, but from here on a channel without a lane throws.
    if (!data || data->channel < kFirstChannel) return;
    chart->mBeatsCount = data->measure;
    int lane = LaneOf<SingBmsChannel>(*data, kPitchLanes);
    data->ForEachFilledCell([&](int cell, int value) {
      notes.Add();
      // Each note is placed half a sixteenth late. At 120 bpm, cell 2 of 4 in measure 1 begins at
      // 0.0625 + 2 + 1 = 3.0625 s.
      float time = sixteenth / 2 + measure * static_cast<float>(data->measure) +
                   measure / static_cast<float>(data->Count()) * static_cast<float>(cell);
      if (data->ChannelTens() == kShortNotes)
        add(lane, value, time, sixteenth);
      else
        markers[static_cast<std::size_t>(lane)].push_back(time);
    });
  });
  ForEachLongNote(markers, [&](int lane, float start, float last) {
    RequireEndAfterStart(last >= start);
    // The closing marker's own line belongs to the note, so one line's length is added: markers at
    // 1 s and 2 s give 1.0625 s at 120 bpm.
    add(lane, 1, start, last - start + measure / kLinesPerMeasure);
  });
  // Long notes were appended last and lanes are mixed, but word k of the lyrics belongs to note k.
  // The sort also puts equal times side by side for the search below, which rejects them even on
  // different lanes.
  std::ranges::sort(chart->mNotes, {}, &BmsNote::time);
  if (auto twin = std::ranges::adjacent_find(chart->mNotes, {}, &BmsNote::time); twin != chart->mNotes.end())
    throw DamagedChart(Format("Two notes of the chart begin at {0} s", twin->time));
  LogInfo(Format("Notes in BMS : {0}", chart->mNotes.size()));
  return chart;
}

std::vector<BmsNote> BmsData::GetNotes(int startIndex, int length) {
  SCRIPTED(BmsData, GetNotes, startIndex, length);
  // Subtracting avoids the overflow that startIndex + length could cause. A start beyond the end
  // makes the right side negative, so even length 0 throws; a start exactly at the end with length
  // 0 gives an empty list.
  if (startIndex < 0 || length < 0 || length > std::ssize(mNotes) - startIndex)
    throw std::out_of_range("the chart has no such notes");
  return {mNotes.begin() + startIndex, mNotes.begin() + startIndex + length};
}
