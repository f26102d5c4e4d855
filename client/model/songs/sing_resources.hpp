#pragma once
#include "client/resources/downloader.hpp"

// For scripts: downloads song files directly from the song server into a separate folder. Files are
// identified by their base name. The game's own rounds use the resource list.
class SingResources : public Object {
 public:
  static std::string SingPath();
  static Qm::Downloader::DownloadList NeedDownloadFiles(std::vector<std::string> files);
  // `type` is "AudioClip" or "string". Without a file, the callback is not called.
  static void LoadAsync(std::string file, std::string type, Common::ParamCallBack callBack);
  static void LoadCallBack(Args obj);  // [name, callback, type]
  static Routine LoadMusic(std::string file, Common::ParamCallBack callBack);
};
