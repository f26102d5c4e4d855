/*
 * Derives a dance song's timing, modes and levels from its table row, and turns chart text into
 * playable notes. GetNotesText fetches the text for a mode and difficulty; GetNotesInfo gives such
 * text to the reader of that mode and passes the chart to the matching CreateNotesInfos. The
 * timing uses the same 32 lines per measure as the chart readers, so a change of that constant
 * affects both sides.
 */
#include "client/model/songs/dance_song_data.hpp"

#include "client/model/songs/bms_data.hpp"
#include "client/model/songs/notes.hpp"
#include "client/model/songs/osu_data.hpp"
#include "client/resources/resource_loader.hpp"
#include "engine/assets/text_asset.hpp"

CLASS(DanceSongData, SongData);
FIELDS(DanceSongData, m_NotesNum, m_Dpn, m_Minitime, m_ModelTag, m_BeatTime, m_WaitTime, m_WaitBeat,
       m_Levels);
METHODS(DanceSongData, Create, Dpn, StickTime, BeatTime, WaitBeat, WaitTime, ModelTag);

namespace {

using enum Qm::GAMEMODE;

// Mode 1 is bit 0 and mode 4 is bit 3, value 8. Unsigned arithmetic keeps the shift within 0 to 31
// for any input: mode 0 wraps round to bit 31.
int ModeBit(int mode) { return static_cast<int>(1u << ((static_cast<unsigned>(mode) - 1) % 32)); }

const char* ChartFolderOf(Qm::GAMEMODE mode) {
  return mode == SINGLE_GAMEMODE_VOS      ? "Vos/"
         : mode == SINGLE_GAMEMODE_TAIKO  ? "Taigu/"
         : mode == SINGLE_GAMEMODE_PAOPAO ? "Bubble/"
                                          : nullptr;
}

// Links each long note to one with the same number that starts on its last line, on any key.
void Chain(const std::vector<std::shared_ptr<LongNote>>& notes) {
  // Every note is entered before any is linked, so the order of the input doesn't decide whether a
  // successor is found. Notes with the same start and number queue up, and each is taken once, so
  // it gets a single predecessor.
  std::map<std::pair<int, int>, std::deque<std::shared_ptr<LongNote>>> unlinked;  // by start and number
  for (auto& note : notes) unlinked[{note->StartLine(), note->NoteNum()}].push_back(note);
  for (auto& note : notes) {
    auto& followers = unlinked[{note->EndLine() - 1, note->NoteNum()}];
    if (followers.empty()) continue;
    note->SetNextNote(followers.front());
    followers.front()->SetLastNote(note);
    followers.pop_front();
  }
}

}  // namespace

// m_WaitBeat has to be set before the body runs, because SetBpm computes m_WaitTime from it. A
// meter of 4 gives a lead-in of 3 beats.
DanceSongData::DanceSongData(const Qm::DanceSongInfo& song) : m_WaitBeat(song.meter - 1) {
  ReadRow(song, song.bq);
  SetBpm(song.bpm);
  // The position in each list is the difficulty minus one, as GetSongLevel expects.
  m_Levels = {
      {SINGLE_GAMEMODE_CLASSIC, {song.jingdian_e_level, song.jingdian_n_level, song.jingdian_h_level}},
      {SINGLE_GAMEMODE_VOS, {song.jinyue_e_level, song.jinyue_n_level, song.jinyue_h_level}},
      {SINGLE_GAMEMODE_TAIKO, {song.taigu_e_level, song.taigu_n_level, song.taigu_h_level}},
      {SINGLE_GAMEMODE_PAOPAO, {song.paopao_e_level, song.paopao_n_level, song.paopao_h_level}}};
  // "1#3" sets bits 0 and 2, so the tag becomes 5. Parts that are no number are ignored.
  for (auto part : Split(song.model, '#'))
    if (auto mode = ToNumber<int>(part)) m_ModelTag |= ModeBit(*mode);
}

std::shared_ptr<DanceSongData> DanceSongData::Create(std::shared_ptr<Qm::DanceSongInfo> song) {
  return song ? std::make_shared<DanceSongData>(*song) : nullptr;
}

void DanceSongData::SetBpm(int bpm) {
  SCRIPTED(DanceSongData, SetBpm, bpm);
  mBPM = static_cast<std::uint32_t>(bpm);
  m_Dpn = 240.0f / static_cast<float>(bpm);
  m_Minitime = m_Dpn / ChartText::kLinesPerMeasure;
  m_BeatTime = 60.0f / static_cast<float>(bpm);
  m_WaitTime = m_BeatTime * static_cast<float>(m_WaitBeat);
}

bool DanceSongData::IsInModel(Qm::GAMEMODE mode) {
  SCRIPTED(DanceSongData, IsInModel, mode);
  return mode == GAMEMODE_ALL || (m_ModelTag & ModeBit(static_cast<int>(mode)));
}

