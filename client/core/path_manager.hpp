#pragma once
#include <string>

#include "client/core/ui_names.hpp"
#include "engine/base/object.hpp"

// Returns paths of templates and images. Adds no extension, checks nothing.
class PathManager : public Object {
 public:
  static PathManager& Instance();
  std::string GetUIPrefabPath(std::string name);
  std::string GetUITemplatePath(std::string name);
  std::string GetUIPath(UINames value);
};
