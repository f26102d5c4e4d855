#pragma once
#include "client/protocol/records/media.hpp"
#include "engine/base/value.hpp"

// One of the player's own recordings on this device.
class LocalRecord : public Object {
 public:
  static std::vector<std::shared_ptr<LocalRecord>> FindOwnRecordings();  // skips unreadable files
  // Deletes copies of shared recordings, least recently watched first, until all files fit `mostBytes`. Keeps
  // recordings made on this device, by any account, and all of the player's own.
  static void DeleteExcessCopies(std::string spared, std::int64_t mostBytes);

  std::string filepath, filename, md5;
  Qm::MEDIA_TYPE type{};
  std::string upname, date;  // the song's name; seconds since 1970
  int goals = 0, comments = 0;
  Qm::GAMEMODE gamemode{};
  bool isWatched = false;  // the player only watched, so it cannot be shared
};

// One entry of the player's own recordings: shared, on this device, or both. Values come from the server's
// record or, without one, from the file.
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
  bool dellocal = true;             // a running deletion includes the file
  std::string mp3url, mp3mediaurl;  // set once the recording is shared as a song
};
