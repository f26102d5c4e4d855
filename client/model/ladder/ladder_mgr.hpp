#pragma once
#include "client/config/rows/rankings.hpp"
#include "client/net/ears.hpp"
#include "client/protocol/messages/matches.hpp"

// The ladder's requests and standings, and the two fighters as they were when their fight began. The left one
// is the room's master.
class LadderMgr : public Singleton<LadderMgr>, public Ears {
 public:
  using Fighter = std::shared_ptr<Qm::PacketSlotUserInfo>;
  LadderMgr();

  void SendLadderInfoReq();
  void SendLadderPPReq(bool tag);  // looks for a rival, or stops looking
  void onLadderInfoRes(const Bytes& stream);
  void SetBattleData(std::shared_ptr<Qm::CS_PacketLadderPPRes> res,
                     std::shared_ptr<Qm::CS_PacketLadderInfoRes> info);
  Held<Qm::LadderLevellist> GetLadderLevelInfoByExp(int exp);

  Fighter GetLeftSlotUserInfo();  // in the room as it is now
  Fighter GetRightSlotUserInfo();
  void CacheData(Fighter left, Fighter right);
  Fighter GetData(int slot);  // 0 is the left one

  Held<Qm::PacketSlotUserInfo> _left, _right;
  Held<Qm::CS_PacketLadderInfoRes> _lastladderinfo;
};
