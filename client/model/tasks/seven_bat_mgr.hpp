#pragma once
#include "client/net/ears.hpp"
#include "client/protocol/messages/quests.hpp"

// Tracks if the first seven days are over, or have a reward to take. Also passes the amount of each top-up to
// WaitPaysNotifyMgr.
class SevenBatMgr : public Singleton<SevenBatMgr>, public Ears {
 public:
  SevenBatMgr();
  bool IsTimeOut() const { return _isTimeOut; }
  void SetIsTimeOut(bool on) { _isTimeOut = on; }
  bool HasReward() const { return _hasReward; }
  void SetHasReward(bool on) { _hasReward = on; }
  void JudgeReward(std::shared_ptr<Qm::CS_PacketSevenDayInfoRes> res);
  void AppReset(Args pars);
  void onRechargeInfoRes(const Bytes& ms);

  int extday = 1;  // extra days for taking rewards
  bool _isTimeOut = false, _hasReward = false;
  int _lastrecharge = kUnknown;

 private:
  static constexpr int kUnknown = -1;
};
