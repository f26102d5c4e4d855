/*
 * Decides under which path a picture is loaded and fills placeholders in once the real pictures
 * arrive. A request for a listed picture that is not here yet goes into `wanted` and starts one
 * routine, which downloads the whole set together and writes the arrivals into textures already
 * loaded. Pictures that failed and are still held are tried again after growing pauses. The
 * routine ends when the set is empty, and the next request starts it anew.
 */
#include "client/resources/fetched_pictures.hpp"

#include "client/resources/downloader.hpp"
#include "client/resources/optional_files.hpp"
#include "client/resources/resource_manager.hpp"
#include "engine/base/time.hpp"
#include "engine/graphics/packed_picture.hpp"
#include "engine/graphics/texture.hpp"
#include "engine/widgets/small_image.hpp"

using Common::ResourceManager;

namespace {

// Seconds between retries: doubled after each failure.
constexpr double kFirstPause = 5, kLongestPause = 120;

// Overwrites the loaded texture in place, so its holders need not load again. This relies on the
// placeholder having the picture's size.
void Fill(const std::string& path) {
  auto texture = Assets::Find<Texture>(path);
  auto bytes = Assets::Bytes(path);
  if (!texture || !bytes) return;
  const Picture picture = PackedPicture::Read(*bytes);
  texture->Write(0, 0, picture.width, picture.height, picture.pixels.data());
  SmallImage::Refresh(texture);
}

// The reference returned by `Find` counts as one, so 2 or more means another owner; with no
// texture the count is 0.
bool IsInUse(const std::string& path) { return Assets::Find<Texture>(path).use_count() > 1; }

}  // namespace

std::string FetchedPictures::Choose(std::string_view path) {
  std::string own(path), real = OptionalPath(path);
  auto& list = ResourceManager::Instance().ResourceList;
  if (!Lower(own).ends_with(".png") || !list || !list->Find(Common::ResourceKey(real))) return own;
  if (OptionalFiles::AreHere(real)) return real;
  auto& pictures = Instance();
  pictures.wanted.insert(own);
  if (!Routines::IsRunning(&pictures, "Fetch")) Routines::Start(&pictures, pictures.Fetch(), "Fetch");
  return own;
}

bool FetchedPictures::IsDownloading() { return Exists() && Instance().isDownloading; }

Routine FetchedPictures::Fetch() {
  double pause = kFirstPause;
  while (!wanted.empty()) {
    co_await NextFrame();  // collects a window's requests into one download
    if (ResourceManager::ResourceUrl.empty()) continue;
    std::vector<std::string> paths, files;
    // Works on copies, as requests may join `wanted` during the download; those wait for the next
    // round.
    for (auto& path : wanted) {
      paths.push_back(path);
      files.push_back(OptionalPath(path));
    }
    isDownloading = true;
    // The download keeps a reference to `ended`, so dropping it ends the wait, too.
    auto ended = std::make_shared<bool>(false);
    Qm::Downloader::DownloadFiles(ResourceManager::NeedDownloadFiles(files),
                                  [ended](Value) { *ended = true; });
    while (!*ended && ended.use_count() > 1) co_await NextFrame();
    isDownloading = false;

    // Holders of an empty placeholder never ask again, so retry while there are any.
    std::size_t failed = 0;
    for (auto& path : paths) {
      const bool came = OptionalFiles::AreHere(OptionalPath(path));
      if (came) RunGuarded("the picture " + path, [&] { Fill(path); });
      if (!came && IsInUse(path))
        ++failed;
      else
        wanted.erase(path);
    }
    // A new request ends the pause.
    const double next = Time::Game() + pause;
    while (failed && wanted.size() == failed && Time::Game() < next) co_await NextFrame();
    // Repeated failures wait 5, 10, 20, 40, 80 and then 120 seconds.
    pause = failed ? std::min(pause * 2, kLongestPause) : kFirstPause;
  }
}
