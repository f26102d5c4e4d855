#pragma once
#include "client/resources/downloader.hpp"

// For the scripts: files of songs straight from the song server, in a folder of their own. A file is known by
// the last part of its path. The game's own rounds take theirs from the resource list.
class SingResources : public Object {
 public:
  static std::string SingPath();
  static Qm::Downloader::DownloadList NeedDownloadFiles(std::vector<std::string> files);
  // The type is "AudioClip" or "string". The callback does not come when the file cannot be had.
  static void LoadAsync(std::string file, std::string type, Common::ParamCallBack callBack);
  static void LoadCallBack(Args obj);  // [name, callback, type]
  static Routine LoadMusic(std::string file, Common::ParamCallBack callBack);
};
