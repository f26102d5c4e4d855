/*
 * Keeps the list of red packets, catches shares of them and hands out new ones. The constructor
 * connects the server's answers to the handlers. A new list marks the sorted copy as outdated, and
 * getHongbaoSortInfo() rebuilds it when it is next needed. Catching a share, news of a packet
 * handed out and opening the details all request the list, so its arrival also opens a waiting
 * detail window and ends an accepted hand-out.
 */
#include "client/model/couples/hong_bao_mgr.hpp"

#include "client/core/helper.hpp"
#include "client/core/timer_manager.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/net/answers.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/blessings.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/base/sort.hpp"

CLASS(HongBaoMgr, LuaObjectBase);
FIELDS(HongBaoMgr, _HongbaoInfo, _HongbaoSortInfo, _dirty, _hongbaostep, _hongbaotimelen, _needopenid);

using namespace Qm;

namespace {
constexpr int kDiamonds = 700000;                                                   // item code
constexpr const char *kCoin = "钻石", *kHandedOut = "发红包", *kCaught = "抢红包";  // names in analytics
}  // namespace

HongBaoMgr::HongBaoMgr()
    : handedOut([](bool isGranted) {
        // A refusal leaves the window open for another try.
        AwaitedAnswer::Say(isGranted);
        if (isGranted) UIManager::CloseWindow("HongBaoSendWindow", true);
      }) {
  Listen(MH_RESET, MA_RESET, {this, &HongBaoMgr::AppReset});
  Listen<CS_PacketHongbaoSendRes>({this, &HongBaoMgr::onHongBaoSendRes});
  Listen<CS_PacketHongbaoGetRes>({this, &HongBaoMgr::onHongBaoGetRes});
  Listen<CS_PacketHongbaoInfoRes>({this, &HongBaoMgr::onHongBaoInfoRes});
  Listen(MH_Reconnect, MA_Refresh, [this](Args news) {
    if (news.Get<bool>(1, false)) ResetStep();  // the answer may be lost
  });
  Listen<CS_PacketCoupleHongBaoRes>([this](const Bytes& stream) {
    // Gifts of other players arrive in the same message. Without the check of the sender, their
    // success would end the wait for the player's own gift.
    const auto gift = Message::Read<CS_PacketCoupleHongBaoRes>(stream);
    if (gift->res != ret_error_code::ERROR_NONE || gift->sourcesn == RoleManager::Instance().UID())
      givenByHand.End();
  });
}

void HongBaoMgr::AppReset(Args pars) {
  SCRIPTED(HongBaoMgr, AppReset, pars);
  Clear();
  ResetStep();
  _needopenid = kNone;
}

// `_dirty` can stay as it is: with both lists empty, the sorted copy matches whether or not it is
// rebuilt.
void HongBaoMgr::Clear() {
  SCRIPTED(HongBaoMgr, Clear);
  _HongbaoInfo.clear();
  _HongbaoSortInfo.clear();
}

// The list of red packets

bool HongBaoMgr::checkIsGain(Packet info) {
  SCRIPTED(HongBaoMgr, checkIsGain, info);
  return std::ranges::count(info->clickedsn, RoleManager::Instance().UID()) != 0;
}

int HongBaoMgr::GetNewHongBaoNum() {
  SCRIPTED(HongBaoMgr, GetNewHongBaoNum);
  return static_cast<int>(
      std::ranges::count_if(_HongbaoInfo, [this](auto& packet) { return !checkIsGain(packet); }));
}

int HongBaoMgr::HongBaoInfoCmp(Packet one, Packet other) {
  SCRIPTED(HongBaoMgr, HongBaoInfoCmp, one, other);
  // The difference is 1 if only `one` has been caught from, which places it last, and -1 if only
  // `other` has.
  const int gained = int{checkIsGain(one)} - int{checkIsGain(other)};
  if (gained) return gained;
  auto place = [this](const Packet& packet) { return std::ranges::find(_HongbaoInfo, packet); };
  // A later place in the server's list comes first: with `one` at 3 and `other` at 1 the result is
  // -2. Both packets must be in `_HongbaoInfo`.
  return static_cast<int>(place(other) - place(one));
}

void HongBaoMgr::SortData() {
  SCRIPTED(HongBaoMgr, SortData);
  // Sorts a copy, because HongBaoInfoCmp looks up places in `_HongbaoInfo`, which must not move
  // meanwhile.
  _HongbaoSortInfo = _HongbaoInfo;
  Sort(_HongbaoSortInfo, [this](auto& one, auto& other) { return HongBaoInfoCmp(one, other); });
  _dirty = false;
}

std::vector<HongBaoMgr::Packet> HongBaoMgr::getHongbaoSortInfo() {
  SCRIPTED(HongBaoMgr, getHongbaoSortInfo);
  if (_dirty) SortData();
  return _HongbaoSortInfo;
}

void HongBaoMgr::HongBaoInfoReq() {
  SCRIPTED(HongBaoMgr, HongBaoInfoReq);
  Client::Send<CS_PacketHongbaoInfoReq>();
}

void HongBaoMgr::OpenHongbaoDetail(int id) {
  SCRIPTED(HongBaoMgr, OpenHongbaoDetail, id);
  _needopenid = id;
  if (id != kNone) HongBaoInfoReq();
}

