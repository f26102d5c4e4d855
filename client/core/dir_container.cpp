/*
 * Builds the paths of the game's folders under the device's persistent path, making the folder
 * each time a path is asked for.
 */
#include "client/core/dir_container.hpp"

#include "engine/base/reflect.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"

CLASS(DirContainer, LuaObjectBase);

std::string DirContainer::CreateFolder(const char* name) {
  std::string path = Files::Join(Device::persistentPath, name);
  // Callers rely on the folder behind a returned path, so failure is an error here and not an
  // empty path.
  if (!Files::MakeFolder(path)) throw std::runtime_error("cannot make the folder " + path);
  return path;
}

void DirContainer::init() {
  SCRIPTED(DirContainer, init);
  // Called for their effect alone; the first folder that fails ends the start with its exception.
  cache(), photo(), museum(), chat(), cfg();
}

std::string DirContainer::cache() {
  SCRIPTED(DirContainer, cache);
  return CreateFolder("cachefile");
}
std::string DirContainer::photo() {
  SCRIPTED(DirContainer, photo);
  return CreateFolder("photos");
}
std::string DirContainer::museum() {
  SCRIPTED(DirContainer, museum);
  return CreateFolder("museum");
}
std::string DirContainer::chat() {
  SCRIPTED(DirContainer, chat);
  return CreateFolder("ChatLog");
}
std::string DirContainer::cfg() {
  SCRIPTED(DirContainer, cfg);
  return CreateFolder("cfg");
}
void DirContainer::clear() {
  SCRIPTED(DirContainer, clear);
  // The names in the list are joined to the folder again before deletion.
  for (auto& name : Files::List(cache())) Files::Delete(Files::Join(cache(), name));
}
