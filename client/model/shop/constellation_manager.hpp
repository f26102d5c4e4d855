#pragma once
#include "client/core/singleton.hpp"

// A sign of the zodiac, from its first to its last day of this year.
struct ConstellationInfo {
  ConstellationInfo() = default;
  ConstellationInfo(std::string name, int beginMonth, int beginDay, int endMonth, int endDay);
  std::string Name;
  int Begin = 0, End = 0;  // days from 1; End < Begin at new year
};

class ConstellationManager : public Singleton<ConstellationManager> {
 public:
  void AddContellation(std::shared_ptr<ConstellationInfo> sign);  // throws if its first day is taken
  std::string GetConstellation(int dayOfYear);                    // empty if no sign matches
  int Today();

 private:
  std::map<int, std::shared_ptr<ConstellationInfo>> mConstellations;  // by their first day
};
