#pragma once
#include <map>
#include <memory>
#include <string>

#include "client/config/rows/windows.hpp"

// Rows by name that override those of the window table, for tests.
std::map<std::string, std::shared_ptr<Qm::WindowConfig>>& WindowRowOverrides();
std::shared_ptr<Qm::WindowConfig> FindWindowRow(const std::string& winName);  // none if there is no row
std::shared_ptr<Qm::WindowConfig> WindowRow(const std::string& winName);      // throws if there is no row
