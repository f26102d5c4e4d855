/*
 * Brings a photo into the photo folder and hands it to a callback as a texture. DownUrl leaves the
 * transfer to the shared downloader and skips it when the file is there; DownWWWWFile runs its own
 * request and polls it each frame. Both end in LoadTexture, which loads the file against its MD5
 * and reports the picture or none. Wake must run first, as it sets the folder that the paths are
 * built from.
 */
#include "client/model/media/personnal_window_down_photo.hpp"

#include "client/core/dir_container.hpp"
#include "client/model/media/directory_size_mgr.hpp"
#include "client/model/media/web_file_operate.hpp"
#include "client/model/player/player_photos.hpp"
#include "client/resources/downloader.hpp"
#include "engine/device/files.hpp"
#include "engine/http/http.hpp"

CLASS(PersonnalWindowDownPhoto, LuaBehaviour);
FIELDS(PersonnalWindowDownPhoto, Ins, folder);

namespace {
// 8 * 2^20 = 8,388,608 bytes.
constexpr std::int64_t kLargest = 8 << 20;
constexpr double kLongestWait = 30;
}  // namespace

void PersonnalWindowDownPhoto::Wake() {
  LuaBehaviour::Wake();
  folder = DirContainer::Instance().photo();
  Ins = this;
}

void PersonnalWindowDownPhoto::OnDestroy() {
  LuaBehaviour::OnDestroy();
  // Another instance may have taken over `Ins` in its Wake by now; that one must stay registered.
  if (Ins.get() == this) Ins = nullptr;
}

std::string PersonnalWindowDownPhoto::GetCacheAbsFileName(Record info) {
  SCRIPTED(PersonnalWindowDownPhoto, GetCacheAbsFileName, info);
  return WebFileOperate::Instance().GetCacheAbsFileName(info);
}

std::string PersonnalWindowDownPhoto::GetCacheName(Record info) {
  SCRIPTED(PersonnalWindowDownPhoto, GetCacheName, info);
  const std::string name = GetCacheAbsFileName(info);
  // Stays empty without a name, so that the folder itself isn't taken for a photo.
  return name.empty() ? "" : Files::NormalizePath(Files::Join(folder, name));
}

bool PersonnalWindowDownPhoto::CheckUrlIsCache(Record info) {
  SCRIPTED(PersonnalWindowDownPhoto, CheckUrlIsCache, info);
  return Files::Exists(GetCacheName(info));
}

void PersonnalWindowDownPhoto::DownUrl(Record info, PhotoCallback callback) {
  SCRIPTED(PersonnalWindowDownPhoto, DownUrl, info, callback);
  const std::string path = GetCacheName(info), url = WebFileOperate::Instance().AtService(info->url);
  // In these cases a download is impossible, needless or too soon after a failure. LoadTexture
  // still runs, so the caller gets an answer.
  if (path.empty() || url.empty() || CheckUrlIsCache(info) || PlayerPhotos::HasFailedRecently(info->md5)) {
    Run(LoadTexture(info, callback));
    return;
  }
  auto file = std::make_shared<Qm::DownloadFile>(url, "", path, 1, 0, false);
  file->md5 = Lower(info->md5);
  file->mostBytes = kLargest;
  file->mostSeconds = kLongestWait;
  Qm::Downloader::DownloadFiles({file},
                                [self = Ref<PersonnalWindowDownPhoto>(this), info, callback, path](Value) {
                                  // Runs after a failed download too, which then reports no
                                  // picture. If the component is gone, the callback is not called.
                                  if (self) self->Run(self->LoadTexture(info, callback));
                                  DirectorySizeMgr::LimitPhotosDir(path);
                                });
}

Routine PersonnalWindowDownPhoto::LoadTexture(Record info, PhotoCallback callback) {
  SCRIPTED_ROUTINE(PersonnalWindowDownPhoto, LoadTexture, info, callback);
  // Delays even a cached picture, so the callback doesn't run inside the caller's own call.
  co_await NextFrame();
  const std::string path = GetCacheName(info);
  Held<Texture> picture;
  if (!path.empty()) {
    co_await PlayerPhotos::Load(path, info->md5, [&](auto loaded) { picture = loaded; });
    if (!picture) Files::Delete(path);  // so that it is downloaded again
  }
  callback(picture);
}

Routine PersonnalWindowDownPhoto::DownWWWWFile(Record info, PhotoCallback callback) {
  SCRIPTED_ROUTINE(PersonnalWindowDownPhoto, DownWWWWFile, info, callback);
  co_await NextFrame();
  const std::string path = GetCacheName(info);
  auto request = HttpRequest::Get(WebFileOperate::Instance().AtService(info->url));
  if (path.empty() || request.url.empty()) {
    callback(nullptr);
    co_return;
  }
  request.wholeSeconds = kLongestWait;
  auto file = HttpCall::Start(std::move(request));
  while (!file->IsDone()) {
    // Checked once a frame, so somewhat more than the limit may have arrived by then.
    if (file->Received() > kLargest) file->Cancel();
    co_await NextFrame();
  }
  if (!file->Error().empty()) {
    callback(nullptr);
    co_return;
  }
  Files::Write(path, file->Bytes());
  // The bytes are written unchecked; LoadTexture compares them with the MD5 and deletes the file
  // if no picture results.
  Run(LoadTexture(info, callback));
}
