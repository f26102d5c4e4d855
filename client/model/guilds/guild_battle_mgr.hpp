#pragma once
#include "client/model/records/dance_recorder.hpp"
#include "client/net/ears.hpp"
#include "client/protocol/guild_battles.hpp"

class DanceGame;

// The guild battles: their calendar, the ranking of their runs, and the recorded runs that the player dances
// against. Only a run's recorded player counts: the first in its header.
class GuildBattleMgr : public Singleton<GuildBattleMgr>, public Ears {
 public:
  using BattleStep = GuildBattles::Step;
  using Runs = GuildBattles::Runs;
  using Results = std::vector<std::shared_ptr<Qm::PacketRecord>>;
  using Slots = std::vector<std::shared_ptr<Qm::PacketSlotUserInfo>>;

  class BattlePlan : public Object {  // times in seconds since 1970
   public:
    BattleStep step{};
    std::int64_t stependtime = 0, battlebegin = 0, battleend = 0;
  };

  GuildBattleMgr();

  std::int64_t GetCurDateTime();
  Held<BattlePlan> GetNextBattlePlan();
  void SendSignInfoReq();
  void SendSongInfoReq();
  Runs GetSortUserSongInfo(Runs indata, int songid);
  int GetBattleRankScore(int rank);  // rank counts from 1
  void OpenSofaDlg();                // opens once the ranking has arrived
  void onBattleRankInfoRes(const Bytes& ms);

  // Recorded runs: battle_runs.cpp
  void Clear();
  std::string PathOf(int usersn, int songid);  // path of a downloaded run
  void onBattleFileDownRes(const Bytes& ms);
  bool LoadRec(std::string file);
  Held<Qm::RoomInfoRecord> GetRoomInfo(ByteReader& stream);
  void AddHisRoleData(Slots& list);  // puts the opponents into the slots after the player's
  void DelHisRoleData(Slots& list);
  Held<Qm::DanceIntIntIntRecords> GetDanceIntIntIntRecords(float time);  // none: nothing is due
  Held<Qm::DanceIntIntRecords> GetDanceIntIntRecords(float time);
  void GetHisUserScore(DanceGame* game);  // implemented in client/guilds/battle
  float GetBattaleTime(int sn);
  int SortScoreRankFun(int sn1, int score1, int sn2, int score2);
  int SortScoreRankBySlotFun(int slot1, int score1, int slot2, int score2);
  void AddHisUserResult(Results& records);
  void DelHisUserResult(Results& records);

  // The player's own run
  bool SaveRec(std::string path);  // empty: under the usual name
  void UpRecord();
  void onBattleUpLoadFileRes(const Bytes& ms);
  void WaitShowResult();
  void ForceLeaveRoom();
  void LoadTmpData();

  std::vector<std::shared_ptr<Qm::RoomInfoRecord>> _roomInfos;  // per run, like the next two
  std::vector<std::shared_ptr<DanceRecorder>> _gameRecorders;
  std::vector<float> _battletime;
  Slots _deluserinfos;
  int _notesslot = 0;
  bool UpRecordFinish = false;
  int _upfileres = 0;  // reason of a failed upload
  int _maxwaitupfiletime = 20;
  int _batsongid = 0;
  bool _opensofadlgtag = false;

 private:
  std::vector<int> PlayersOfRuns() const;  // the player of each run
  void CheckUpload(Args);
  void OnNoAnswer(Args);
  void StopAwaitingUpload();
  void ShowResult();
  void OfferToLeave(const std::string& why);
};
