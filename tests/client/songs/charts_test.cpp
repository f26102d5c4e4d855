/*
 * Checks how chart texts become notes, tempos and breaks, and how damaged texts are refused. Two
 * helpers flatten a parsed chart into one string, so that a table row can hold a text beside its
 * whole expected result. The parsers are called directly for exact positions, while the tests of
 * damage and of chained notes go through DanceSongData, which chooses the parser by game mode. The
 * last test needs no chart and covers the values a song derives from its table row.
 */
#include <gtest/gtest.h>

#include "client/model/songs/bms_data.hpp"
#include "client/model/songs/dance_song_data.hpp"
#include "client/model/songs/notes.hpp"
#include "client/model/songs/osu_data.hpp"

namespace {

using enum Qm::GAMEMODE;

// Returns a chart's notes as "lane:line-end#number", then its tempos as "line@tempo".
std::string DescribeKeyChart(const std::string& text) {
  auto chart = BmsData::DanceParse(text);
  std::string all;
  for (auto& note : chart->Notes())
    all += Format("{0}:{1}-{2}#{3} ", note.level, note.line, note.end, note.num);
  // Tempo changes come after the notes, in the same string, so a chart without either gives an
  // empty one.
  for (auto& change : chart->Bpms()) all += Format("{0}@{1} ", change.line, change.bpm);
  return std::string(Trim(all));
}

// Returns a chart's bubbles as "line-end" with the path's points, then its breaks; "!" marks a show time.
std::string DescribeBubbleChart(const std::string& text) {
  auto chart = OsuData::Parse(text);
  std::string all;
  for (auto& note : chart->Notes()) {
    all += Format("{0}-{1}", note.noteLine, note.endLine);
    for (Vector2 point : note.longPos) all += Format("({0},{1})", point.x, point.y);
    all += " ";
  }
  for (auto& rest : chart->Breaks())
    all += Format("[{0}-{1}{2}] ", rest->startLine, rest->endLine, rest->isShowTime ? "!" : "");
  return std::string(Trim(all));
}

// A beat of 500 ms has 8 lines, so a line lasts 62.5 ms. With the multiplier 1.4, a slider of
// length 140 takes one beat.
const std::string kOsuHead = "SliderMultiplier:1.4\n[TimingPoints]\n0,500\n4000,250\n[HitObjects]\n";

}  // namespace

TEST(Charts, KeyChartsAreParsed) {
  // A measure has 32 lines and is divided evenly among its two-digit cells. Four cells are 8 lines
  // apart, so the last starts on 24; three cells are 10 lines apart, as the fraction is dropped,
  // which gives 96, 106 and 116. A long note ends one line after its closing marker and takes that
  // marker's number. Cells are hexadecimal: FF is 255, and 0A picks the tempo named BPM10. A lone
  // last digit is ignored, as in 0A0.
  const std::pair<std::string, const char*> cases[] = {
      {"#00016:00000001", "3:24-25#1"},
      {"#00316:010101", "3:96-97#1 3:106-107#1 3:116-117#1"},
      {"#00156:0100\n#00256:02", "3:32-65#2"},
      {"#00017:FF\n#00013:0A0", "6:0-1#255 0:0-1#10"},
      {"#BPM10 150\n#00108:0A\n#00203:96", "32@150 64@150"},
      {"#00111:", ""},
      {"#00011:" + std::string(96, '0') + "01" + std::string(30, '0'), "2:24-25#1"},  // cells of half a line
      // A chart as other editors write it.
      {"\xEF\xBB\xBF#00011:01\r\n*---- HEADER\r\n#PLAYER 1\r\n#TITLE A: B\r\n#BPM 120.5\r\n#WAV0Z "
       "kick.wav\r\n"
       "#00001:0ZZZ\r\n#00102:0.75\r\n#001A0:01\r\n#00120:01\r\n#00131:0G\r\n#00114:01\r\n",
       "2:0-1#1 7:32-33#1"},
  };
  for (auto& [text, notes] : cases) EXPECT_EQ(DescribeKeyChart(text), notes) << text;
  // The fraction of a tempo is dropped.
  EXPECT_EQ(BmsData::DanceParse("#BPM 120.9\n#00111:")->Bpm(), 120);
  // An empty measure still counts: measure 1 makes the chart two measures long, 0 and 1.
  EXPECT_EQ(BmsData::DanceParse("#00111:")->BeatsCount(), 2);
}

