#pragma once
#include "client/model/media/media_delete.hpp"
#include "client/model/media/media_upload.hpp"
#include "client/model/media/my_media_info.hpp"
#include "client/net/ears.hpp"
#include "client/resources/download_file.hpp"

// Plays shared and own recordings, shares and withdraws own ones, and stores what is being played, for
// comments.
class MuseumMgr : public Singleton<MuseumMgr>, public Ears {
 public:
  using Uploads = std::map<std::string, std::shared_ptr<UpMediaFileInfo>>;  // by the MD5 of their files

  MuseumMgr();
  void AppReset(Args pars);

  // Ignored during a playback. In a room, the player is asked to leave first.
  void PlayRecord(std::shared_ptr<Qm::MEDIA_INFO> info);
  void PlayRecord(std::shared_ptr<MyMedia_Info> info);
  void DelayPlayRecord(std::string path);
  void PlayDanceMovie(int gameType);
  void ClearWaitRoomStack();

  // Throws for a record with an invalid date.
  Held<Qm::DownloadFile> getMuseumDownFile(std::shared_ptr<Qm::MEDIA_INFO> info);

  // True if the upload is running, also if it was before. Finished uploads stay in `upFileList` until a
  // listener is called.
  bool UpMineFile(std::shared_ptr<MyMedia_Info> info);
  void MineFileUpFinish(Value job, bool ok, std::string serverres, MediaPost::Keys extra);
  bool DelMineFile(std::shared_ptr<MyMedia_Info> info);
  void MineFileDelFinish(Value job, bool ok, std::string serverres, MediaPost::Keys extra);
  void ClearMineWebData();
  Held<UpMediaFileInfo> GetUpMediaFileInfo(std::string md5);  // none unless uploading
  const Uploads& upfile() const { return upFileList; }
  void Clear();

  Callback<void(std::shared_ptr<UpMediaFileInfo>)> FileUpFinish;
  Callback<void(std::shared_ptr<DelMediaFileInfo>)> FileDelFinish;
  Uploads upFileList;
  std::uint64_t playRecordMediaID = 0;  // 0: not a shared recording
  Qm::MEDIA_TYPE playRecordMediaType{};
  Held<Qm::MEDIA_INFO> playRecordMediaInfo;

 private:
  void Ask(MethodCallback1 play);
  void Fetch(std::shared_ptr<Qm::MEDIA_INFO> info);
  void Remember(std::uint64_t id, Qm::MEDIA_TYPE type, std::shared_ptr<Qm::MEDIA_INFO> info);
  void Replay(const std::string& path);
};
