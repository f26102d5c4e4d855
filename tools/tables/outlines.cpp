// Outlines each chart for the server, which judges no notes but needs their number and times: for grades, and
// for dancing inhabitants.
#include "client/config/rows/outlines.hpp"

#include "client/model/records/recordings.hpp"
#include "client/model/songs/bms_data.hpp"
#include "client/model/songs/dance_song_data.hpp"
#include "client/model/songs/notes.hpp"
#include "client/model/songs/osu_data.hpp"
#include "engine/sound/codecs.hpp"
#include "tools/build/build.hpp"
#include "tools/tables/table_text.hpp"

namespace {

using Qm::ChartOutline;

constexpr int kClassic = 1, kFalling = 2, kDifficulties = 3;
constexpr const char* kFolders[] = {"Classic", "Vos", "Taigu", "Bubble"};  // by mode, from 1

int Milliseconds(const DanceSongData& song, int line) {
  return static_cast<int>(static_cast<float>(line + 1) * song.StickTime() * 1000);
}

// Steps are evenly spaced, with a show time after each round.
void OutlineSteps(ChartOutline& chart, const DanceSongData& song, std::string_view file) {
  // The chart's rows begin after 4 bytes; substr throws for a shorter file. The other distances
  // are in lines.
  constexpr int kHead = 4, kFirstStep = 96, kToNextStep = 64, kToNextRound = 160, kToShow = 8;
  auto steps = ReadRows(Qm::DanceStep::Table(), file.substr(kHead));
  if (steps.empty()) throw DamagedChart("The chart has no notes");
  // Past the last step the round is 0, so the last step ends its round too, given that its own
  // round is not 0.
  auto round = [&](std::size_t i) {
    return i < steps.size() ? static_cast<Qm::DanceStep&>(*steps[i]).Period : 0;
  };
  int line = kFirstStep + song.WaitBeat() * kLinesPerBeat;
  for (std::size_t i = 0; i < steps.size(); ++i) {
    chart.notes.push_back(Milliseconds(song, line));
    const bool endsRound = round(i) != round(i + 1);
    if (endsRound) chart.shows.push_back(Milliseconds(song, line + kToShow));
    line += endsRound ? kToNextRound : kToNextStep;
  }
}

// Adds the short notes first and then the long ones, so chart.notes need not be in order of time.
void OutlineNotes(ChartOutline& chart, const DanceSongData& song, const NotesInfo& notes) {
  constexpr int kBetweenHoldChecks = 2, kRollToShow = 500;
  for (auto& note : notes.shortNotes) chart.notes.push_back(Milliseconds(song, note->Line()));
  for (auto& head : notes.longNotes) {
    // In this mode a roll is no note and has no holds: it only brings a show, 500 ms after its
    // end.
    if (head->NoteNum() == kRollNote && chart.mode == static_cast<int>(Qm::GAMEMODE::SINGLE_GAMEMODE_TAIKO)) {
      chart.shows.push_back(Milliseconds(song, head->EndLine()) + kRollToShow);
      continue;
    }
    chart.notes.push_back(Milliseconds(song, head->StartLine()));
    // Only the head of a chain counts as a note, but each linked part is checked over its own
    // length.
    for (const LongNote* part = head.get(); part; part = part->NextNote()) {
      const int length = part->EndLine() - part->StartLine(),
                points = static_cast<int>(part->LongPos().size());
      // A slide is judged at its points.
      const int checks = points ? points : (length - 1) / kBetweenHoldChecks;
      for (int i = 1; i <= checks; ++i)
        chart.holds.push_back(Milliseconds(song, part->StartLine() + length * i / checks));
    }
  }
  for (auto& pause : notes.breakNotes)
    if (pause->IsShowTime()) chart.shows.push_back(Milliseconds(song, pause->StartLine()));
}

// Throws for a wrong tempo or key. The game takes the tempo from the song's row (except in a lesson). Falling
// notes have four keys, other modes one.
void RequirePlayable(const NotesInfo& notes, const DanceSongData& song, int mode, float tempo) {
  using enum DanceKeyIndex;
  // A tempo of 0 is not compared, and a difference below 1 is let pass: a song of 128 takes 127.5
  // but not 129.
  if (song.ID() != DanceSongData::kLesson && tempo && std::abs(tempo - static_cast<float>(song.BPM())) >= 1)
    throw DamagedChart(Format("its tempo is {0}, but the song has {1}", tempo, song.BPM()));
  const std::set<DanceKeyIndex> keys =
      mode == kFalling ? std::set{DKI_Left1, DKI_Left2, DKI_Right1, DKI_Right2} : std::set{DKI_Left1};
  auto check = [&](DanceKeyIndex key, int line) {
    if (!keys.contains(key))
      throw DamagedChart(
          Format("the game has no key for its note in measure {0}", line / ChartText::kLinesPerMeasure));
  };
  for (auto& note : notes.shortNotes) check(note->KeyIndex(), note->Line());
  for (auto& head : notes.longNotes)
    for (const LongNote* part = head.get(); part; part = part->NextNote())
      check(part->KeyIndex(), part->StartLine());
}

// Classic charts are rows of steps and go their own way. The others are parsed and must pass
// RequirePlayable before any note is added to the outline.
void OutlineChart(ChartOutline& chart, DanceSongData& song, const std::string& file) {
  if (chart.mode == kClassic) return OutlineSteps(chart, song, file);
  const auto mode = static_cast<Qm::GAMEMODE>(chart.mode);
  const auto notes = song.GetNotesInfo(mode, file);
  const auto bms = song.GetBmsData(mode, file);
  RequirePlayable(*notes, song, chart.mode,
                  bms ? static_cast<float>(bms->Bpm()) : song.GetOsuData(mode, file)->Bpm());
  OutlineNotes(chart, song, *notes);
}

// Outlines all charts of a song. Throws if a file that its row needs is missing.
void OutlineSong(const Build& build, const Qm::DanceSongInfo& info, Qm::ChartOutlines& all) {
  DanceSongData song(info);
  const auto songs = build.content / "songs";
  auto require = [&](const Build::Path& file) {
    if (!std::filesystem::exists(file))
      throw std::runtime_error(Format("'{0}' needs {1}, which is not there", info.name,
                                      file.lexically_relative(build.content.parent_path()).generic_string()));
  };
  if (info.id < 10'000) throw std::runtime_error("a song's id has five digits");  // lower: background music
  if (info.bpm < 1 || info.meter < 1) throw std::runtime_error("a song needs its 'bpm' and 'meter'");
  for (auto mode : Split(info.model, '#'))
    if (mode.size() != 1 || mode[0] < '1' || mode[0] > '4')
      throw std::runtime_error(
          Format("'model' is '{0}', but needs the numbers of its modes, like 1#2#3#4", info.model));
  if (info.id != DanceSongData::kLesson) {
    const auto music = songs / "music" / Format("{0}.mp3", info.id);
    require(music);
    // The reader is made only to see whether it accepts the file, and is dropped at once.
    Build::RunWithErrorPrefix(music, [&] { SoundReader(Build::Read(music)); });
  }
  // A song has three charts for each of its modes and none for others: the model "1#3" needs six
  // files.
  for (int mode = kClassic; mode <= std::ssize(kFolders); ++mode)
    for (int diff = 1; diff <= kDifficulties && song.IsInModel(static_cast<Qm::GAMEMODE>(mode)); ++diff) {
      const auto file = songs / "charts" / kFolders[mode - 1] /
                        Format("{0}-{1}.{2}", info.id, diff, mode == kClassic ? "bytes" : "txt");
      require(file);
      // Listed before it is filled: after a fault the whole list is dropped, as the exception
      // leaves MakeChartOutlines before Release.
      auto& chart = *all.charts.emplace_back(std::make_shared<ChartOutline>());
      chart.song = info.id;
      chart.mode = mode;
      chart.diff = diff;
      Build::RunWithErrorPrefix(file, [&] {
        OutlineChart(chart, song, Build::Read(file));
        // Whole seconds are compared: a last note at 120500 ms counts as 120, which a duration of
        // 121 allows and 120 does not. The largest time is sought because the list need not be
        // sorted.
        if (const int last = std::ranges::max(chart.notes) / 1000; last >= info.duration)
          throw DamagedChart(
              Format("it has notes up to second {0}, but the song's 'duration' is {1}", last, info.duration));
      });
    }
}

void MakeChartOutlines(Build& build) {
  const auto file = build.content / "tables/server/dancesong.table";
  auto inputs = build.Files("songs/charts", "");
  for (auto& music : build.Files("songs/music", ".mp3")) inputs.push_back(music);
  inputs.push_back(file);
  if (!build.Changed("outlines of charts", inputs, "4")) return;
  const auto table = TableText::Read(Build::ReadText(file), file.string());
  Qm::ChartOutlines all;
  // The first faulty song ends the step, and its error begins with the table's line for that row.
  for (std::size_t i = 0; i < table.rows.size(); ++i) try {
      OutlineSong(build, static_cast<Qm::DanceSongInfo&>(*table.rows[i]), all);
    } catch (const std::exception& fault) {
      throw std::runtime_error(Format("{0}:{1}: {2}", file.string(), table.lines[i], fault.what()));
    }
  build.Release("tables/outlines.bytes", all.Encode());
}

const bool added = Build::AddStep(Build::Stage::Check, "outlines", MakeChartOutlines);

}  // namespace
