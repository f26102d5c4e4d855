/*
 * Works out whether the seven-day event has ended and whether a reward waits, and turns running
 * recharge totals into single top-up amounts. JudgeReward matches the configured tasks with the
 * server's parallel lists and sets both flags afresh. onRechargeInfoRes compares each total with
 * the one before, so the first total after a reset only sets the starting point.
 */
#include "client/model/tasks/seven_bat_mgr.hpp"

#include "client/config/data_manager.hpp"
#include "client/config/rows/events.hpp"
#include "client/model/pay/wait_pays_notify.hpp"
#include "client/protocol/messages/rewards.hpp"

CLASS(SevenBatMgr, LuaObjectBase);
FIELDS(SevenBatMgr, extday, _isTimeOut, _hasReward, _lastrecharge);
METHODS(SevenBatMgr, IsTimeOut, SetIsTimeOut, HasReward, SetHasReward);

using namespace Qm;

SevenBatMgr::SevenBatMgr() {
  Listen(MH_RESET, MA_RESET, {this, &SevenBatMgr::AppReset});
  Listen<CS_PacketRechargeInfoRes>({this, &SevenBatMgr::onRechargeInfoRes});
}

void SevenBatMgr::JudgeReward(std::shared_ptr<CS_PacketSevenDayInfoRes> res) {
  SCRIPTED(SevenBatMgr, JudgeReward, res);
  _hasReward = false;
  int lastDay = 0;
  for (auto [id, task] : DataManager::Instance()._SevenDaysDatas->GetUnits()) {
    lastDay = std::max(lastDay, task->day);
    // A task absent from the answer gets the index taskid.size(), which the bounds test below
    // rejects.
    const auto i =
        static_cast<std::size_t>(std::ranges::find(res->taskid, task->taskid) - res->taskid.begin());
    if (i < std::min({res->taskid.size(), res->process.size(), res->got.size()}) &&
        task->day <= res->createday && res->process[i] >= task->goal && !res->got[i])
      _hasReward = true;
  }
  // With 7 as the last task day and extday 1, day 8 is still in time and day 9 is over.
  _isTimeOut = lastDay + extday < res->createday;
  if (_isTimeOut) _hasReward = false;
}

void SevenBatMgr::AppReset(Args pars) {
  SCRIPTED(SevenBatMgr, AppReset, pars);
  _isTimeOut = _hasReward = false;
  _lastrecharge = kUnknown;
}

void SevenBatMgr::onRechargeInfoRes(const Bytes& ms) {
  SCRIPTED(SevenBatMgr, onRechargeInfoRes, ms);
  constexpr int kTenths = 10;
  const int total = Message::Read<CS_PacketRechargeInfoRes>(ms)->recharge;
  const int before = std::exchange(_lastrecharge, total);
  // Going from 100 to 160 reports 6; an equal or lower total reports nothing.
  if (before != kUnknown && total > before)
    WaitPaysNotifyMgr::Instance().NewReChargeReach(ClampToInt((std::int64_t{total} - before) / kTenths));
}
