#pragma once
#include "client/config/rows/guides.hpp"
#include "client/config/rows/shops.hpp"
#include "client/config/rows/songs.hpp"
#include "client/config/tables.hpp"

// Recharge products of this edition; products of other editions are dropped while the table loads.
class DataRechargeLoader : public QmUtils::DataHash<Qm::RechargeInfo> {
 public:
  using DataHash::DataHash;

 protected:
  bool OnGetUnit(Value row) override;
};

// Star rewards of each game mode, by ascending number of stars.
class DataStarRewardLoader : public QmUtils::ConfigLoaderBase {
 public:
  using Rewards = std::map<int, std::shared_ptr<Qm::StarReward>>;
  DataStarRewardLoader() : ConfigLoaderBase(&Qm::StarReward::Table()) {}

  Held<Rewards> GetStarRewards(Qm::GAMEMODE gamemode);  // none for an unknown mode
  // Returns the stars needed for the next reward, or the last if all are taken; `rewardID` gets its id.
  // 0 for a mode without rewards.
  int GetNextNeedStar(Qm::GAMEMODE gamemode, int nowStar, int& rewardID);

  void Clear() override;

 protected:
  bool OnGetUnit(Value row) override;

 private:
  std::map<Qm::GAMEMODE, std::shared_ptr<Rewards>> m_Datas;
};

// Passes the steps of the novice guide on to GuideManager.
class DataGuideLoader : public QmUtils::ConfigLoaderBase {
 public:
  DataGuideLoader() : ConfigLoaderBase(&Qm::NoviceGuide::Table()) {}

  void Clear() override;

 protected:
  bool OnGetUnit(Value row) override;
};
