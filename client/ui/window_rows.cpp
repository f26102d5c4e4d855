#include "client/ui/window_rows.hpp"

std::map<std::string, std::shared_ptr<Qm::WindowConfig>>& WindowRows() {
  static std::map<std::string, std::shared_ptr<Qm::WindowConfig>> rows;
  return rows;
}

std::shared_ptr<Qm::WindowConfig> FindWindowRow(const std::string& winName) {
  auto found = WindowRows().find(winName);
  return found == WindowRows().end() ? nullptr : found->second;
}

std::shared_ptr<Qm::WindowConfig> WindowRow(const std::string& winName) {
  if (auto row = FindWindowRow(winName)) return row;
  throw std::runtime_error("Qm.WindowConfig has no key : " + winName);
}