TEST(Charts, SingingChartsAreParsedInSeconds) {
  auto chart = BmsData::Parse("#BPM 120\n#00113:01\n#00011:0001\n#00256:0101");
  ASSERT_EQ(chart->Notes().size(), 3u);
  const std::tuple<int, float, float> notes[] = {
      {2, 1.0625f, 0.125f}, {0, 2.0625f, 0.125f}, {3, 4.0625f, 1.0625f}};
  for (std::size_t i = 0; i < 3; ++i) {
    auto& note = chart->Notes()[i];
    EXPECT_EQ(std::tuple(note.level, note.time, note.fduration), notes[i]);
  }
  // A singing chart may hold one note at a time, even across lanes, unlike the key charts above.
  EXPECT_THROW(BmsData::Parse("#BPM 120\n#00011:01\n#00012:01"), DamagedChart) << "two at once";
  EXPECT_THROW(BmsData::Parse("#BPM 120\n#00015:01"), DamagedChart) << "no such lane";
}

TEST(Charts, BubbleChartsAreParsed) {
  // Times are rounded to the nearest line: 1031 ms is 16.496 lines and gives 16, while 1032 ms is
  // 16.512 and gives 17. The time 6000 gives 96 although the tempo changes at 4000, so lines are
  // counted by the first tempo. The second slider runs its path twice and therefore lasts 16 lines
  // instead of 8. Of four path points the first and third are kept, and a single point leaves no
  // path.
  const std::pair<std::string, const char*> cases[] = {
      {kOsuHead + "1,2,1031,1\n1,2,1032,5\n1,2,6000,1", "16-0 17-0 96-0"},
      {kOsuHead + "1,2,0,2,0,B|1:2|3:4|5:6|7:8,1,140", "0-8(1,2)(5,6)"},
      {kOsuHead + "1,2,0,6,0,B|1:2,2,140", "0-16"},
      {kOsuHead + "1,2,2000,12,0,4000", "[32-64!]"},
      // A chart by another editor: no storyboard comment ends the breaks, and a section follows the notes.
      {"\xEF\xBB\xBFosu file format v14\r\n\r\n[General]\r\nMode: 0\r\n[Events]\r\n0,0,\"bg.jpg\",0,0\r\n"
       "//Break "
       "Periods\r\n2,6000,8000\r\n\r\n[TimingPoints]\r\n0,500,4,1,0,100,1,0\r\n1,-50,4,1,0,100,0,0\r\n"
       "[HitObjects]\r\n256,192,1000,1,0,0:0:0:0:\r\n\r\n[Colours]\r\nCombo1 : 255,128,0,255\r\n",
       "16-0 [96-128]"},
  };
  for (auto& [text, notes] : cases) EXPECT_EQ(DescribeBubbleChart(text), notes) << text;
}

