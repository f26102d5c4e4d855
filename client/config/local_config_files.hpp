#pragma once
#include "client/config/data_manager.hpp"

// Tables that authors test on the device, replacing the packaged rows.
class LocalConfigFile : public Object {
 public:
  explicit LocalConfigFile(std::string filename);  // "WeddingPlanning.csv"
  std::vector<std::shared_ptr<Qm::WeddingPlanning>> GetCfg() const;

 private:
  std::vector<std::shared_ptr<Qm::WeddingPlanning>> rows;
};

class LocalDanceMovieConfigFile : public Object {
 public:
  explicit LocalDanceMovieConfigFile(std::string filename);  // "DanceMovie.csv"
  std::vector<std::shared_ptr<Qm::DanceMovie>> GetCfg() const;

 private:
  std::vector<std::shared_ptr<Qm::DanceMovie>> rows;
};
