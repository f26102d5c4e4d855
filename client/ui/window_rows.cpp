/*
 * Looks up a window's row by name, first in a static map of overrides, then in the config table.
 * FindWindowRow gives null for an unknown name; WindowRow then asks the table itself, so that its
 * GetUnit raises the error.
 */
#include "client/ui/window_rows.hpp"

#include "client/config/data_manager.hpp"

std::map<std::string, std::shared_ptr<Qm::WindowConfig>>& WindowRowOverrides() {
  static std::map<std::string, std::shared_ptr<Qm::WindowConfig>> rows;
  return rows;
}

std::shared_ptr<Qm::WindowConfig> FindWindowRow(const std::string& winName) {
  if (auto found = WindowRowOverrides().find(winName); found != WindowRowOverrides().end())
    return found->second;
  auto& table = *DataManager::Instance()._windowConfigDatas;
  return table.ContainsKey(winName) ? table.GetUnit(winName) : nullptr;
}

std::shared_ptr<Qm::WindowConfig> WindowRow(const std::string& winName) {
  auto row = FindWindowRow(winName);
  return row ? row : DataManager::Instance()._windowConfigDatas->GetUnit(winName);
}
