#include "client/model/player/player_photos.hpp"

#include "client/core/dir_container.hpp"
#include "engine/data/checksum.hpp"
#include "engine/device/files.hpp"
#include "engine/http/http.hpp"

namespace {
constexpr std::int64_t kLargest = 8 << 20;
constexpr int kLargestSide = 1024;   // pixels
constexpr double kLongestWait = 30;  // other photos wait behind it
bool IsWebAddress(std::string_view url) {
  return Lower(url).starts_with("http://") || Lower(url).starts_with("https://");
}

// Else one player's record could put a picture under the name of another's photo.
std::shared_ptr<Texture> Checked(std::string bytes, const std::string& md5) {
  try {
    if (!SameText(Md5(bytes), md5)) throw std::runtime_error("it has another MD5");
    auto photo = Texture::FromBytes(std::move(bytes));
    if (std::max(photo->Width(), photo->Height()) <= kLargestSide) return photo;
    return std::make_shared<Texture>(photo->Read().Scaled(kLargestSide));
  } catch (const std::exception& error) {
    LogWarning("A photo cannot be used: " + std::string(error.what()));
    return nullptr;
  }
}
}  // namespace

std::string PlayerPhotos::Folder() { return DirContainer::Instance().photo(); }

std::string PlayerPhotos::FileOf(const std::string& md5) {
  return Files::IsMd5(md5) ? Files::Join(Folder(), md5 + ".jpg") : "";
}

std::shared_ptr<Texture> PlayerPhotos::Read(const std::string& file, const std::string& md5) {
  auto bytes = Files::Read(file);
  return bytes ? Checked(std::move(*bytes), md5) : nullptr;
}

std::shared_ptr<Texture> PlayerPhotos::Kept(const std::string& md5) {
  std::string file = FileOf(md5);
  if (file.empty()) return nullptr;
  auto photo = Read(file, md5);
  if (!photo) Files::Delete(file);
  return photo;
}

Routine PlayerPhotos::Fetch(std::string url, std::string md5, Done done) {
  std::string file = FileOf(md5);
  Held<Texture> picture;
  if (!file.empty() && IsWebAddress(url)) {
    auto call = HttpCall::Start({.url = url, .wholeSeconds = kLongestWait});
    while (!call->IsDone()) {
      if (std::max(call->Received(), call->Total()) > kLargest) call->Cancel();
      co_await NextFrame();
    }
    if (call->Error().empty()) picture = Checked(call->Bytes(), md5);
    if (picture) Files::Write(file, call->Bytes());
  }
  done(picture);
}
