#pragma once
#include "client/model/media/media_post.hpp"
#include "client/protocol/enums.hpp"

// Sends one file to the media service or the share service:
//
//   auto job = std::make_shared<UpMediaFileInfo>(path, type, "photo", mode);
//   job->upMediaFileToWWW = UpMediaFileToWWW::UpMediaFile(job->url, job->form(), {this, &X::Done}, job);
//
// Without a form or an address it fails in the next frame. After a cancel, the job's uploader is null.
class UpMediaFileToWWW : public MediaPost {
 public:
  static UpMediaFileToWWW* UpMediaFile(std::string url, std::shared_ptr<WWWForm> form, Finished finished,
                                       Value job);
  void StartUpFile(std::string url, std::shared_ptr<WWWForm> form, Finished finished, Value job);
  Routine UpFileThread(std::string url, std::shared_ptr<WWWForm> form, Finished finished, Value job);
  void WorkFinish(Value job, bool ok, std::string info, Keys extra);
  void ShowProgress();  // does nothing while another upload's progress is shown
  float GetProgress();

  bool showprogress = false;
};

// Base of all uploads. Callers set the outcome.
class UploadJob : public Object {
 public:
  float progress();  // 0 without an uploader

  std::string url, filepath;
  bool upfinish = false, upok = false;
  std::string serverres;
  Ref<UpMediaFileToWWW> upMediaFileToWWW;
};

// An upload for the media service. form() is none if the file is unreadable.
class UpMediaFileInfo : public UploadJob {
 public:
  UpMediaFileInfo() = default;
  UpMediaFileInfo(std::string path, Qm::MEDIA_TYPE type, std::string name, Qm::GAMEMODE mode);
  std::shared_ptr<WWWForm> form();

  Qm::MEDIA_TYPE media_type{};
  std::string upname, filename, md5, date;
  Value ext;
  int hotdegree = 0;
  Qm::GAMEMODE gamemode{};
};

// A picture for the share service.
class UpImageFileInfo : public UploadJob {
 public:
  UpImageFileInfo() = default;
  explicit UpImageFileInfo(std::string path);
  std::shared_ptr<WWWForm> form();
};

// A song for the share service.
class UpMp3FileInfo : public UploadJob {
 public:
  UpMp3FileInfo() = default;
  UpMp3FileInfo(std::string path, std::string song);
  std::shared_ptr<WWWForm> form();

  std::string musicname;
};
