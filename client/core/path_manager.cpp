/*
 * Builds resource paths by putting a fixed folder before a name, or before the name of a UINames
 * value.
 */
#include "client/core/path_manager.hpp"

#include "engine/base/reflect.hpp"

CLASS(PathManager, Object);

PathManager& PathManager::Instance() {
  // Never deleted, so it stays usable while static objects are destroyed at exit.
  static auto* one = new PathManager;
  return *one;
}

std::string PathManager::GetUIPrefabPath(std::string name) {
  SCRIPTED(PathManager, GetUIPrefabPath, name);
  return "UI/LD/" + name;
}

std::string PathManager::GetUITemplatePath(std::string name) {
  SCRIPTED(PathManager, GetUITemplatePath, name);
  return "UI/LD/" + name;
}

std::string PathManager::GetUIPath(UINames value) {
  SCRIPTED(PathManager, GetUIPath, value);
  return GetUIPrefabPath(NameOf(value));
}
