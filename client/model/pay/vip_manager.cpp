/*
 * Holds the VIP level tables and the list of levels whose gift was taken. The three list getters
 * go through ReadVipSysconfig first, so the lists exist from the first use on and stay empty until
 * rows are added. A getter returns a pointer to the shared list, not a copy of the rows, which is
 * why the Add methods can push through it.
 */
#include "client/model/pay/vip_manager.hpp"

RECORD(VipExp);
FIELDS(VipExp, m_iExp, m_iVipGrade);
METHODS(VipExp, Exp, VipGrade);
RECORD(VipDesc);
FIELDS(VipDesc, m_strVipDesc, m_strVipTitle);
METHODS(VipDesc, vipDesc, vipTitle);
RECORD(VipReward);
FIELDS(VipReward, rewardId, rewardNum);
METHODS(VipReward, RewardId, RewardNum);
RECORD(VipRewardItem);
FIELDS(VipRewardItem, m_uId, m_iNum);
METHODS(VipRewardItem, Id, Num);
CONSTRUCTOR(VipRewardItem, unsigned, int);
CLASS(VipManager, LuaObjectBase);
FIELDS(VipManager, RewardGotStatus, HasGotVipDailyReward, GemTurns, GoldTurns);

void VipManager::ReadVipSysconfig() {
  SCRIPTED(VipManager, ReadVipSysconfig);
  // Without this check each getter call would put new, empty lists in place and lose the rows
  // added so far.
  if (std::exchange(m_bHasReadConfig, true)) return;
  m_VipRewardList = std::make_shared<List<VipReward>::element_type>();
  m_VipDescList = std::make_shared<List<VipDesc>::element_type>();
  m_VipExpList = std::make_shared<List<::VipExp>::element_type>();
}

VipManager::List<VipReward> VipManager::VipRewardList() {
  SCRIPTED(VipManager, VipRewardList);
  ReadVipSysconfig();
  return m_VipRewardList;
}

void VipManager::AddVipReward(std::shared_ptr<VipReward> reward) {
  SCRIPTED(VipManager, AddVipReward, reward);
  VipRewardList()->push_back(reward);
}

VipManager::List<VipDesc> VipManager::VipDescList() {
  SCRIPTED(VipManager, VipDescList);
  ReadVipSysconfig();
  return m_VipDescList;
}

void VipManager::AddVipDesc(std::shared_ptr<VipDesc> desc) {
  SCRIPTED(VipManager, AddVipDesc, desc);
  VipDescList()->push_back(desc);
}

// Inside this class `VipExp` names the method, so the row type has to be written `::VipExp`.
VipManager::List<::VipExp> VipManager::VipExp() {
  SCRIPTED(VipManager, VipExp);
  ReadVipSysconfig();
  return m_VipExpList;
}

void VipManager::AddVipExp(std::shared_ptr<::VipExp> exp) {
  SCRIPTED(VipManager, AddVipExp, exp);
  VipExp()->push_back(exp);
}

// Looks for `vipLv` itself, not the level after it. If a level has two rows, the one added first
// counts.
int VipManager::GetNextVipLvExp(int vipLv) {
  SCRIPTED(VipManager, GetNextVipLvExp, vipLv);
  for (auto& level : *VipExp())
    if (level->VipGrade() == vipLv) return level->Exp();
  return 0;
}

void VipManager::SetVipRewardStatus(int vipLv) {
  SCRIPTED(VipManager, SetVipRewardStatus, vipLv);
  // Setting a level twice leaves one entry.
  if (!std::ranges::count(RewardGotStatus, vipLv)) RewardGotStatus.push_back(vipLv);
}

bool VipManager::HasGotCurVipLvReward(int vipLv) {
  SCRIPTED(VipManager, HasGotCurVipLvReward, vipLv);
  return std::ranges::count(RewardGotStatus, vipLv);
}

void VipManager::ReqeustVipReward() { SCRIPTED(VipManager, ReqeustVipReward); }