int DanceSongData::GetSongLevel(Qm::GAMEMODE mode, int diff) {
  SCRIPTED(DanceSongData, GetSongLevel, mode, diff);
  auto levels = m_Levels.find(mode);
  // Level 0 stands for an unlisted mode or a difficulty outside the list.
  if (levels == m_Levels.end() || diff < 1 || diff > std::ssize(levels->second)) return 0;
  return levels->second[static_cast<std::size_t>(diff - 1)];
}

int DanceSongData::GetNotesNum(int diff) {
  SCRIPTED(DanceSongData, GetNotesNum, diff);
  // Difficulty 0 wraps round to a huge index, so `at` throws for it as it does for one beyond the
  // list.
  return m_NotesNum.at(static_cast<std::size_t>(diff - 1));
}

std::string DanceSongData::GetNotesText(Qm::GAMEMODE mode, int diff) {
  SCRIPTED(DanceSongData, GetNotesText, mode, diff);
  if (!ChartFolderOf(mode)) return "";
  std::string path = Format("music/{0}{1}-{2}.txt", ChartFolderOf(mode), mID, diff);
  // A file that is absent and one that loads as null end in the same error below.
  auto chart = Common::ResourceLoader::Exists(path) ? Common::ResourceLoader::Load<TextAsset>(path) : nullptr;
  if (!chart) throw DamagedChart("There is no chart " + path);
  return chart->text;
}

Held<BmsData> DanceSongData::GetBmsData(Qm::GAMEMODE mode, std::string notetext) {
  SCRIPTED(DanceSongData, GetBmsData, mode, notetext);
  return mode == SINGLE_GAMEMODE_VOS || mode == SINGLE_GAMEMODE_TAIKO ? BmsData::DanceParse(notetext)
                                                                      : nullptr;
}

Held<OsuData> DanceSongData::GetOsuData(Qm::GAMEMODE mode, std::string notetext) {
  SCRIPTED(DanceSongData, GetOsuData, mode, notetext);
  return mode == SINGLE_GAMEMODE_PAOPAO ? OsuData::Parse(notetext) : nullptr;
}

Held<NotesInfo> DanceSongData::GetNotesInfo(Qm::GAMEMODE mode, std::string notetext) {
  SCRIPTED(DanceSongData, GetNotesInfo, mode, notetext);
  // The readers skip unknown lines, so arbitrary text may parse as a chart without notes.
  auto convert = [this](auto chart) {
    if (chart->Notes().empty()) throw DamagedChart("The chart has no notes");
    return CreateNotesInfos(chart);
  };
  // The two readers accept different modes, so at most one of them returns a chart. The chart's
  // type then selects the CreateNotesInfos overload, and a mode that neither accepts gives null.
  if (auto chart = GetBmsData(mode, notetext)) return convert(chart);
  if (auto chart = GetOsuData(mode, notetext)) return convert(chart);
  return nullptr;
}

Held<NotesInfo> DanceSongData::CreateNotesInfos(std::shared_ptr<BmsData> bmsData) {
  SCRIPTED(DanceSongData, CreateNotesInfos, bmsData);
  auto notes = std::make_shared<NotesInfo>();
  std::vector<std::shared_ptr<LongNote>> held;
  for (auto& note : bmsData->Notes()) {
    auto key = static_cast<DanceKeyIndex>(note.level);
    // This includes a long note whose two markers share a line, since DanceParse gives it duration
    // 1. The notes held for Chain therefore span at least two lines and cannot follow themselves.
    if (note.duration == 1)
      notes->AddShortNote(std::make_shared<ShortNote>(key, note.line, note.num));
    else
      held.push_back(std::make_shared<LongNote>(key, note.line, note.line + note.duration, note.num));
  }
  Chain(held);
  // Only the first note of a chain is added; the others are reached through its links. Chain must
  // have run before, or every part would be added as a note of its own.
  for (auto& note : held)
    if (!note->LastNote()) notes->AddLongNote(note);
  for (auto& change : bmsData->Bpms()) notes->AddBpmNote(std::make_shared<BpmNote>(change.line, change.bpm));
  notes->SortNotes();
  return notes;
}

Held<NotesInfo> DanceSongData::CreateNotesInfos(std::shared_ptr<OsuData> osuData) {
  SCRIPTED(DanceSongData, CreateNotesInfos, osuData);
  // These notes are placed by position instead of lane, so all get the same key and the number 0.
  constexpr auto kKey = DanceKeyIndex::DKI_Left1;
  auto notes = std::make_shared<NotesInfo>();
  for (auto& note : osuData->Notes()) {
    Vector2 at = note.notePos;
    // An end line of 0 marks a short note.
    if (note.endLine)
      notes->AddLongNote(
          std::make_shared<LongNote>(kKey, note.noteLine, note.endLine, 0, at.x, at.y, note.longPos));
    else
      notes->AddShortNote(std::make_shared<ShortNote>(kKey, note.noteLine, 0, at.x, at.y));
  }
  notes->SetBreaks(osuData->Breaks());
  notes->SortNotes();
  return notes;
}
