#pragma once
#include "client/core/callbacks.hpp"
#include "engine/graphics/texture.hpp"

// Pictures that players have uploaded, kept in a folder of the device by the MD5 text that came with their
// address. Both come from other players' records: whatever is no MD5 text, no web address, no picture or not
// the one of that MD5 counts as missing.
class PlayerPhotos {
 public:
  using Done = std::function<void(std::shared_ptr<Texture>)>;  // none when there is no picture to be had

  static std::string Folder();                                   // made when missing
  static std::string FileOf(const std::string& md5);             // empty for a name that is none
  static std::shared_ptr<Texture> Kept(const std::string& md5);  // a damaged file is removed
  static std::shared_ptr<Texture> Read(const std::string& file, const std::string& md5);
  static Routine Fetch(std::string url, std::string md5, Done done);  // and keeps it
};
