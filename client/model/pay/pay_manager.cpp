/*
 * Holds the top-up offers and first-payment gifts in three lists, which are filled and read
 * through the same getters. Each getter creates the lists if needed, so it doesn't matter whether
 * a script adds rows or a window reads them first.
 */
#include "client/model/pay/pay_manager.hpp"

RECORD(NormalPayLevel);
FIELDS(NormalPayLevel, m_iRmb, m_iDiamondsNum, m_iId);
METHODS(NormalPayLevel, Rmb, DiamondsNum, Id);
RECORD(FirstPayLevel);
FIELDS(FirstPayLevel, m_iTimes, m_iRmb, m_iDiamondsNum, m_iId);
METHODS(FirstPayLevel, Times, Rmb, DiamondsNum, Id);
RECORD(FirstPayReward);
FIELDS(FirstPayReward, m_iId, m_iNum);
METHODS(FirstPayReward, RewardId, Num);
CLASS(PayManager, LuaObjectBase);
FIELDS(PayManager, IsFirstPay);

void PayManager::ReadSysconfig() {
  SCRIPTED(PayManager, ReadSysconfig);
  // `exchange` sets the flag and returns its former value, so only the first call goes on. Running
  // twice would replace filled lists with empty ones.
  if (std::exchange(m_bHasReadSysconfig, true)) return;
  m_FisrtPayRewardList = std::make_shared<List<FirstPayReward>::element_type>();
  m_FirstPayLevelList = std::make_shared<List<FirstPayLevel>::element_type>();
  m_NormalPayLevelList = std::make_shared<List<NormalPayLevel>::element_type>();
}

PayManager::List<FirstPayReward> PayManager::FirstPayRewardList() {
  SCRIPTED(PayManager, FirstPayRewardList);
  ReadSysconfig();
  // Hands out the list itself, not a copy: rows added later show up for whoever holds it, and
  // changes by a holder affect everyone.
  return m_FisrtPayRewardList;
}

void PayManager::AddFirstPayReward(std::shared_ptr<FirstPayReward> reward) {
  SCRIPTED(PayManager, AddFirstPayReward, reward);
  FirstPayRewardList()->push_back(reward);
}

PayManager::List<FirstPayLevel> PayManager::FirstPayLevelList() {
  SCRIPTED(PayManager, FirstPayLevelList);
  ReadSysconfig();
  return m_FirstPayLevelList;
}

void PayManager::AddFirstPayLevel(std::shared_ptr<FirstPayLevel> level) {
  SCRIPTED(PayManager, AddFirstPayLevel, level);
  // Rows keep the order of their adding, and duplicates are not filtered.
  FirstPayLevelList()->push_back(level);
}

PayManager::List<NormalPayLevel> PayManager::NormalPayLevelList() {
  SCRIPTED(PayManager, NormalPayLevelList);
  ReadSysconfig();
  return m_NormalPayLevelList;
}

void PayManager::AddNormalPayLevel(std::shared_ptr<NormalPayLevel> level) {
  SCRIPTED(PayManager, AddNormalPayLevel, level);
  NormalPayLevelList()->push_back(level);
}

void PayManager::RequestPay(unsigned payLevel, bool isFirstPay) {
  SCRIPTED(PayManager, RequestPay, payLevel, isFirstPay);
}
