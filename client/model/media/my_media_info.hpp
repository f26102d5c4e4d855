#pragma once
#include "client/protocol/records/media.hpp"
#include "engine/base/value.hpp"

// A recording of the player's own that lies on this device.
class LocalRecord : public Object {
 public:
  static std::vector<std::shared_ptr<LocalRecord>> FindOwn();  // a file that cannot be read is left out
  // Copies of shared recordings go, those first that were watched longest ago, until all take no more than
  // that. What was danced or sung on this device stays, whoever did, and so does all of the player's own.
  static void LimitCopies(std::string spared, std::int64_t mostBytes);

  std::string filepath, filename, md5;
  Qm::MEDIA_TYPE type{};
  std::string upname, date;  // the song's name; seconds since 1970
  int goals = 0, comments = 0;
  Qm::GAMEMODE gamemode{};
  bool isWatched = false;  // only others danced, so it is not the player's to share
};

// One entry of the player's own recordings: shared, on this device, or both. What it tells is what the server
// says, and without that what the file says.
class MyMedia_Info : public Object {
 public:
  std::string md5();
  std::string upname();
  std::string date();
  Qm::MEDIA_TYPE type();
  int comments();
  int goals();
  Qm::GAMEMODE gamemode();

  Held<Qm::MEDIA_INFO> media_info;
  Held<LocalRecord> localRecord;
  bool dellocal = true;             // a delete that is under way takes the file, too
  std::string mp3url, mp3mediaurl;  // once it has been shared as a song
};
