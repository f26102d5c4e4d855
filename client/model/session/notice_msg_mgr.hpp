#pragma once
#include <map>

#include "client/core/singleton.hpp"
#include "client/net/ears.hpp"

namespace Qm {
struct CS_PacketInviteHidemeRes;
}

ENUM(NoticeClassName, CS_PacketCoupleConfessionRes, CS_PacketCoupleReplynRes, CS_PacketCoupleMarriageRes,
     CS_PacketInviteRes, CS_PacketGuildInviteRes, CS_PacketCoupleCreateRoomRes, CS_PacketCoupleSeprateRes,
     CS_PacketInviteHidemeRes);

// Questions and news from other players: the latest of each kind waits until the scripts find the player
// free. A question stays until answered by a tap; if its window closes otherwise, it is shown again.
class NoticeMsgMgr : public Singleton<NoticeMsgMgr>, public Ears {
 public:
  NoticeMsgMgr();
  static NoticeMsgMgr& Ins() { return Instance(); }

  std::vector<NoticeClassName> NoticeMsgDic() const;  // the pending kinds
  void add(NoticeClassName kind, Value notice);  // `notice` of a room invitation: [arrival time, message]
  void ExcuteMsg(NoticeClassName key);           // shows the pending notice
  void Answered(NoticeClassName key);            // drops the question on screen; a newer one stays
  void Accepted(NoticeClassName key);            // like Answered; if the reply is lost, asks again
  void Forget(NoticeClassName key);  // drops an obsolete question, even if replaced by a newer one
  void RemoveMsgByKey(NoticeClassName key);
  bool MayAsk();  // true if the player is free, and no other question is open
  static bool IsAsked();

  void OfferRide(std::shared_ptr<Qm::CS_PacketInviteHidemeRes> offer);  // implemented in Lua

 private:
  void Show(NoticeClassName key, const Args& notice);
  struct Notice {
    Value content;
    bool isShown = false;
  };
  std::map<NoticeClassName, Notice> noticeMsgDic, answered;  // the latest of each kind
  double repeatedUntil = 0;
};
