#pragma once
#include "client/guilds/battle/battle_parts.hpp"
#include "client/model/guilds/guild_battle_mgr.hpp"
#include "client/protocol/messages/guild_battles.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/world/scene/effect_target.hpp"
#include "engine/base/held.hpp"

// The battle while it runs and is reviewed: both guilds, their points on each song, and the way into a run.
// It is kept when it closes, since the round starts when the room's slots have come.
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
  int GetRedTeam();  // the guild with the lower number stands on the left
  int GetBlueTeam();
  int GetSongState(int songid);  // 1 nobody has danced it, 2 only the others have, 3 the own guild has
  int GetSongBattleScore(int guildid, int songid);
  int GetSongBattleScore(int guildid);
  int GetMineSongState(int songid);  // a SongState, or how many retries are still for sale
  int GetMineBatTime();              // songs that the player has danced
  int GetMineTotalBatTime();         // and may dance
  void onXxClick(Song song);
  void onBatClick(Song song);
  void onReBatClick(Song song);
  void onReBat1Click(Song song);

  // The way into a run: run_start.cpp
  void onBattleFileDownRes(const Bytes& ms);
  void BeginGuildBattle();
  void GetRoomSlotlistRes(const Bytes& ms);
  void OnRoomCreateRes(const Bytes& ms);
  void OnGameStartRes(const Bytes& ms);
  void OnReconnect(Args news);
  static bool CreateRoom(const Qm::GuildBattleSongInfo& song);  // on a stage drawn by chance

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
  bool IsReview() const;
  bool IsSigned() const;
  void ShowSide(bool isLeft);
  void ShowMarks();
  bool Prepares(const Song& song);  // false when another run is being prepared
  void FetchRuns(const GuildBattles::Runs& runs);
  void StopStart();  // and the mask with it
  void AskForNews();
  void OnPatienceOver(Args);
  std::vector<int> awaited;   // whose runs are still on their way
  bool waitsForRoom = false;  // the next list of slots is that of the battle's room
};
