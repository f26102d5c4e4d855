#pragma once
#include "client/core/callbacks.hpp"
#include "engine/graphics/texture.hpp"

// Pictures that players have uploaded, kept in a folder of the device by the MD5 text that came with their
// address. Both come from other players' records: whatever is no MD5 text, no web address, no picture that
// any phone can show, or not the one of that MD5 counts as missing, and is not asked for again at once. They
// are decoded behind the game's back.
class PlayerPhotos {
 public:
  using Done = std::function<void(std::shared_ptr<Texture>)>;  // none when there is no picture to be had

  static std::string Folder();  // made when missing

  // Of a head only the small round picture is kept that everybody sees.
  static std::string HeadFile(const std::string& md5);           // empty for a name that is none
  static std::shared_ptr<Texture> Head(const std::string& md5);  // none before it has been fetched
  static Routine FetchHead(std::string url, std::string md5, Done done);
  static Routine MakeHead(std::string file, std::string md5, Done done);

  static Routine Load(std::string file, std::string md5, Done done);
  static Routine Fetch(std::string url, std::string md5, int owner, Done done);  // as his album keeps it
  static bool IsRefused(const std::string& md5);                                 // for the time being
};
