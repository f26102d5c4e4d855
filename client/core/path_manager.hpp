#pragma once
#include <string>

#include "client/core/ui_names.hpp"
#include "engine/base/object.hpp"

// Where templates, pictures and scenes lie. No extension is added, nothing is checked.
class PathManager : public Object {
 public:
  static PathManager& Instance();
  std::string GetUIPrefabPath(std::string name);
  std::string GetUITemplatePath(std::string name);
  std::string GetUIPath(UINames value);
};
