#pragma once
#include "client/config/data_manager.hpp"

// Fills the table of client settings with empty rows. Usually, scripts fill it.
inline void FillClientSettings() {
  std::vector<Value> rows;
  for (const char* id : {"versionTag", "gateways", "gateways2"}) {
    auto row = std::make_shared<Qm::ClientConfig>();
    row->id = id;
    rows.emplace_back(row);
  }
  DataManager::Instance()._clientConfigs->LoadList(rows);
}
