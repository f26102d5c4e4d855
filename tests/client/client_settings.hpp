#pragma once
#include "client/config/data_manager.hpp"

// The package's settings, which the scripts would read, for a test without scripts.
inline void GiveClientSettings() {
  std::vector<Value> rows;
  for (const char* id : {"versionTag", "gateways", "gateways2"}) {
    auto row = std::make_shared<Qm::ClientConfig>();
    row->id = id;
    rows.emplace_back(row);
  }
  DataManager::Instance()._clientConfigs->LoadList(rows);
}
