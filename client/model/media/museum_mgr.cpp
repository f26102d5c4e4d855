#include "client/model/media/museum_mgr.hpp"

#include "client/core/dir_container.hpp"
#include "client/core/timer_manager.hpp"
#include "client/model/media/media_texts.hpp"
#include "client/model/media/web_file_operate.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/rooms/room_texts.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/model/tutorial/dance_movie_mgr.hpp"
#include "client/protocol/messages/media.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/base/calendar.hpp"
#include "engine/device/files.hpp"

using namespace Qm;

CLASS(MuseumMgr, LuaObjectBase);
FIELDS(MuseumMgr, FileUpFinish, FileDelFinish, upFileList, playRecordMediaID, playRecordMediaType,
       playRecordMediaInfo);
MAY_BE_NONE(MuseumMgr, playRecordMediaInfo);
METHODS(MuseumMgr, upfile);

namespace {

constexpr float kTipSeconds = 0.5f;
constexpr int kNothingToPlay = 4073;
constexpr std::int64_t kLargestRecording = 16 << 20;  // limit of the media service
constexpr std::int64_t kRoomForCopies = 200 << 20;
constexpr double kLongestDownload = 120;

bool IsOnItsWay(const UpMediaFileInfo& job) { return !job.upfinish && job.upMediaFileToWWW; }

}  // namespace

MuseumMgr::MuseumMgr() { Listen(MH_RESET, MA_RESET, {this, &MuseumMgr::AppReset}); }

void MuseumMgr::AppReset(Args pars) {
  SCRIPTED(MuseumMgr, AppReset, pars);
  upFileList.clear();
  FileUpFinish = nullptr;
  FileDelFinish = nullptr;
}

void MuseumMgr::Clear() { SCRIPTED(MuseumMgr, Clear); }

// Playing recordings

// In a room, asks the player first. The player stays there during a download, which may fail or take long.
void MuseumMgr::Ask(MethodCallback1 play) {
  if (GameRecordManager::Instance().IsReplay()) return;
  if (!Room::CurrentRoom()) return play();
  Box::Ask("leave_room", Texts::kLeaveToWatch, play);
}

void MuseumMgr::Remember(std::uint64_t id, MEDIA_TYPE type, std::shared_ptr<MEDIA_INFO> info) {
  playRecordMediaID = id;
  playRecordMediaType = type;
  playRecordMediaInfo = std::move(info);
}

void MuseumMgr::PlayRecord(std::shared_ptr<MEDIA_INFO> info) {
  SCRIPTED(MuseumMgr, PlayRecord, info);
  Ask([this, info] { Fetch(info); });
}

void MuseumMgr::Fetch(std::shared_ptr<MEDIA_INFO> info) {
  const auto file = getMuseumDownFile(info);
  Remember(info->mediaid, info->type, info);
  if (info->usersn != RoleManager::Instance().UID())
    Client::Send<CS_PacketEvaluateMediaReq>([&](auto& request) {
      request.type = EVALUATE_TYPE::EVALUATE_PLAY;
      request.media_type = playRecordMediaType;
      request.mediaid = playRecordMediaID;
      request.time = 0;
    });
  if (Files::Exists(file->savePath)) return Replay(file->savePath);
  if (file->url.empty())
    return TopUI::Instance().ShowTip(Helper::GetLanguage("media_no_service"), kTipSeconds);
  const VoidCallBack play = [this, path = file->savePath] { DelayPlayRecord(path); };
  if (playRecordMediaType != MEDIA_TYPE::MEDIA_KTV)
    return void(UIManager::OpenWindow("SongDownTip", {file, play}));
  const int song = MusicManager::Instance().GetMusicIdByTypeAndSongName(MEDIA_TYPE::MEDIA_KTV, info->name);
  if (!song) return TopUI::Instance().ShowTip(Helper::GetLanguage(Texts::kUnknownSong), kTipSeconds);
  UIManager::OpenWindow("SongDownTip", {song, file, play});
}

void MuseumMgr::PlayRecord(std::shared_ptr<MyMedia_Info> info) {
  SCRIPTED(MuseumMgr, PlayRecord, info);
  Ask([this, info] {
    Remember(Held(info)->media_info ? info->media_info->mediaid : 0, info->type(), info->media_info);
    if (info->localRecord && Files::Exists(info->localRecord->filepath))
      return Replay(info->localRecord->filepath);
    if (info->media_info) return Fetch(info->media_info);
    LogError(Helper::GetLanguage(kNothingToPlay));
  });
}

void MuseumMgr::DelayPlayRecord(std::string path) {
  SCRIPTED(MuseumMgr, DelayPlayRecord, path);
  LocalRecord::DeleteExcessCopies(path, kRoomForCopies);
  if (!GameRecordManager::Instance().IsReplay()) Replay(path);
}

// Checks the recording before leaving the room, since shared files may be damaged. A copy that cannot be
// played is deleted and downloaded again next time; the player's own files stay.
void MuseumMgr::Replay(const std::string& path) {
  auto& records = GameRecordManager::Instance();
  try {
    if (Room::CurrentRoom() && records.ReadWholeRecording(path))
      return Room::LeaveRoomReq([this, path] {
        Helper::isTraceing = true;  // only passing the square: starts no guide there
        RunGuarded("going back to the square", [this] {
          ClearWaitRoomStack();
          Room::LeaveRoomeSceneFinish();
        });
        TimerManager::Instance().AddFarmeTimer(1, [this, path](Args) {
          Replay(path);
          Helper::isTraceing = false;
        });
      });
    records.ReplayGame(path);
  } catch (const std::exception& fault) {
    LogInfo(fault.what());
  }
  if (records.IsReplay()) return;
  if (playRecordMediaInfo && playRecordMediaInfo->usersn != RoleManager::Instance().UID() &&
      path == getMuseumDownFile(playRecordMediaInfo)->savePath)
    Files::Delete(path);
  TopUI::Instance().ShowTip(Helper::GetLanguage("library_damaged"), kTipSeconds);
}

