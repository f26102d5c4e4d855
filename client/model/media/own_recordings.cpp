// Finds the player's own recordings in the museum, which also holds downloaded copies of others'.
#include <filesystem>
#include <ranges>

#include "client/core/dir_container.hpp"
#include "client/core/helper.hpp"
#include "client/model/media/my_media_info.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/songs/music_manager.hpp"
#include "engine/device/files.hpp"

using namespace Qm;

METHODS(LocalRecord, FindOwnRecordings, DeleteExcessCopies);

namespace {

// Entries stand for files, not for records: a file that yields no record is remembered too, so it
// isn't parsed again at each search.
struct Known {  // cached content of an unchanged file
  std::filesystem::file_time_type changed;
  std::uintmax_t length = 0;
  Held<LocalRecord> record;  // none if unreadable, or another player's
};
// Keyed by full path. FindOwnRecordings replaces the whole map at its end, so entries of deleted
// files don't pile up.
std::map<std::string, Known> known;

// True for empty text as well; IsOwnRecordingName rules that out by checking the length first.
bool IsDigits(std::string_view text) {
  return std::ranges::all_of(text, [](char c) { return c >= '0' && c <= '9'; });
}

// Names have the date to the minute, or to the second if downloaded after sharing.
bool IsOwnRecordingName(std::string_view name, const std::string& owner) {
  constexpr std::size_t kToTheMinute = 12, kToTheSecond = 14;
  const std::string ending = owner + ".replay";
  if (!name.ends_with(ending)) return false;
  const auto date = name.substr(0, name.size() - ending.size());
  // The name alone can be ambiguous: "20240101120012345.replay" is 12 digits and player 12345, or
  // 14 digits and player 345. Read settles it by the player stored in the file.
  return (date.size() == kToTheMinute || date.size() == kToTheSecond) && IsDigits(date);
}

// A copy is named by its upload date, an original by its round's.
bool IsDownloadedCopy(const std::string& path, const std::string& name) try {
  // The expected name is computed from the round's info in the file, so this has to open the
  // recording.
  GameRecorder recorder;
  recorder.roomInfo = GameRecordManager::Instance().GetRoomInfo(path);
  return IsDigits(name.substr(0, name.find('.'))) && name != recorder.StandardFileName();
} catch (const DamagedRecording&) {
  // A damaged file counts as no copy, so DeleteExcessCopies leaves it in place.
  return false;
}

std::string SongName(const PacketRoomInfo& room) {
  const auto song = static_cast<std::uint32_t>(room.musicid);
  auto& songs = MusicManager::Instance();
  // Songs to sing and songs to dance to are looked up separately, so the mode decides which lookup
  // the ID is for. An unknown ID gives an empty name.
  if (room.gamemode == GAMEMODE::SINGLE_GAMEMODE_KSONG) {
    auto sung = songs.GetSingSongData(song);
    return sung ? sung->Name() : "";
  }
  auto danced = songs.GetDanceSongData(song);
  return danced ? danced->Name() : "";
}

bool WasInTheAudience(const RoomInfoRecord& round, int player) {
  // The first kDancers slots are the dancers'; the rest are the audience's. A slot without
  // `baseinfo` is skipped.
  return std::ranges::any_of(round.players | std::views::drop(Room::kDancers),
                             [&](auto& slot) { return slot->baseinfo && slot->baseinfo->usersn == player; });
}

std::shared_ptr<LocalRecord> Read(const std::string& path, const std::string& name, int owner) try {
  constexpr int kModesInFamily = 100;
  const auto info = GameRecordManager::Instance().GetRoomInfo(path);
  // Checked before the MD5, which has to read the whole file.
  if (!info->roominfo || info->self != owner) return nullptr;
  const auto mode = info->roominfo->gamemode;
  auto record = std::make_shared<LocalRecord>();
  record->filepath = path;
  record->filename = name;
  record->md5 = Helper::GetFileMd5(path);
  // Uses the full mode; only the stored one is reduced below.
  record->type = mode == GAMEMODE::SINGLE_GAMEMODE_KSONG ? MEDIA_TYPE::MEDIA_KTV : MEDIA_TYPE::MEDIA_DANCE;
  record->upname = SongName(*info->roominfo);
  record->date = std::to_string(info->date);
  record->goals = info->hotdegree;
  record->isWatched = record->type == MEDIA_TYPE::MEDIA_DANCE && WasInTheAudience(*info, owner);
  // Keeps the last two decimal digits: a mode of 203 is stored as 3.
  record->gamemode = static_cast<GAMEMODE>(static_cast<int>(mode) % kModesInFamily);
  return record;
} catch (const DamagedRecording& fault) {
  LogInfo(fault.what());
  return nullptr;
}

}  // namespace

void LocalRecord::DeleteExcessCopies(std::string spared, std::int64_t mostBytes) {
  const std::string folder = DirContainer::Instance().museum();
  // Counts every recording, also those that are never deleted here, so the total can stay above
  // the limit. With a limit of 100, an own recording of 80 and copies of 30 and 20, the 30 goes
  // first if it was used longest ago, and the loop then stops at 100.
  std::int64_t total = 0;
  const auto names = Files::List(folder, ".replay");
  for (auto& name : names) total += Files::Length(Files::Join(folder, name));
  if (total <= mostBytes) return;
  // Spares the player's own recordings: a copy may be the last one.
  const std::string self = std::to_string(RoleManager::Instance().UID());
  // A multimap, since several files can have the same time of last use.
  std::multimap<std::int64_t, std::string> byLastUse;
  for (auto& name : names) {
    const std::string path = Files::Join(folder, name);
    // The name tests come first, as IsDownloadedCopy opens the file. `spared` must be spelled as
    // Files::Join gives it, because the paths are compared as text.
    if (path != spared && !IsOwnRecordingName(name, self) && IsDownloadedCopy(path, name))
      byLastUse.emplace(Files::LastUse(path), path);
  }
  for (auto& [used, path] : byLastUse) {
    if (total <= mostBytes) return;
    // Must come before the deletion, after which there is no length to read.
    total -= Files::Length(path);
    Files::Delete(path);
  }
}

std::vector<std::shared_ptr<LocalRecord>> LocalRecord::FindOwnRecordings() {
  const std::string folder = DirContainer::Instance().museum();
  const int self = RoleManager::Instance().UID();
  std::map<std::string, Known> found;
  std::vector<std::shared_ptr<LocalRecord>> own;
  for (auto& name : Files::List(folder, ".replay")) {
    if (!IsOwnRecordingName(name, std::to_string(self))) continue;
    const std::string path = Files::Join(folder, name);
    std::error_code fault;
    const std::filesystem::directory_entry entry(std::filesystem::path(path), fault);
    const auto changed = entry.last_write_time(fault);
    const auto length = entry.file_size(fault);
    // A file that vanished after the listing is skipped rather than ending the search.
    if (fault) continue;
    auto before = known.find(path);
    const bool isSame =
        before != known.end() && before->second.changed == changed && before->second.length == length;
    // Read runs only for a new or changed file.
    auto& now = found[path] = isSame ? before->second : Known{changed, length, Read(path, name, self)};
    if (now.record) own.push_back(now.record);
  }
  // Done last, so an exception during the search leaves the former cache whole.
  known = std::move(found);
  return own;
}
