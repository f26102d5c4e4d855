#pragma once
// Client part of the scripts' rankings: entries, reward bands by place, and thrones.
#include "client/core/singleton.hpp"
#include "engine/base/held.hpp"

ENUM(RankingType, Riches, Family, Couple, Popularity, Karaoke, Dancing);

class RankingData : public Object {
 public:
  void AppendNumber(int number);  // replaces the previous number

  std::uint32_t ID = 0;
  int Value = 0, Level = 0, Number = 0;
  std::int64_t Time = 0;
  std::string Name;
  RankingType Type{};
};

class RichesRankingData : public RankingData {
 public:
  int Diamond() const { return Value; }
};

class PopularityRankingData : public RankingData {
 public:
  int Popularity() const { return Value; }
};

class RankingManager : public Singleton<RankingManager> {
 public:
  void GetRankList();             // reads the reward bands
  int GetRankRewardId(int rank);  // first place of the rank's reward band, the row's key; 0: none

  std::map<int, int> mRankKeys;  // reward bands: first place to last place
};

struct ThroneData {
  ThroneData(std::uint32_t id, RankingType type, std::string bindingName, std::string motion)
      : ID(id), Type(type), BindingName(std::move(bindingName)), Motion(std::move(motion)) {}

  std::uint32_t ID;
  RankingType Type;
  std::string BindingName, Motion;
};

class ThroneManager : public Singleton<ThroneManager> {
 public:
  void Initialize();
  void addThrone(std::shared_ptr<ThroneData> throne);  // throws if its ranking already has one
  Held<ThroneData> GetThrone(RankingType type);

 private:
  std::map<RankingType, std::shared_ptr<ThroneData>> mThrones;
};
