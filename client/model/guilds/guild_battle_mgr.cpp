/*
 * Connects the guild battles with the server and the windows: it registers for the answers, sends
 * the requests and passes calendar and ranking questions to GuildBattles. The constructor
 * subscribes the handlers, two of which deal with recorded runs and live in battle_runs.cpp.
 * OpenSofaDlg and onBattleRankInfoRes work as a pair through _opensofadlgtag, as the window needs
 * data from the answer.
 */
#include "client/model/guilds/guild_battle_mgr.hpp"

#include "client/core/helper.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/guild_battles.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/base/calendar.hpp"
#include "engine/base/nested_names.hpp"

using BattlePlan = GuildBattleMgr::BattlePlan;

CLASS(GuildBattleMgr, LuaObjectBase);
FIELDS(GuildBattleMgr, _roomInfos, _gameRecorders, _battletime, _deluserinfos, _notesslot, UpRecordFinish,
       _upfileres, _maxwaitupfiletime, _batsongid, _opensofadlgtag);
RECORD(BattlePlan);
FIELDS(BattlePlan, step, stependtime, battlebegin, battleend);
NAMES_OF(GuildBattles::Step, Prepare, Signup, Sleep, Battle, BattleReview);

using namespace Qm;

GuildBattleMgr::GuildBattleMgr() {
  Listen<CS_PacketBattleUploadFileRes>({this, &GuildBattleMgr::onBattleUpLoadFileRes});
  Listen<CS_PacketBattleReplayRes>({this, &GuildBattleMgr::onBattleFileDownRes});
  Listen<CS_PacketBattleRankInfoRes>({this, &GuildBattleMgr::onBattleRankInfoRes});
  Listen<CS_PacketBattleModifyMemberRes>([](const Bytes& ms) {  // the request's window has closed by now
    Helper::CheckServerErrorCode(Message::Read<CS_PacketBattleModifyMemberRes>(ms)->res);
  });
}

std::int64_t GuildBattleMgr::GetCurDateTime() {
  SCRIPTED(GuildBattleMgr, GetCurDateTime);
  const std::int64_t now = Client::Instance().ServerTime();
  // Date takes milliseconds, while the server's time and the value returned here are in seconds.
  LogInfo(Date::Local(now * 1000).Text("yyyy-MM-dd HH:mm:ss"));
  return now;
}

Held<BattlePlan> GuildBattleMgr::GetNextBattlePlan() {
  SCRIPTED(GuildBattleMgr, GetNextBattlePlan);
  // PlanAt gets the time, the clocks and a lookup for settings as arguments, so the calendar
  // itself needs neither the client nor the configuration.
  const auto now = GuildBattles::PlanAt(GetCurDateTime(), Client::Instance().Clocks(),
                                        [](const std::string& key) { return Helper::GetGlobalConfig(key); });
  auto plan = std::make_shared<BattlePlan>();
  plan->step = now.step;
  plan->stependtime = now.stepEnds;
  plan->battlebegin = now.begins;
  plan->battleend = now.ends;
  return plan;
}

void GuildBattleMgr::SendSignInfoReq() {
  SCRIPTED(GuildBattleMgr, SendSignInfoReq);
  Client::Send<CS_PacketBattleSignInfoReq>();
}

void GuildBattleMgr::SendSongInfoReq() {
  SCRIPTED(GuildBattleMgr, SendSongInfoReq);
  Client::Send<CS_PacketBattleSongInfoReq>();
}

GuildBattleMgr::Runs GuildBattleMgr::GetSortUserSongInfo(Runs indata, int songid) {
  SCRIPTED(GuildBattleMgr, GetSortUserSongInfo, indata, songid);
  return GuildBattles::BestRuns(indata, songid);
}

int GuildBattleMgr::GetBattleRankScore(int rank) {
  SCRIPTED(GuildBattleMgr, GetBattleRankScore, rank);
  constexpr int kPaidPlaces = 5;
  // Rank 1 reads the setting FAMILY_MATCH_SONG_SCORES1 and rank 5 the one ending in 5; rank 0 or 6
  // scores nothing and looks up no setting.
  if (rank < 1 || rank > kPaidPlaces) return 0;
  return Helper::GetGlobalConfig(Format("FAMILY_MATCH_SONG_SCORES{0}", rank));
}

void GuildBattleMgr::OpenSofaDlg() {
  SCRIPTED(GuildBattleMgr, OpenSofaDlg);
  // Marks the coming answer as meant for this window, since the ranking window uses the same
  // message.
  _opensofadlgtag = true;
  Client::Send<CS_PacketBattleRankInfoReq>();
}

void GuildBattleMgr::onBattleRankInfoRes(const Bytes& ms) {
  SCRIPTED(GuildBattleMgr, onBattleRankInfoRes, ms);
  // Clears the mark as it reads it, so one request opens the window once and later rankings pass
  // by.
  if (!std::exchange(_opensofadlgtag, false)) return;  // requested by the ranking window
  const auto answer = Message::Read<CS_PacketBattleRankInfoRes>(ms);
  // Without a ranked guild the window gets a single 0; otherwise it gets the number and name of
  // the first guild in the answer.
  if (answer->guildinfo.empty()) {
    UIManager::OpenWindow("GuildBattleSofaWindow", {0});
  } else {
    auto& first = *answer->guildinfo[0];
    UIManager::OpenWindow("GuildBattleSofaWindow", {first.guildid, first.name, 0});
  }
}
