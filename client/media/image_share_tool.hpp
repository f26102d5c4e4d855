#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/model/media/media_upload.hpp"

// Uploads a picture to the share service, and returns its URL. A new picture replaces one that is still being
// uploaded.
class ImageShareTool : public LuaBehaviour {
 public:
  static ImageShareTool* getInstance();
  void StartWork(std::string filepath, OnStringChange callback);  // no callback after a failure
  void pushfile2www();
  void MineFileUpFinish(Value o, bool ok, std::string serverres, MediaPost::Keys ext);
  void WorkFinish(std::string url);
  void WorkFail(std::string reson);

  static inline Ref<ImageShareTool> Ins;
  std::string _filepath;
  OnStringChange _callback;

 private:
  Held<UpImageFileInfo> job;
};
