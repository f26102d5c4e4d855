#pragma once
#include "client/core/callbacks.hpp"
#include "engine/graphics/texture.hpp"

// Pictures uploaded by players, cached on the device by the MD5 text that came with their URL. Both are
// untrusted: an invalid MD5 text or URL, an unsupported picture, or one with another MD5 counts as missing
// and is not requested again for a while. Only Head decodes at once, the others in the background.
class PlayerPhotos {
 public:
  using Done = std::function<void(std::shared_ptr<Texture>)>;  // none if there is no valid picture

  static std::string Folder();  // created on demand

  // For heads, only the small round picture is stored.
  static std::string HeadPicturePath(const std::string& md5);    // empty for an invalid MD5
  static std::shared_ptr<Texture> Head(const std::string& md5);  // none until downloaded
  static Routine FetchHeadPicture(std::string url, std::string md5, Done done);
  static Routine LoadHeadPicture(std::string file, std::string md5, Done done);

  static Routine Load(std::string file, std::string md5, Done done);
  static Routine Fetch(std::string url, std::string md5, int owner, Done done);  // via the album's cache
  static bool HasFailedRecently(const std::string& md5);  // true if the picture failed recently
};
