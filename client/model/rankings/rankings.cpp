/*
 * Fills the rankings' reward bands from the config table and looks up places in them, and keeps
 * one throne per ranking. GetRankList has to run before GetRankRewardId, which otherwise finds no
 * band and returns 0.
 */
#include "client/model/rankings/rankings.hpp"

#include "client/config/data_manager.hpp"

RECORD(RankingData);
FIELDS(RankingData, ID, Value, Level, Number, Time, Name, Type);
CLASS(RichesRankingData, RankingData);
METHODS(RichesRankingData, Diamond);
CLASS(PopularityRankingData, RankingData);
METHODS(PopularityRankingData, Popularity);
CLASS(RankingManager, LuaObjectBase);
FIELDS(RankingManager, mRankKeys);
RECORD(ThroneData);
CONSTRUCTOR(ThroneData, std::uint32_t, RankingType, std::string, std::string);
FIELDS(ThroneData, ID, Type, BindingName, Motion);
CLASS(ThroneManager, LuaObjectBase);

void RankingData::AppendNumber(int number) {
  SCRIPTED(RankingData, AppendNumber, number);
  Number = number;
}

void RankingManager::GetRankList() {
  SCRIPTED(RankingManager, GetRankList);
  // Emptied first, so that a repeated call keeps no band that has left the table.
  mRankKeys.clear();
  for (auto [first, band] : DataManager::Instance()._rankInfoDatas->GetUnits())
    mRankKeys[band->rank1] = band->rank2;
}

int RankingManager::GetRankRewardId(int rank) {
  SCRIPTED(RankingManager, GetRankRewardId, rank);
  // Both ends of a band are inclusive. With bands 1-1, 2-3 and 4-10, rank 5 gives 4 and rank 11
  // gives 0.
  for (auto [first, last] : mRankKeys)
    if (first <= rank && rank <= last) return first;
  return 0;
}

void ThroneManager::Initialize() { SCRIPTED(ThroneManager, Initialize); }

void ThroneManager::addThrone(std::shared_ptr<ThroneData> throne) {
  SCRIPTED(ThroneManager, addThrone, throne);
  // emplace leaves an existing throne in place, so the first one survives the exception.
  if (!mThrones.emplace(throne->Type, throne).second)
    throw std::runtime_error("the ranking " + NameOf(throne->Type) + " has a throne already");
}

Held<ThroneData> ThroneManager::GetThrone(RankingType type) {
  SCRIPTED(ThroneManager, GetThrone, type);
  // find rather than [], which would insert an empty entry and make a later addThrone for that
  // ranking throw.
  auto found = mThrones.find(type);
  return found == mThrones.end() ? nullptr : found->second;
}
