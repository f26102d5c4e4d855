#pragma once
#include "client/config/data_manager.hpp"

// Sets the package's settings, which scripts usually read.
inline void GiveClientSettings() {
  std::vector<Value> rows;
  for (const char* id : {"versionTag", "gateways", "gateways2"}) {
    auto row = std::make_shared<Qm::ClientConfig>();
    row->id = id;
    rows.emplace_back(row);
  }
  DataManager::Instance()._clientConfigs->LoadList(rows);
}
