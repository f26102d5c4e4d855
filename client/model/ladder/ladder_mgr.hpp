#pragma once
#include "client/config/rows/rankings.hpp"
#include "client/net/ears.hpp"
#include "client/protocol/messages/matches.hpp"

// The ladder's requests and standings, and snapshots of both fighters from the fight's start. The left one is
// the room's master.
class LadderMgr : public Singleton<LadderMgr>, public Ears {
 public:
  using Fighter = std::shared_ptr<Qm::PacketSlotUserInfo>;
  LadderMgr();

  void SendLadderInfoReq();
  void SendLadderPPReq(bool tag);  // starts or stops matchmaking
  void onLadderInfoRes(const Bytes& stream);
  void SetBattleData(std::shared_ptr<Qm::CS_PacketLadderPPRes> res,
                     std::shared_ptr<Qm::CS_PacketLadderInfoRes> info);
  Held<Qm::LadderLevellist> GetLadderLevelInfoByExp(int exp);

  Fighter GetLeftSlotUserInfo();  // from the current room or the replay
  Fighter GetRightSlotUserInfo();
  void CacheData(Fighter left, Fighter right);
  Fighter GetData(int slot);  // 0: the left fighter

  Held<Qm::PacketSlotUserInfo> _left, _right;
  Held<Qm::CS_PacketLadderInfoRes> _lastladderinfo;
};
