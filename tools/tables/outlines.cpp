// The server judges no notes, but must know how much each chart asks for, and when: for grades, and for the
// inhabitants who dance to it.
#include "client/config/rows/outlines.hpp"

#include "client/model/records/recordings.hpp"
#include "client/model/songs/dance_song_data.hpp"
#include "client/model/songs/notes.hpp"
#include "tools/build/build.hpp"
#include "tools/tables/table_text.hpp"

namespace {

using Qm::ChartOutline;

constexpr int kClassic = 1, kDifficulties = 3;
constexpr const char* kFolders[] = {"Classic", "Vos", "Taigu", "Bubble"};  // by mode, from 1

int Milliseconds(const DanceSongData& song, int line) {
  return static_cast<int>(static_cast<float>(line + 1) * song.StickTime() * 1000);
}

// Steps follow each other evenly; a show time lies between two rounds of them, and behind the last.
void OutlineSteps(ChartOutline& chart, const DanceSongData& song, std::string_view file) {
  constexpr int kHead = 4, kFirstStep = 96, kToNextStep = 64, kToNextRound = 160, kToShow = 8;
  auto steps = ReadRows(Qm::DanceStep::Table(), file.substr(kHead));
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

void OutlineNotes(ChartOutline& chart, const DanceSongData& song, const NotesInfo& notes) {
  constexpr int kBetweenHoldChecks = 2, kRollToShow = 500;
  for (auto& note : notes.shortNotes) chart.notes.push_back(Milliseconds(song, note->Line()));
  for (auto& head : notes.longNotes) {
    if (head->NoteNum() == kRollNote && chart.mode == static_cast<int>(Qm::GAMEMODE::SINGLE_GAMEMODE_TAIKO)) {
      chart.rolls.push_back(Milliseconds(song, head->EndLine()));
      chart.shows.push_back(chart.rolls.back() + kRollToShow);
      continue;
    }
    chart.notes.push_back(Milliseconds(song, head->StartLine()));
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

void WriteOutlines(Build& build) {
  const auto table = build.content / "tables/server/dancesong.table";
  auto inputs = build.Files("songs/charts", "");
  inputs.push_back(table);
  if (!build.Changed("outlines of charts", inputs)) return;
  Qm::ChartOutlines all;
  for (auto& row : TableText::Read(Build::Read(table), table.string()).rows) {
    auto& info = static_cast<Qm::DanceSongInfo&>(*row);
    DanceSongData song(info);
    for (int mode = kClassic; mode <= std::ssize(kFolders); ++mode)
      for (int diff = 1; diff <= kDifficulties; ++diff) {
        auto file = build.content / "songs/charts" / kFolders[mode - 1] /
                    Format("{0}-{1}.{2}", info.id, diff, mode == kClassic ? "bytes" : "txt");
        if (!std::filesystem::exists(file)) continue;
        auto& chart = *all.charts.emplace_back(std::make_shared<ChartOutline>());
        chart.song = info.id;
        chart.mode = mode;
        chart.diff = diff;
        try {
          if (mode == kClassic)
            OutlineSteps(chart, song, Build::Read(file));
          else
            OutlineNotes(chart, song, *song.GetNotesInfo(static_cast<Qm::GAMEMODE>(mode), Build::Read(file)));
        } catch (const std::exception& fault) {
          throw std::runtime_error(file.string() + ": " + fault.what());
        }
      }
  }
  Build::Write(build.output / "server/outlines.bytes", all.Encode());
}

const bool added = Build::AddStep(Build::Stage::Assets, "outlines", WriteOutlines);

}  // namespace
