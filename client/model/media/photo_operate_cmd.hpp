#pragma once
#include <string>

#include "engine/base/object.hpp"

// Commands that make the phone deliver a picture. Its reply names it in "filefloder" and "filename".
class PhotoOperateCmd : public Object {
 public:
  static std::string GetPublicFolder();
  static std::string getPickPhotoRandomSizeCmd(bool cut, int aspectX, int aspectY);  // from the gallery
};
