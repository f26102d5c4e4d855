/*
 * Fetches song files that are missing from the SingSongs folder and hands their content to a
 * callback. LoadAsync passes the missing file to the downloader, which reports to LoadCallBack;
 * that reads text at once and leaves audio to the LoadMusic routine. Each step reduces its path to
 * the base name again, which leaves a bare name unchanged.
 */
#include "client/model/songs/sing_resources.hpp"

#include "client/config/client_configs.hpp"
#include "client/core/game.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/sound/audio_clip.hpp"

CLASS(SingResources, Object);
METHODS(SingResources, LoadMusic);

namespace {

std::string FileNameFromPath(const std::string& path) {
  // Without a slash, rfind returns npos and adding 1 wraps to 0, so the whole path is the name.
  std::string name = path.substr(path.rfind('/') + 1);
  if (!Files::IsBareName(name)) throw std::invalid_argument(path + " names no file of a song");
  return name;
}

}  // namespace

std::string SingResources::SingPath() {
  SCRIPTED_STATIC(SingResources, SingPath);
  return Device::persistentPath + "/SingSongs/";
}

Qm::Downloader::DownloadList SingResources::NeedDownloadFiles(std::vector<std::string> files) {
  SCRIPTED_STATIC(SingResources, NeedDownloadFiles, files);
  constexpr int kUnknownSize = 100;
  Qm::Downloader::DownloadList missing;
  for (auto& file : files) {
    const std::string name = FileNameFromPath(file), url = ClientConfigs::Instance().singSongUrl + name;
    // Existence alone decides: a file already in the folder is not compared with the server's.
    if (!Files::Exists(SingPath() + name))
      missing.push_back(
          std::make_shared<Qm::DownloadFile>(url, url, SingPath() + name, kUnknownSize, 0, false));
  }
  return missing;
}

void SingResources::LoadAsync(std::string file, std::string type, Common::ParamCallBack callBack) {
  SCRIPTED_STATIC(SingResources, LoadAsync, file, type, callBack);
  auto missing = NeedDownloadFiles({file});
  if (!missing.empty()) LogError(FileNameFromPath(file));
  // LoadCallBack reads this list by position, so the order of name, callback and type must match
  // there.
  Qm::Downloader::DownloadFiles(missing, [](Value obj) { LoadCallBack(obj.To<Args>()); }, nullptr, nullptr,
                                {FileNameFromPath(file), callBack, type});
}

void SingResources::LoadCallBack(Args obj) {
  SCRIPTED_STATIC(SingResources, LoadCallBack, obj);
  const auto name = FileNameFromPath(obj.Get<std::string>(0)), type = obj.Get<std::string>(2);
  const auto callBack = obj.Get<Common::ParamCallBack>(1);
  if (!Files::Exists(SingPath() + name)) return;
  if (type == "AudioClip") Game::Instance()->Run(LoadMusic(name, callBack));
  // A file that cannot be read gives the callback an empty string. Types other than these two call
  // nothing.
  if (type == "string") callBack(Files::Read(SingPath() + name).value_or(""));
}

// The parameters are taken by value because the routine is still running after its caller's
// variables are gone.
Routine SingResources::LoadMusic(std::string file, Common::ParamCallBack callBack) {
  auto clip = AudioClip::FromAddress("file://" + SingPath() + FileNameFromPath(file));
  while (clip->GetState() == AudioClip::State::Loading) co_await NextFrame();
  // A clip that fails also leaves the Loading state, which ends the wait without calling back.
  if (clip->IsLoaded()) callBack(clip);
}