void MuseumMgr::PlayDanceMovie(int gameType) {
  SCRIPTED(MuseumMgr, PlayDanceMovie, gameType);
  Remember(0, MEDIA_TYPE::MEDIA_HEADICON, nullptr);
  DanceMovieMgr::Instance().Play();
}

void MuseumMgr::ClearWaitRoomStack() {
  SCRIPTED(MuseumMgr, ClearWaitRoomStack);
  for (auto* window : {"WeddingWaitingWindow", "DanceWaitingWindow", "SingWattingWindow"})
    UIManager::RemoveOpenHistroy(window);
}

Held<DownloadFile> MuseumMgr::getMuseumDownFile(std::shared_ptr<MEDIA_INFO> info) {
  SCRIPTED(MuseumMgr, getMuseumDownFile, info);
  const auto date = ToNumber<std::uint32_t>(info->date);
  if (!date) throw std::runtime_error(Format("A shared recording has the date \"{0}\"", info->date));
  const std::string name =
      Format("{0}{1}.replay", Date::Utc(*date * std::int64_t{1000}).Text("yyyyMMddHHmmss"), info->usersn);
  const std::string path = RoleData::StandFilePath(Files::Join(DirContainer::Instance().museum(), name));
  auto file =
      std::make_shared<DownloadFile>(WebFileOperate::Instance().AtService(info->url), "", path, 1, 0, false);
  if (Files::IsMd5(info->md5)) file->md5 = Lower(info->md5);
  file->mostBytes = kLargestRecording;
  file->mostSeconds = kLongestDownload;
  return file;
}

// Sharing and deleting recordings

Held<UpMediaFileInfo> MuseumMgr::GetUpMediaFileInfo(std::string md5) {
  SCRIPTED(MuseumMgr, GetUpMediaFileInfo, md5);
  const auto found = upFileList.find(md5);
  return found != upFileList.end() && IsOnItsWay(*found->second) ? found->second : nullptr;
}

bool MuseumMgr::UpMineFile(std::shared_ptr<MyMedia_Info> info) {
  SCRIPTED(MuseumMgr, UpMineFile, info);
  if (!info->localRecord || info->media_info) return false;
  if (GetUpMediaFileInfo(info->md5())) return true;
  const LocalRecord& local = *info->localRecord;
  auto job = std::make_shared<UpMediaFileInfo>(local.filepath, local.type, local.upname, info->gamemode());
  job->md5 = info->md5();
  job->hotdegree = info->goals();
  job->upMediaFileToWWW =
      UpMediaFileToWWW::UpMediaFile(job->url, job->form(), {this, &MuseumMgr::MineFileUpFinish}, job);
  upFileList[job->md5] = job;
  job->upMediaFileToWWW->ShowProgress();
  return true;
}

void MuseumMgr::MineFileUpFinish(Value job, bool ok, std::string serverres, MediaPost::Keys extra) {
  SCRIPTED(MuseumMgr, MineFileUpFinish, job, ok, serverres, extra);
  if (!job.Is<std::shared_ptr<UpMediaFileInfo>>()) return;
  const auto info = job.To<Held<UpMediaFileInfo>>();
  info->serverres = serverres;
  info->upfinish = true;
  info->upok = ok;
  info->date = std::to_string(static_cast<std::uint32_t>(Client::Instance().ServerTime()));
  info->ext = extra;
  if (!FileUpFinish) return;
  FileUpFinish(info);
  const auto found = upFileList.find(info->md5);
  if (found != upFileList.end() && found->second == info) upFileList.erase(found);
}

bool MuseumMgr::DelMineFile(std::shared_ptr<MyMedia_Info> info) {
  SCRIPTED(MuseumMgr, DelMineFile, info);
  auto job = std::make_shared<DelMediaFileInfo>(
      info->type(), info->media_info ? info->media_info->mediaid : 0, info->md5());
  job->upname = info->upname();
  if (info->media_info) {
    job->delMediaFileToWWW =
        DelMediaFileFromWWW::DelMediaFile(job->url, job->form(), {this, &MuseumMgr::MineFileDelFinish}, job);
  } else if (FileDelFinish) {
    job->delfinish = job->delok = true;
    FileDelFinish(job);
  }
  return false;
}

void MuseumMgr::MineFileDelFinish(Value job, bool ok, std::string serverres, MediaPost::Keys extra) {
  SCRIPTED(MuseumMgr, MineFileDelFinish, job, ok, serverres, extra);
  if (!job.Is<std::shared_ptr<DelMediaFileInfo>>()) return;
  const auto info = job.To<Held<DelMediaFileInfo>>();
  info->delfinish = true;
  info->delok = ok;
  info->serverres = serverres;
  if (FileDelFinish) FileDelFinish(info);
}

void MuseumMgr::ClearMineWebData() {
  SCRIPTED(MuseumMgr, ClearMineWebData);
  std::erase_if(upFileList, [](auto& each) { return each.second->upfinish; });
}
