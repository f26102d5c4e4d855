#pragma once
#include "client/model/session/awaited_answer.hpp"
#include "client/net/ears.hpp"

namespace Qm {
struct HongbaoInfo;
}

// The red packets in the current wedding garden, as last sent by the server.
class HongBaoMgr : public Singleton<HongBaoMgr>, public Ears {
 public:
  using Packet = std::shared_ptr<Qm::HongbaoInfo>;
  enum Step { kIdle, kAsked, kAccepted };  // state of a red packet that the player hands out
  static constexpr int kNone = -1;

  HongBaoMgr();
  std::vector<Packet> getHongbaoSortInfo();  // newest first; last those of which the player got a share
  bool checkIsGain(Packet info);             // true if the player got a share
  int GetNewHongBaoNum();
  void HongBaoSendReq(int mcash, int cnt);
  void HongBaoGetReq(int id);
  void HongBaoInfoReq();
  void OpenHongbaoDetail(int id);  // opens once the next list arrives; kNone cancels

  std::vector<Packet> _HongbaoInfo, _HongbaoSortInfo;
  bool _dirty = true;
  int _hongbaostep = kIdle;
  float _hongbaotimelen = 10;  // seconds until `_hongbaostep` is idle again, unless an answer comes or is due
  int _needopenid = kNone;
  AwaitedAnswer givenByHand, handedOut;  // latest red packet of each kind, until it is answered

  void Clear();
  void SortData();
  int HongBaoInfoCmp(Packet one, Packet other);  // below 0: `one` comes first
  void ResetHongBaoMsgTag(Args pars);
  void AppReset(Args pars);
  void onHongBaoSendRes(const Bytes& stream);
  void onHongBaoGetRes(const Bytes& stream);
  void onHongBaoInfoRes(const Bytes& stream);

 private:
  void ResetStep();
  double askedAt = 0;
};
