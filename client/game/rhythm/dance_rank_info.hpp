#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/model/player/role_data.hpp"

class Label;
class Sprite;

// A row of the live ranking. It names itself by its rank, and its grid sorts by name.
class DanceRankInfo : public LuaBehaviour {
 public:
  Ref<Sprite> m_RankIndex;
  Ref<Node> m_Background, m_ismine;  // both mark the player's own row
  Ref<Label> m_RoleName, m_DanceScore;
  int m_RoleId = 0;
  std::vector<std::string> rankSprite{"mw_1st", "mw_2nd", "mw_3rd", "mw_4th"};

  virtual void SetData(std::shared_ptr<RoleData> roleData, int score, int rank);  // `rank` counts from 1
  virtual void SetData(std::shared_ptr<RoleData> roleData, int score, int teamRank, int rank);

 protected:
  void Show(const RoleData& dancer, int score, std::string name);

 private:
  void HighlightOwnRow(const RoleData& dancer);
};

// A row in the list of one team: name and score only.
class DanceRankInfoTeam : public DanceRankInfo {
 public:
  using DanceRankInfo::SetData;
  void SetData(std::shared_ptr<RoleData> roleData, int score, int rank) override;
};
