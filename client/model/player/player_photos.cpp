/*
 * Turns pictures uploaded by players into textures, from the network or from files on the device,
 * and stores downloads under their MD5. A fetch passes through Download, which vets the request
 * and collects the bytes, and then Make, which checks, decodes and stores them in the background;
 * the callback gets the texture, or null after a failure. The routines share two tables keyed by
 * lowercase MD5: refused pictures with the time of their next retry, and weak references to heads
 * in use.
 */
#include "client/model/player/player_photos.hpp"

#include <mutex>

#include "client/core/dir_container.hpp"
#include "engine/base/background.hpp"
#include "engine/base/time.hpp"
#include "engine/data/checksum.hpp"
#include "engine/device/files.hpp"
#include "engine/graphics/picture_head.hpp"
#include "engine/http/http.hpp"

namespace {

// 8 << 20 is 8,388,608 bytes. Download compares it with the bytes received and with the announced
// total.
constexpr std::int64_t kLargest = 8 << 20;
constexpr int kLargestSide = 1024, kHeadSide = 256;  // pixels
constexpr double kLongestWait = 30;                  // seconds; the next photos wait for this one
constexpr double kAfterALostLine = 20, kAfterAFalsePicture = 3600;  // seconds until a retry

bool IsWebAddress(std::string_view url) {
  return Lower(url).starts_with("http://") || Lower(url).starts_with("https://");
}

// By MD5: when a retry is allowed.
std::unordered_map<std::string, double>& Refused() {
  static std::unordered_map<std::string, double> refused;
  return refused;
}
// Stores an instant, not a duration: a refusal at 100 for 20 seconds blocks the MD5 until 120.
// Entries that have run out are dropped first, so the table does not grow with old failures.
void Refuse(const std::string& md5, double seconds) {
  std::erase_if(Refused(), [](auto& one) { return one.second <= Time::Real(); });
  Refused()[Lower(md5)] = Time::Real() + seconds;
}

// Crops to a circle.
Picture Round(Picture picture) {
  const float middleX = picture.width / 2.f, middleY = picture.height / 2.f,
              radius = std::min(middleX, middleY);
  for (int y = 0; y < picture.height; ++y)
    for (int x = 0; x < picture.width; ++x) {
      // Distance from the pixel's centre to the circle's edge, positive inside. A 200 x 100
      // picture has its centre at (100, 50) and a radius of 50.
      const float inside = radius - std::hypot(x + 0.5f - middleX, y + 0.5f - middleY);
      std::uint8_t& alpha = picture.At(x, y)[3];
      // Fades over one pixel: full alpha from 0.5 inside, none from 0.5 outside, and 255 becomes
      // 127 right on the edge. Multiplying keeps transparency that the picture already had.
      alpha = static_cast<std::uint8_t>(alpha * std::clamp(inside + 0.5f, 0.f, 1.f));
    }
  return picture;
}

// Turns a file's bytes into a texture, in the background.
struct Making {
  // The order of the first four fields matters, since make_shared fills them by position.
  std::string md5;
  bool isHead = false;
  std::string file;    // local file to read, if not downloaded
  std::string keepAs;  // path at which a download is stored
  std::string bytes;
  Held<Texture> made;
  bool isFalse = false;  // invalid; not retried soon
  std::atomic<bool> isDone = false;

