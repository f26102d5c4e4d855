#pragma once
#include "client/core/singleton.hpp"

// A top-up offer: its price, and the diamonds for it.
class NormalPayLevel : public Object {
 public:
  unsigned m_iRmb = 0;
  unsigned m_iDiamondsNum = 0;
  unsigned m_iId = 0;
  unsigned Rmb() const { return m_iRmb; }
  unsigned DiamondsNum() const { return m_iDiamondsNum; }
  unsigned Id() const { return m_iId; }
};

// An offer for the first payment, which brings `m_iTimes` the diamonds.
class FirstPayLevel : public Object {
 public:
  unsigned m_iTimes = 0;
  unsigned m_iRmb = 0;
  unsigned m_iDiamondsNum = 0;
  unsigned m_iId = 0;
  unsigned Times() const { return m_iTimes; }
  unsigned Rmb() const { return m_iRmb; }
  unsigned DiamondsNum() const { return m_iDiamondsNum; }
  unsigned Id() const { return m_iId; }
};

// One item of the gift for the first payment.
class FirstPayReward : public Object {
 public:
  int m_iId = 0;
  int m_iNum = 0;
  int RewardId() const { return m_iId; }
  int Num() const { return m_iNum; }
};

// The offers of the short window `Pay`, and the gift for the first payment; the scripts fill it.
class PayManager : public Singleton<PayManager> {
 public:
  template <class Row>
  using List = std::shared_ptr<std::vector<std::shared_ptr<Row>>>;
  static PayManager& Ins() { return Instance(); }

  void ReadSysconfig();  // creates the lists once
  List<FirstPayReward> FirstPayRewardList();
  List<FirstPayLevel> FirstPayLevelList();
  List<NormalPayLevel> NormalPayLevelList();
  void AddFirstPayReward(std::shared_ptr<FirstPayReward> reward);
  void AddFirstPayLevel(std::shared_ptr<FirstPayLevel> level);
  void AddNormalPayLevel(std::shared_ptr<NormalPayLevel> level);
  void RequestPay(unsigned payLevel, bool isFirstPay);

  bool IsFirstPay = false;

 private:
  List<FirstPayReward> m_FisrtPayRewardList;
  List<FirstPayLevel> m_FirstPayLevelList;
  List<NormalPayLevel> m_NormalPayLevelList;
  bool m_bHasReadSysconfig = false;
};