void HongBaoMgr::onHongBaoInfoRes(const Bytes& stream) {
  SCRIPTED(HongBaoMgr, onHongBaoInfoRes, stream);
  _HongbaoInfo = Message::Read<CS_PacketHongbaoInfoRes>(stream)->hongbao;
  // Set before the event, so a window that reads the sorted list in response gets the new one.
  _dirty = true;
  ClientMsgDispatcher::Instance().Dispatch(MH_HongBao, MA_Refresh, {});
  // A packet still at kAsked is left alone, as this list may have been sent before the server
  // answered it.
  if (_hongbaostep == kAccepted) ResetStep();
  if (_needopenid == kNone) return;
  UIManager::OpenWindow("HongBaoDetailWindow", {_needopenid});
  UIManager::CloseWindow("HongBaoListWindow", true);
  // Otherwise each later list would open the window again.
  _needopenid = kNone;
}

// Catching a share of a red packet

void HongBaoMgr::HongBaoGetReq(int id) {
  SCRIPTED(HongBaoMgr, HongBaoGetReq, id);
  AskedOnce::Ask<CS_PacketHongbaoGetReq>([&](auto& request) { request.id = id; });
}

void HongBaoMgr::onHongBaoGetRes(const Bytes& stream) {
  SCRIPTED(HongBaoMgr, onHongBaoGetRes, stream);
  constexpr int kYours = 2392;
  auto answer = Message::Read<CS_PacketHongbaoGetRes>(stream);
  if (answer->res == ret_error_code::ERROR_HONGBAO_GET_NOTICE) return;  // another player's share
  if (answer->res == ret_error_code::ERROR_NONE) {
    // The codes and amounts are parallel lists, here with one entry each.
    UIManager::OpenWindow("CommonRewardWindow", {std::vector<int>{kDiamonds}, std::vector<int>{answer->mcash},
                                                 Helper::GetLanguage(kYours)});
    AliCollection::gainCoins(kCaught, kCoin, answer->mcash);
  } else {
    Helper::CheckServerErrorCode(answer->res);
  }
  // Also runs after a refusal, so the list catches up with the server.
  HongBaoInfoReq();
}

// Handing out red packets

void HongBaoMgr::HongBaoSendReq(int mcash, int cnt) {
  SCRIPTED(HongBaoMgr, HongBaoSendReq, mcash, cnt);
  // Removes the timer of an earlier packet, which would otherwise fire too soon for this one.
  ResetStep();
  _hongbaostep = kAsked;
  askedAt = Time::Real();
  TimerManager::Instance().AddTimer(_hongbaotimelen, {this, &HongBaoMgr::ResetHongBaoMsgTag});
  Client::Send<CS_PacketHongbaoSendReq>([&](auto& request) {
    request.mcash = mcash;
    request.cnt = cnt;
  });
}

// First runs `_hongbaotimelen` seconds after the request. While the packet is unanswered and an
// answer may still come, it looks again every half second. A packet that was accepted but not
// followed by a list becomes idle at the first look.
void HongBaoMgr::ResetHongBaoMsgTag(Args pars) {
  SCRIPTED(HongBaoMgr, ResetHongBaoMsgTag, pars);
  constexpr float kBetweenLooks = 0.5f;
  if (_hongbaostep == kAsked && Answers::MayStillCome(askedAt))
    return TimerManager::Instance().AddTimer(kBetweenLooks, {this, &HongBaoMgr::ResetHongBaoMsgTag});
  _hongbaostep = kIdle;
}

void HongBaoMgr::ResetStep() {
  TimerManager::Instance().DelTimer({this, &HongBaoMgr::ResetHongBaoMsgTag});
  _hongbaostep = kIdle;
}

void HongBaoMgr::onHongBaoSendRes(const Bytes& stream) {
  SCRIPTED(HongBaoMgr, onHongBaoSendRes, stream);
  constexpr int kSent = 2391, kNeedsCharm = 4299;
  auto answer = Message::Read<CS_PacketHongbaoSendRes>(stream);
  // The notice is news about a packet, not the answer to the player's request, so it must not end
  // the wait.
  if (answer->res != ret_error_code::ERROR_HONGBAO_SEND_NOTICE) handedOut.End();
  switch (answer->res) {
    case ret_error_code::ERROR_NONE:
      TopUI::Instance().ShowTip(kSent);
      AliCollection::consumeCoins(kHandedOut, kCoin, answer->mcash);
      // Lasts until the next list arrives or the timer fires, whichever is first.
      _hongbaostep = kAccepted;
      break;
    case ret_error_code::ERROR_HONGBAO_SEND_NOTICE:
      HongBaoInfoReq();
      break;
    case ret_error_code::ERROR_HONGBAO_SEND_NO_CHARM:
      ResetStep();
      TopUI::Instance().ShowTip(Format(Helper::GetLanguage(kNeedsCharm), answer->charmlevel));
      break;
    default:
      Helper::CheckServerErrorCode(answer->res);
      // Returns to idle at once after a refusal, without waiting for the timer.
      ResetStep();
  }
}
