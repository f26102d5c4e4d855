#pragma once
#include "client/core/singleton.hpp"

// A VIP level, and the total of top-ups, in tenths of the price unit, at which it begins.
class VipExp : public Object {
 public:
  int m_iExp = 0;
  int m_iVipGrade = 0;
  int Exp() const { return m_iExp; }
  int VipGrade() const { return m_iVipGrade; }
};

// A VIP level's privileges, one a line.
class VipDesc : public Object {
 public:
  std::string m_strVipDesc;
  std::string m_strVipTitle;
  std::string vipDesc() const { return m_strVipDesc; }
  std::string vipTitle() const { return m_strVipTitle; }
};

// A VIP level's one-time gift.
class VipReward : public Object {
 public:
  int rewardId = 0;
  int rewardNum = 0;
  int RewardId() const { return rewardId; }
  int RewardNum() const { return rewardNum; }
};

// One item of a gift.
class VipRewardItem : public Object {
 public:
  VipRewardItem(unsigned id, int num) : m_uId(id), m_iNum(num) {}
  unsigned m_uId = 0;
  int m_iNum = 0;
  unsigned Id() const { return m_uId; }
  int Num() const { return m_iNum; }
};

// The VIP levels, and which of their gifts the player has taken; the scripts fill it. The player's own level
// is RoleData::VIPLevel.
class VipManager : public Singleton<VipManager> {
 public:
  template <class Row>
  using List = std::shared_ptr<std::vector<std::shared_ptr<Row>>>;
  static VipManager& Ins() { return Instance(); }

  void ReadVipSysconfig();  // creates the lists once
  List<VipReward> VipRewardList();
  List<VipDesc> VipDescList();
  List<::VipExp> VipExp();
  void AddVipExp(std::shared_ptr<::VipExp> exp);
  void AddVipDesc(std::shared_ptr<VipDesc> desc);
  void AddVipReward(std::shared_ptr<VipReward> reward);
  int GetNextVipLvExp(int vipLv);  // 0 for an unknown level

  void SetVipRewardStatus(int vipLv);
  bool HasGotCurVipLvReward(int vipLv);
  void ReqeustVipReward();  // requests today's present

  std::vector<int> RewardGotStatus;  // levels whose gift was taken
  bool HasGotVipDailyReward = false;
  int GemTurns = 0, GoldTurns = 0;  // free lucky draws left

 private:
  List<VipReward> m_VipRewardList;
  List<VipDesc> m_VipDescList;
  List<::VipExp> m_VipExpList;
  bool m_bHasReadConfig = false;
};
