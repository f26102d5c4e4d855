#pragma once
#include <map>
#include <memory>
#include <string>

#include "client/config/rows/windows.hpp"

// Rows that stand before those of the window table, by name: tests bring their own.
std::map<std::string, std::shared_ptr<Qm::WindowConfig>>& WindowRows();
std::shared_ptr<Qm::WindowConfig> FindWindowRow(const std::string& winName);  // or none
std::shared_ptr<Qm::WindowConfig> WindowRow(const std::string& winName);      // or an error that names it
