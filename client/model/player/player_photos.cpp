#include "client/model/player/player_photos.hpp"

#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/http/http.hpp"

namespace {
constexpr std::int64_t kLargest = 8 << 20;
bool IsWebAddress(std::string_view url) {
  return Lower(url).starts_with("http://") || Lower(url).starts_with("https://");
}
}  // namespace

std::string PlayerPhotos::Folder() {
  std::string folder = Files::Join(Device::persistentPath, "photos");
  Files::MakeFolder(folder);
  return folder;
}

std::string PlayerPhotos::FileOf(const std::string& md5) {
  return Files::IsMd5(md5) ? Files::Join(Folder(), md5 + ".jpg") : "";
}

std::shared_ptr<Texture> PlayerPhotos::Kept(const std::string& md5) {
  std::string file = FileOf(md5);
  auto bytes = file.empty() ? std::nullopt : Files::Read(file);
  if (!bytes) return nullptr;
  try {
    return Texture::FromBytes(std::move(*bytes));
  } catch (const std::exception& error) {
    LogWarning("A kept photo is damaged: " + std::string(error.what()));
    Files::Delete(file);
    return nullptr;
  }
}

Routine PlayerPhotos::Fetch(std::string url, std::string md5, Done done) {
  std::string file = FileOf(md5);
  std::shared_ptr<Texture> picture;
  if (!file.empty() && IsWebAddress(url)) {
    auto call = HttpCall::Start(HttpRequest::Get(url));
    while (!call->IsDone()) {
      if (std::max(call->Received(), call->Total()) > kLargest) call->Cancel();
      co_await NextFrame();
    }
    if (call->Error().empty()) try {
        picture = Texture::FromBytes(call->Bytes());
        Files::Write(file, call->Bytes());
      } catch (const std::exception& error) {
        LogWarning("A photo cannot be used: " + std::string(error.what()));
      }
  }
  done(picture);
}