  void Make() {
    // Must be noted before the file is read into bytes, because it later decides on refusal and
    // storage.
    const bool hasCome = !bytes.empty();
    if (!hasCome) bytes = Files::Read(file).value_or("");
    if (bytes.empty()) return;
    // Checks the MD5: else a player's record could replace another player's photo.
    const bool isRight = SameText(Md5(bytes), md5);
    // Assumes the worst before the steps that may throw. A local file with another MD5 is not
    // refused, so that a download can still replace it.
    isFalse = isRight || hasCome;
    if (!isRight) throw std::runtime_error("it has another MD5");
    RequireSmallPicture(bytes);
    if (isHead) bytes = Round(Picture::Decode(bytes).Scaled(kHeadSide)).Png();
    auto picture = Texture::FromBytes(bytes);
    if (std::max(picture->Width(), picture->Height()) > kLargestSide)
      picture = std::make_shared<Texture>(picture->Read().Scaled(kLargestSide));
    isFalse = false;
    made = picture;
    // Comes last, so only a picture that became a texture is stored. A full photo is written
    // unchanged and passes the MD5 check again when loaded.
    if (hasCome) Files::Write(keepAs, bytes);
  }
};

// One at a time, since each may use much memory.
Routine Make(std::shared_ptr<Making> photo) {
  RunInBackground([photo] {
    static std::mutex one;
    const std::scoped_lock lock(one);
    try {
      photo->Make();
    } catch (const std::exception& error) {
      LogWarning("A photo cannot be used: " + std::string(error.what()));
    }
    // Set after the catch, so that a failed picture also ends the wait below, and after the
    // results that the waiting routine reads.
    photo->isDone = true;
  });
  while (!photo->isDone) co_await NextFrame();
  // Runs after the wait rather than in the background job, as Refused() has no lock.
  if (photo->isFalse) Refuse(photo->md5, kAfterAFalsePicture);
}

Routine Download(std::string url, std::shared_ptr<Making> photo) {
  if (!Files::IsMd5(photo->md5) || !IsWebAddress(url) || PlayerPhotos::HasFailedRecently(photo->md5))
    co_return;
  auto call = HttpCall::Start({.url = url, .wholeSeconds = kLongestWait});
  bool isTooLarge = false;
  while (!call->IsDone()) {
    isTooLarge = std::max(call->Received(), call->Total()) > kLargest;
    if (isTooLarge) call->Cancel();
    co_await NextFrame();
  }
  if (!call->Error().empty() || call->Bytes().empty()) {
    Refuse(photo->md5, isTooLarge ? kAfterAFalsePicture : kAfterALostLine);
    co_return;
  }
  photo->bytes = call->Bytes();
  co_await Make(photo);
}

// Heads in use by MD5, since the same head is shown in many places at once.
std::unordered_map<std::string, std::weak_ptr<Texture>>& CachedHeads() {
  static std::unordered_map<std::string, std::weak_ptr<Texture>> heads;
  return heads;
}
void Remember(const std::string& md5, const std::shared_ptr<Texture>& head) {
  std::erase_if(CachedHeads(), [](auto& one) { return one.second.expired(); });
  if (head) CachedHeads()[Lower(md5)] = head;
}

}  // namespace

std::string PlayerPhotos::Folder() { return DirContainer::Instance().photo(); }

// Heads are written and read under this name. The content is a PNG despite the ending, because the
// round crop needs alpha.
std::string PlayerPhotos::HeadPicturePath(const std::string& md5) {
  return Files::IsMd5(md5) ? Files::Join(Folder(), Lower(md5) + ".jpg") : "";
}

bool PlayerPhotos::HasFailedRecently(const std::string& md5) {
  const auto found = Refused().find(Lower(md5));
  return found != Refused().end() && Time::Real() < found->second;
}

std::shared_ptr<Texture> PlayerPhotos::Head(const std::string& md5) {
  if (const auto shown = CachedHeads().find(Lower(md5)); shown != CachedHeads().end())
    if (auto head = shown->second.lock()) return head;
  const std::string file = HeadPicturePath(md5);
  auto bytes = file.empty() ? std::nullopt : Files::Read(file);
  if (!bytes) return nullptr;
  Held<Texture> head;
  try {
    const auto known = PictureHead::Of(*bytes);
    // Ignores full pictures (JPEG), which earlier versions stored.
    if (!known.scans && std::max(known.width, known.height) <= kHeadSide)
      head = Texture::FromBytes(std::move(*bytes));
  } catch (const std::exception& error) {
    LogWarning(Format("{0}: {1}", file, error.what()));
  }
  // A null head is not remembered, so the next call reads the file again.
  Remember(md5, head);
  return head;
}

Routine PlayerPhotos::FetchHeadPicture(std::string url, std::string md5, Done done) {
  auto photo = std::make_shared<Making>(md5, true, "", HeadPicturePath(md5));
  co_await Download(url, photo);
  Remember(md5, photo->made);
  done(photo->made);
}

// Stores nothing, as the bytes come from a local file and not from a download.
Routine PlayerPhotos::LoadHeadPicture(std::string file, std::string md5, Done done) {
  auto photo = std::make_shared<Making>(md5, true, file);
  co_await Make(photo);
  done(photo->made);
}

Routine PlayerPhotos::Load(std::string file, std::string md5, Done done) {
  auto photo = std::make_shared<Making>(md5, false, file);
  co_await Make(photo);
  done(photo->made);
}

Routine PlayerPhotos::Fetch(std::string url, std::string md5, int owner, Done done) {
  Held<Texture> kept;
  const std::string file =
      Files::IsMd5(md5) ? Files::Join(Folder(), Format("{0}{1}.jpg", owner, Lower(md5))) : "";
  // Capturing kept by reference works because the routine waits here until Load has called back.
  if (Files::Exists(file)) co_await Load(file, md5, [&](auto photo) { kept = photo; });
  auto photo = std::make_shared<Making>(md5, false, "", file);
  if (!kept) co_await Download(url, photo);
  done(kept ? kept : photo->made);
}
