/*
 * Gives three tables their own treatment of a row during loading: recharge products are filtered
 * by edition, star rewards are sorted by mode and star count, and guide steps are passed on
 * without being kept. All hook in through OnGetUnit, where false or an exception ends the load.
 */
#include "client/config/special_tables.hpp"

#include "client/core/upstairs.hpp"
#include "client/protocol/members.hpp"

CLASS(DataRechargeLoader, QmUtils::HashTable);
CLASS(DataStarRewardLoader, QmUtils::ConfigLoaderBase);
CLASS(DataGuideLoader, QmUtils::ConfigLoaderBase);

bool DataRechargeLoader::OnGetUnit(Value row) {
  SCRIPTED(DataRechargeLoader, OnGetUnit, row);
  constexpr int kEverywhere = 0, kNowhere = 1;  // any other number is a payment channel of one edition
  int platform = row.As<Qm::RechargeInfo>().plantform;
  bool isOurs = platform == kEverywhere || (platform != kNowhere && Upstairs::Edition() == "taiguo");
  // A foreign product returns true, which merely skips it; false would make Take give up the whole
  // table.
  return !isOurs || DataHash::OnGetUnit(row);
}

void DataStarRewardLoader::Clear() {
  SCRIPTED(DataStarRewardLoader, Clear);
  m_Datas.clear();
}

bool DataStarRewardLoader::OnGetUnit(Value value) {
  SCRIPTED(DataStarRewardLoader, OnGetUnit, value);
  auto row = QmUtils::TypedRow<Qm::StarReward>::Get(Checked(value));
  auto& rewards = m_Datas[row->gamemode];
  if (!rewards) rewards = std::make_shared<Rewards>();
  if (rewards->emplace(row->starnum, row).second) return true;
  throw std::runtime_error(Format("two rewards for {0} stars in {1}", row->starnum, NameOf(row->gamemode)));
}

Held<DataStarRewardLoader::Rewards> DataStarRewardLoader::GetStarRewards(Qm::GAMEMODE gamemode) {
  SCRIPTED(DataStarRewardLoader, GetStarRewards, gamemode);
  auto found = m_Datas.find(gamemode);
  return found == m_Datas.end() ? nullptr : found->second;
}

int DataStarRewardLoader::GetNextNeedStar(Qm::GAMEMODE gamemode, int nowStar, int& rewardID) {
  SCRIPTED(DataStarRewardLoader, GetNextNeedStar, gamemode, nowStar, rewardID);
  auto found = m_Datas.find(gamemode);
  // `rewardID` keeps the caller's value here.
  if (found == m_Datas.end()) return 0;
  int needed = 0;
  // With rewards at 10, 20 and 30 stars and `nowStar` 15, an untaken first reward gives 10; once
  // it is taken, the loop goes on to 20.
  for (auto& [stars, row] : *found->second) {
    rewardID = row->id;
    needed = stars;
    if (!Upstairs::IsStarRewardTaken(row->id) || stars > nowStar) break;
  }
  return needed;
}

void DataGuideLoader::Clear() {
  SCRIPTED(DataGuideLoader, Clear);
  // The steps live outside this table, so they have to be cleared there before a reload adds them
  // again.
  Upstairs::ClearGuideSteps();
}

bool DataGuideLoader::OnGetUnit(Value row) {
  SCRIPTED(DataGuideLoader, OnGetUnit, row);
  Upstairs::AddGuideStep(row);
  return true;
}
