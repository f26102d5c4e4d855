#pragma once
#include "client/guilds/battle/battle_parts.hpp"
#include "client/model/guilds/guild_battle_mgr.hpp"
#include "client/protocol/messages/guild_battles.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/world/scene/effect_target.hpp"
#include "engine/base/held.hpp"

// The battle during its run and review: both guilds, their points per song, and the start of a run. Survives
// closing, since the round starts only after the room's slots have arrived.
class GuildBattleBatDetailWindow : public UIWindow {
 public:
  using Tick = BattleParts::Tick;
  using Song = std::shared_ptr<Qm::GuildBattleSongInfo>;

  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  bool OnUpdate(float seconds) override;

  void onGuildBattleSignInfoRes(const Bytes& ms);
  void onGuildBattleSongInfoRes(const Bytes& ms);
  void onGuildBattleBuyTimesRes(const Bytes& ms);
  void setCell(int slot, Node* row);
  int GetRedTeam();  // the guild with the lower id, on the left
  int GetBlueTeam();
  int GetSongState(int songid);  // danced by: 1 no one, 2 only the other guild, 3 the own guild
  int GetSongBattleScore(int guildid, int songid);
  int GetSongBattleScore(int guildid);
  int GetMineSongState(int songid);  // a SongState, or the number of retries for sale
  int GetMineBatTime();              // songs that the player has danced
  int GetMineTotalBatTime();         // songs that a player may dance
  void onXxClick(Song song);
  void onBatClick(Song song);
  void onReBatClick(Song song);
  void onReBat1Click(Song song);

  // Starting a run: run_start.cpp
  void onBattleFileDownRes(const Bytes& ms);
  void BeginGuildBattle();
  void GetRoomSlotlistRes(const Bytes& ms);
  void OnRoomCreateRes(const Bytes& ms);
  void OnGameStartRes(const Bytes& ms);
  void OnReconnect(Args news);
  static bool CreateRoom(const Qm::GuildBattleSongInfo& song);  // uses a random stage

  enum SongState { kRetryWaits = 96, kRetryForSale = 97, kMayDance = 98, kNoSongLeft = 99, kNotChosen = 100 };

  Ref<Image> _leftIconTex, _rightIconTex;
  Ref<Label> _leftNameLab, _leftScoreLab, _rightNameLab, _rightScoreLab, _battimeLab, _batlasttimeLab;
  Ref<Sprite> _leftWinSp, _leftFailSp, _leftPingSp, _rightWinSp, _rightFailSp, _rightPingSp;
  Ref<ScrollView> _scrollview;
  Held<TableUISet> _tableUISet;
  Ref<Node> _battimetip, _battimetip2, _lastLeftEff, _lastRightEff;
  Held<Qm::CS_PacketBattleSignInfoRes> _signInfo;
  Held<Qm::CS_PacketBattleSongInfoRes> _songInfo;
  Held<GuildBattleMgr::BattlePlan> _GuildBattlePlan;
  std::vector<std::shared_ptr<Tick>> _guildbattleticks, _uplist;
  int _batsongid = 0;
  bool _battag = false;  // the next song information starts a run

 private:
  bool IsReviewPhase() const;
  bool IsChosenToDance() const;
  void ShowSide(bool isLeft);
  void ShowOutcomeMarks();
  bool StartPreparing(const Song& song);  // false if busy, or for an unknown song
  void FetchRuns(const GuildBattles::Runs& runs);
  void CancelStart();  // also closes GuildBattleMaskWindow
  void RequestUpdates();
  void OnTimeout(Args);
  std::vector<int> awaited;   // players whose runs are pending
  bool waitsForRoom = false;  // the next slot list is the battle room's
};