TEST(Charts, DamagedChartsAreRefusedWithAOneLineError) {
  // The cases cover bad digits, long notes without a proper start or end, tempos that are
  // undefined or out of range, missing fields, times too large, and texts with far too many cells
  // or points.
  const std::pair<Qm::GAMEMODE, std::string> cases[] = {
      {SINGLE_GAMEMODE_VOS, "not a chart"},
      {SINGLE_GAMEMODE_VOS, "#00011:0x"},
      {SINGLE_GAMEMODE_VOS, "#00011:-1"},
      {SINGLE_GAMEMODE_VOS, "#00010:01"},
      {SINGLE_GAMEMODE_VOS, "#00011:01\n#00051:01"},
      {SINGLE_GAMEMODE_VOS, "#00251:01\n#00151:01"},
      {SINGLE_GAMEMODE_VOS, "#00011:01\n#00008:01"},
      {SINGLE_GAMEMODE_TAIKO, "#BPM\n#00011:01"},
      {SINGLE_GAMEMODE_TAIKO, "#BPM01 0.5\n#00011:01"},
      {SINGLE_GAMEMODE_TAIKO, "#BPM nan\n#00011:01"},
      {SINGLE_GAMEMODE_TAIKO, "#99999999911:01"},
      {SINGLE_GAMEMODE_PAOPAO, "[HitObjects]\n1,2,3,1"},
      {SINGLE_GAMEMODE_PAOPAO, "[TimingPoints]\n0,0\n[HitObjects]\n1,2,3,1"},
      {SINGLE_GAMEMODE_PAOPAO, kOsuHead + "1,2,3,1\nSliderMultiplier:0"},
      {SINGLE_GAMEMODE_PAOPAO, kOsuHead + "1,2,1e30,1"},
      {SINGLE_GAMEMODE_PAOPAO, kOsuHead + "1,2,0,2,0,B|1:2,1"},
      {SINGLE_GAMEMODE_PAOPAO, kOsuHead + "1,2,0,2,0,B|1,1,140"},
      {SINGLE_GAMEMODE_TAIKO, "#00011:" + std::string(20'000, '1')},
      {SINGLE_GAMEMODE_PAOPAO,
       kOsuHead + "1,2,0,2,0,B" + Replace(std::string(12'000, '|'), "|", "|1:2") + ",1,140"},
      {SINGLE_GAMEMODE_PAOPAO, kOsuHead + "1,2,3,1\n1,2,0,8,0"},
  };
  for (auto& [mode, text] : cases) {
    // Only DamagedChart is caught, so an exception of another type escapes and fails the test.
    try {
      DanceSongData().GetNotesInfo(mode, text);
      ADD_FAILURE() << "it loads: " << text;
    } catch (const DamagedChart& fault) {
      EXPECT_EQ(std::string_view(fault.what()).find('\n'), std::string::npos);
    }
  }
}

TEST(Charts, LongNotesOfOneNumberAreChained) {
  // Lanes 0 and 1 end on line 32. There, lane 2 starts with another number, and lanes 3 to 5 with the same.
  auto notes =
      DanceSongData().GetNotesInfo(SINGLE_GAMEMODE_VOS,
                                   "#00053:05\n#00153:05\n#00052:05\n#00152:05\n#00151:0606\n#00156:0505\n"
                                   "#00159:0505\n#00158:0505\n#00354:01\n#00354:01");
  // Maps the key index of each chain's first note to that of its follower, with -1 for none. Notes
  // 3 and 4 are missing as keys because a follower is not listed as a head. Note 5 has the right
  // number too, but both earlier notes already have their follower, so it starts a chain of its
  // own.
  std::map<int, int> followers;
  for (auto& head : notes->longNotes)
    followers[static_cast<int>(head->keyIndex)] =
        head->NextNote() ? static_cast<int>(head->NextNote()->keyIndex) : -1;
  EXPECT_EQ(followers, (std::map<int, int>{{0, 3}, {1, 4}, {2, -1}, {5, -1}}));
  EXPECT_EQ(notes->shortNotes.size(), 1u) << "two markers on one line";
}

TEST(Charts, ASongTakesItsTimesAndModesFromItsRow) {
  Qm::DanceSongInfo row;
  // The "x" in the list of modes is skipped and does not spoil the entries around it.
  row.bpm = 120, row.meter = 4, row.model = "1#2#x#4", row.paopao_h_level = 7;
  DanceSongData song(row);
  // At 120 beats a minute a beat is 0.5 s, a stick an eighth of that, and the wait three beats.
  EXPECT_EQ(std::tuple(song.Dpn(), song.StickTime(), song.BeatTime(), song.WaitTime()),
            std::tuple(2, 0.0625, 0.5, 1.5));
  EXPECT_TRUE(song.IsInModel(SINGLE_GAMEMODE_PAOPAO) && song.IsInModel(GAMEMODE_ALL));
  EXPECT_FALSE(song.IsInModel(SINGLE_GAMEMODE_TAIKO));
  EXPECT_EQ(song.GetSongLevel(SINGLE_GAMEMODE_PAOPAO, 3), 7);
  // There is no fourth difficulty, and asking for its level gives 0 rather than an error.
  EXPECT_EQ(song.GetSongLevel(SINGLE_GAMEMODE_PAOPAO, 4), 0);
  // The times follow the new tempo: three beats of one second.
  song.SetBpm(60);
  EXPECT_EQ(song.WaitTime(), 3);
}
