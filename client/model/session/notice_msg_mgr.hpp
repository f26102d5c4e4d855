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

// What others ask and tell the player, the newest of each kind, until the scripts find her free for it. A
// question stays until her own finger has answered it: when its window closes in any other way, it comes
// again.
class NoticeMsgMgr : public Singleton<NoticeMsgMgr>, public Ears {
 public:
  NoticeMsgMgr();
  static NoticeMsgMgr& Ins() { return Instance(); }

  std::vector<NoticeClassName> NoticeMsgDic() const;  // the kinds that wait
  void add(NoticeClassName kind, Value notice);       // of an invitation: its arrival time and the message
  void ExcuteMsg(NoticeClassName key);                // does what the news would have done
  void Answered(NoticeClassName key);                 // the one that is shown; a newer one waits on
  void Accepted(NoticeClassName key);                 // as above; if her yes is lost, she is asked again
  void Forget(NoticeClassName key);                   // overtaken by events, also a newer one
  void RemoveMsgByKey(NoticeClassName key);
  bool MayAsk();  // she is free, and no other question would change under her finger
  static bool IsAsked();

  void OfferRide(std::shared_ptr<Qm::CS_PacketInviteHidemeRes> offer);  // the scripts'

 private:
  void Show(NoticeClassName key, const Args& notice);
  struct Notice {
    Value content;
    bool isShown = false;
  };
  std::map<NoticeClassName, Notice> noticeMsgDic, answered;  // the latest
  double repeatedUntil = 0;
};
