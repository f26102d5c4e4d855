#pragma once
#include <map>
#include <memory>
#include <string>

namespace Qm {
struct WindowConfig {
  std::string winName, templateName, rootName;
  bool isRecord = false, isHover = false, closeDelete = false, openEffect = false, useInLua = false;
};
}  // namespace Qm

// The rows of the windows, by name.
std::map<std::string, std::shared_ptr<Qm::WindowConfig>>& WindowRows();
std::shared_ptr<Qm::WindowConfig> FindWindowRow(const std::string& winName);  // or none
std::shared_ptr<Qm::WindowConfig> WindowRow(const std::string& winName);      // or an error that names it
