#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/net/ears.hpp"
#include "client/protocol/messages/account.hpp"

// The player's short news: gifts, likes, visits. Fetched when the player enters the game and then every 90
// seconds; each answer or change raises MH_DyMsg / MA_Refresh.
class DynamicActivityMgr : public Singleton<DynamicActivityMgr>, public Ears {
 public:
  using News = std::vector<std::shared_ptr<Qm::MessageBoxInfo>>;
  DynamicActivityMgr();
  void StartMsgRefresh();
  void SendDynamicListReq();
  void SendRedReq(Qm::MessageType msgtype, int maxid);  // marks that kind as read, up to `maxid`
  int GetUnRedMsgNum();
  int GetUnRedMsgNum(Qm::MessageType type);
  int GetUnRedMsgNum(std::vector<Qm::MessageType> types);
  News GetMsg(std::vector<Qm::MessageType> types);
  bool CheckMessageType(News list);  // a hook for scripts
  void SendLocalMsg();
  void AppReset(Args);

 private:
  void TimerDelay(Args);
  void onDynamicListRes(const Bytes& stream);
  void onDynamicReadRes(const Bytes& stream);
  void MarkRead(Qm::MessageType type, int maxid);
  News _dylist;
};

// The button that opens the news: its dot is shown while something is unread.
class DyActivityBtn : public LuaBehaviour, public Ears {
 public:
  Ref<Node> _redPoint;
  void OnEnable() override;
  void OnDisable() override;
  void Start() override;

 private:
  void Refresh(Args);
  void OnButton(Node*);
};
