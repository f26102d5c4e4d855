#pragma once
#include <string>

#include "engine/base/object.hpp"

// Commands to request a picture from the phone. The reply has "filefloder" and "filename".
class PhotoOperateCmd : public Object {
 public:
  static std::string GetPublicFolder();
  // From the gallery, from the camera, or from a file. A "random" size fixes at most the aspect ratio.
  static std::string getPickPhotoRandomSizeCmd(bool cut, int aspectX, int aspectY);
  static std::string getPickPhotoInitSizeCmd(int width, int height);
  static std::string getTakePhotoRandomSizeCmd(bool cut, int aspectX, int aspectY);
  static std::string getTakePhotoInitSizeCmd(int width, int height);
  static std::string getCutPhotoRandomSizeCmd(std::string srcfile, int aspectX, int aspectY);
  static std::string getCutPhotoInitSizeCmd(std::string srcfile, int width, int height);
};
