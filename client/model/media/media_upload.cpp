#include "client/model/media/media_upload.hpp"

#include "client/config/client_configs.hpp"
#include "client/model/media/web_file_operate.hpp"
#include "client/model/player/role_manager.hpp"

using namespace Qm;

CLASS(UpMediaFileToWWW, MediaPost);
FIELDS(UpMediaFileToWWW, showprogress);
MAY_BE_NONE(UpMediaFileToWWW, UpMediaFile, form);
MAY_BE_NONE(UpMediaFileToWWW, StartUpFile, form);
RECORD(UploadJob);
FIELDS(UploadJob, url, filepath, upfinish, upok, serverres, upMediaFileToWWW);
CLASS(UpMediaFileInfo, UploadJob);
CONSTRUCTOR(UpMediaFileInfo, std::string, MEDIA_TYPE, std::string, GAMEMODE);
FIELDS(UpMediaFileInfo, media_type, upname, filename, md5, date, ext, hotdegree, gamemode);
MAY_BE_NONE(UpMediaFileInfo, form, 0);
CLASS(UpImageFileInfo, UploadJob);
CONSTRUCTOR(UpImageFileInfo, std::string);
MAY_BE_NONE(UpImageFileInfo, form, 0);
CLASS(UpMp3FileInfo, UploadJob);
CONSTRUCTOR(UpMp3FileInfo, std::string, std::string);
FIELDS(UpMp3FileInfo, musicname);
MAY_BE_NONE(UpMp3FileInfo, form, 0);

namespace {

constexpr const char* kProgressWindow = "UpFileProgress";
constexpr float kNearlyDone = 0.99f;  // all sent, the reply is pending

// Returns the share service's address, or the media service's if the gateway names none.
std::string ShareServiceUrl() {
  const auto& named = ClientConfigs::Instance().shareUrl;
  return named.empty() ? WebFileOperate::Instance().addurl : named;
}

std::shared_ptr<WWWForm> MakeUploadForm(const std::string& file, const std::string& name, int type,
                                        int goals = 0, int gamemode = 0) {
  auto self = RoleManager::Instance().SelfData();
  auto form = std::make_shared<WWWForm>();
  if (!self || !form->AddFile(file)) return nullptr;
  form->AddEncryptedField("usersn", std::to_string(self->ID));
  form->AddField("name", name);
  form->AddEncryptedField("type", std::to_string(type));
  form->AddEncryptedField("goals", std::to_string(goals));
  form->AddEncryptedField("gamemode", std::to_string(gamemode));
  return form;
}

}  // namespace

UpMediaFileToWWW* UpMediaFileToWWW::UpMediaFile(std::string url, std::shared_ptr<WWWForm> form,
                                                Finished finished, Value job) {
  SCRIPTED_STATIC(UpMediaFileToWWW, UpMediaFile, url, form, finished, job);
  auto* uploader = (new Node("Upload"))->Add<UpMediaFileToWWW>();
  uploader->StartUpFile(url, form, finished, job);
  return uploader;
}

void UpMediaFileToWWW::StartUpFile(std::string url, std::shared_ptr<WWWForm> form, Finished finished,
                                   Value job) {
  SCRIPTED(UpMediaFileToWWW, StartUpFile, url, form, finished, job);
  callback = finished;
  Run(UpFileThread(url, form, {this, &UpMediaFileToWWW::WorkFinish}, job));
}

Routine UpMediaFileToWWW::UpFileThread(std::string url, std::shared_ptr<WWWForm> form, Finished finished,
                                       Value job) {
  SCRIPTED_ROUTINE(UpMediaFileToWWW, UpFileThread, url, form, finished, job);
  co_await Post(url, form, finished, job);
}

void UpMediaFileToWWW::WorkFinish(Value job, bool ok, std::string info, Keys extra) {
  SCRIPTED(UpMediaFileToWWW, WorkFinish, job, ok, info, extra);
  if (showprogress) UIManager::CloseWindow(kProgressWindow);
  if (ok) Client::Send<CS_PacketPhotosMediasUpdateReq>();
  callback(job, ok, info, extra);
}

void UpMediaFileToWWW::ShowProgress() {
  SCRIPTED(UpMediaFileToWWW, ShowProgress);
  showprogress = !UIManager::GetWindow(kProgressWindow);
  if (showprogress) UIManager::OpenWindow(kProgressWindow, {this});
}

float UpMediaFileToWWW::GetProgress() {
  SCRIPTED(UpMediaFileToWWW, GetProgress);
  if (downfinish || (www && www->IsDone())) return 1;
  return www ? std::min(www->UploadProgress(), kNearlyDone) : 0;
}

float UploadJob::progress() {
  SCRIPTED(UploadJob, progress);
  return upMediaFileToWWW ? upMediaFileToWWW->GetProgress() : 0;
}

UpMediaFileInfo::UpMediaFileInfo(std::string path, MEDIA_TYPE type, std::string name, GAMEMODE mode)
    : media_type(type), upname(std::move(name)), gamemode(mode) {
  url = WebFileOperate::Instance().addurl;
  filepath = RoleData::StandFilePath(path);
  if (auto slash = filepath.rfind('/'); slash != std::string::npos) filename = filepath.substr(slash + 1);
}

std::shared_ptr<WWWForm> UpMediaFileInfo::form() {
  SCRIPTED(UpMediaFileInfo, form);
  return MakeUploadForm(filepath, upname, static_cast<int>(media_type), hotdegree,
                        static_cast<int>(gamemode));
}

UpImageFileInfo::UpImageFileInfo(std::string path) {
  url = ShareServiceUrl();
  filepath = RoleData::StandFilePath(path);
}

std::shared_ptr<WWWForm> UpImageFileInfo::form() {
  SCRIPTED(UpImageFileInfo, form);
  constexpr int kPicture = 1;
  return MakeUploadForm(filepath, "share", kPicture);
}

UpMp3FileInfo::UpMp3FileInfo(std::string path, std::string song) : musicname(std::move(song)) {
  url = ShareServiceUrl();
  filepath = RoleData::StandFilePath(path);
}

std::shared_ptr<WWWForm> UpMp3FileInfo::form() {
  SCRIPTED(UpMp3FileInfo, form);
  constexpr int kSong = 0;
  auto form = MakeUploadForm(filepath, "share", kSong);
  if (!form) return nullptr;
  auto self = RoleManager::Instance().SelfData();
  form->AddField("nick", self->Name);
  form->AddField("musicname", musicname);
  form->AddEncryptedField("iconurl",
                          self->HeadIconUrl.empty() ? std::to_string(self->HeadIcon) : self->HeadIconUrl);
  return form;
}
