/*
 * Saves and loads the part of a recording that all modes share, and holds it in memory as plain
 * text and records. Save and Load drive the virtual OnSave and OnLoad, whose overrides add their
 * own block after the common part. Both must handle the fields in the same order, since the file
 * has no field names. The version text is written in clear because it is also the key to the chart
 * and lyrics.
 */
#include "client/model/records/game_recorder.hpp"

#include "client/model/records/game_record_manager.hpp"
#include "client/model/records/recording_limits.hpp"
#include "client/protocol/strangers.hpp"
#include "client/resources/resource_manager.hpp"
#include "engine/base/calendar.hpp"
#include "engine/data/rc4.hpp"
#include "engine/device/files.hpp"

RECORD(GameRecorder);
FIELDS(GameRecorder, roomInfo, gameVer, recordVer, recordNotesText, recordLrcText);
METHODS(GameRecorder, StandardFileName, DateText);

namespace {

// RC4 is symmetric: the same call encrypts in OnSave and decrypts in OnLoad. An empty key throws,
// which makes Save return false.
std::string Ciphered(std::string text, std::string_view key) {
  constexpr std::size_t kLongestKey = 256;  // the cipher ignores the rest
  if (key.empty()) throw DamagedRecording("it has no version text");
  return Rc4Text(std::move(text), key.substr(0, kLongestKey));
}

bool CanReadBack(const std::string& path) {
  try {
    // Checks the start of the file up to the room block. No record counts as a failure, like an
    // exception.
    return GameRecordManager::Instance().GetRoomInfo(path) != nullptr;
  } catch (const std::exception&) {
    return false;
  }
}

}  // namespace

std::string GameRecorder::StandardFileName() const {
  // The date is in seconds and Date takes milliseconds. The 64-bit factor matters: 3,000,000 *
  // 1000 already exceeds a 32-bit int. The name is exact to the minute, so a second recording by
  // the same player within it replaces the first.
  return Format("{0}{1}.replay", Date::Utc(roomInfo->date * std::int64_t{1000}).Text("yyyyMMddHHmm"),
                roomInfo->self);
}

std::string GameRecorder::DateText(int date) {
  return Date::Local(date * std::int64_t{1000}).Text("yyyy-MM-dd HH:mm");
}

bool GameRecorder::Save(std::string targetpath) {
  SCRIPTED(GameRecorder, Save, targetpath);
  // Set before OnSave, which writes both and encrypts with gameVer. A loaded older recording is
  // thus saved in the current format.
  gameVer = Format("{0}", Common::ResourceManager::CodeVersion);
  recordVer = kVersion;
  std::string path =
      targetpath.empty() ? GameRecordManager::Instance().savePath + StandardFileName() : targetpath;
  // Written under a temporary name and renamed once it reads back, so a failure leaves the
  // previous file at path untouched.
  std::string beside = path + ".saving";
  try {
    ByteWriter file;
    OnSave(file);
    Files::Write(beside, file.bytes);
    if (CanReadBack(beside)) {
      Files::Rename(beside, path);
      return true;
    }
    LogError("analy soon create replay file err:" + path);
  } catch (const std::exception& error) {
    LogError("record file path:" + path);
    LogError(error.what());
  }
  // Reached after a failed check as well as after an exception.
  Files::Delete(beside);
  return false;
}

void GameRecorder::Load(Bytes file) {
  SCRIPTED(GameRecorder, Load, file);
  ByteReader stream(file);
  try {
    // Covers the blocks of derived recorders too, since OnLoad is virtual. After an exception the
    // fields may be partly filled, so the recorder should be discarded.
    const StrictReading strict({.mostEntries = RecordingLimits::kEntries});
    OnLoad(stream);
  } catch (const std::exception& error) {
    throw DamagedRecording(Format("The recording is damaged: {0}", error.what()));
  }
}

void GameRecorder::OnSave(ByteWriter& stream) {
  SCRIPTED(GameRecorder, OnSave, stream);
  stream.Add<std::int32_t>(recordVer);
  stream.AddText(gameVer);
  WriteBlock(stream, *roomInfo);
  stream.AddText(Ciphered(recordNotesText, gameVer));
  stream.AddText(Ciphered(recordLrcText, gameVer));
}

void GameRecorder::OnLoad(ByteReader& stream) {
  SCRIPTED(GameRecorder, OnLoad, stream);
  recordVer = stream.Get<std::int32_t>();
  std::string key = stream.GetText();
  // The raw bytes stay in key, because repairing may change them and the texts below would then
  // decrypt to garbage.
  gameVer = RepairUtf8(key);
  roomInfo = ReadBlock<Qm::RoomInfoRecord>(stream);
  // Leaves the stream right behind the room block, where a derived recorder's block follows in
  // such old files.
  if (recordVer < kFirstWithTexts) return;
  recordNotesText = RepairUtf8(Ciphered(stream.GetText(), key));
  recordLrcText = RepairUtf8(Ciphered(stream.GetText(), key));
}

void GameRecorder::setHotGoals(int goals) {
  SCRIPTED(GameRecorder, setHotGoals, goals);
  // Kept in the room block, so GetRoomInfo can show it without loading the whole recording.
  roomInfo->hotdegree = goals;
}

int GameRecorder::getHotGoals() {
  SCRIPTED(GameRecorder, getHotGoals);
  return roomInfo->hotdegree;
}

void GameRecorder::SetRecordNotesText(std::string text) {
  SCRIPTED(GameRecorder, SetRecordNotesText, text);
  recordNotesText = std::move(text);
}

std::string GameRecorder::GetRecordNotesText() {
  SCRIPTED(GameRecorder, GetRecordNotesText);
  return recordNotesText;
}

void GameRecorder::SetRecordLrcText(std::string text) {
  SCRIPTED(GameRecorder, SetRecordLrcText, text);
  recordLrcText = std::move(text);
}

std::string GameRecorder::GetRecordLrcText() {
  SCRIPTED(GameRecorder, GetRecordLrcText);
  return recordLrcText;
}

void GameRecorder::AddMediaComment(std::shared_ptr<Qm::MediaComment> mc) {
  SCRIPTED(GameRecorder, AddMediaComment, mc);
  if (mc) roomInfo->mediaComment.push_back(mc);
}

std::vector<std::shared_ptr<Qm::MediaComment>> GameRecorder::GetMediaComment() {
  SCRIPTED(GameRecorder, GetMediaComment);
  // The returned list is a copy, but its entries are shared with the recording.
  return roomInfo->mediaComment;
}
