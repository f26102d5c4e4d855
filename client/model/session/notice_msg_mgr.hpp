#pragma once
#include <map>

#include "client/core/singleton.hpp"

ENUM(NoticeClassName, CS_PacketCoupleConfessionRes, CS_PacketCoupleReplynRes, CS_PacketCoupleMarriageRes,
     CS_PacketInviteRes, CS_PacketGuildInviteRes, CS_PacketCoupleCreateRoomRes, CS_PacketCoupleSeprateRes);

// Keeps the news that must not interrupt a busy player, the newest of each kind, until the scripts ask for
// it.
class NoticeMsgMgr : public Singleton<NoticeMsgMgr> {
 public:
  static NoticeMsgMgr& Ins() { return Instance(); }

  std::vector<NoticeClassName> NoticeMsgDic() const;  // the kinds that wait
  void add(NoticeClassName kind, Value notice);       // of an invitation: its arrival time and the message
  void ExcuteMsg(NoticeClassName key);                // does what the news would have done, and forgets it
  void RemoveMsgByKey(NoticeClassName key);

 private:
  struct Notice {
    int owner = 0;  // the player for whom it came
    Value content;
  };
  std::map<NoticeClassName, Notice> noticeMsgDic;
};
