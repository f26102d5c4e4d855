/*
 * Shows the battle between the player's guild and its rival: both totals, and a row for each song
 * with its points and the buttons to dance it. Opening the window sends two requests; the sign-up
 * answer sets the step of the week and its countdown, and the song answer fills totals and rows.
 * The handlers keep what they learn in _signInfo, _GuildBattlePlan and _songInfo, and the score
 * and song methods read _songInfo untested, so they may run only after it has arrived. _battag
 * decides whether a song answer refreshes the window or goes on with starting a run.
 */
#include "client/guilds/battle/battle_detail_window.hpp"

#include "client/config/data_manager.hpp"
#include "client/core/helper.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/guilds/guild_cells.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/guilds/guild_texts.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/pieces/song_cover.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"

using namespace Qm;
using BattleParts::Write;

CLASS(GuildBattleBatDetailWindow, UIWindow);
FIELDS(GuildBattleBatDetailWindow, _leftIconTex, _leftNameLab, _leftScoreLab, _leftWinSp, _leftFailSp,
       _leftPingSp, _rightIconTex, _rightNameLab, _rightScoreLab, _rightWinSp, _rightFailSp, _rightPingSp,
       _scrollview, _tableUISet, _battimetip, _battimeLab, _batlasttimeLab, _battimetip2, _signInfo,
       _songInfo, _GuildBattlePlan, _guildbattleticks, _uplist, _batsongid, _battag, _lastLeftEff,
       _lastRightEff);
// These three are empty until the first answers arrive. The sign-up handler sets _signInfo and
// _GuildBattlePlan together, the song handler sets _songInfo.
MAY_BE_NONE(GuildBattleBatDetailWindow, _signInfo);
MAY_BE_NONE(GuildBattleBatDetailWindow, _songInfo);
MAY_BE_NONE(GuildBattleBatDetailWindow, _GuildBattlePlan);

namespace {

// Text ids. kModes is a base to which the mode is added: mode 3 has text 8003.
enum Language {
  kNoRival = 4273,
  kHiddenSong = 4274,
  kNothingToTell = 4284,
  kBattleEnds = 4293,
  kReviewEnds = 4322,
  kModes = 8000
};
// The last two digits of a song's gamemode give the mode used here, so 203 is treated as mode 3.
constexpr int kModesInFamily = 100;
const std::string kTitle = "mask/cc/title/", kArena = "DanceGameArenaStageWindow";

int Self() { return RoleManager::Instance().UID(); }
int OwnGuildId() { return GuildManager::Instance().SelfGuildId; }
int Number(const char* key) { return Helper::GetGlobalConfig(key); }

}  // namespace

void GuildBattleBatDetailWindow::OnInit() {
  SCRIPTED(GuildBattleBatDetailWindow, OnInit);
  Listen<CS_PacketBattleSongInfoRes>({this, &GuildBattleBatDetailWindow::onGuildBattleSongInfoRes});
  Listen<CS_PacketBattleSignInfoRes>({this, &GuildBattleBatDetailWindow::onGuildBattleSignInfoRes});
  Listen<CS_PacketBattleBuyTimesRes>({this, &GuildBattleBatDetailWindow::onGuildBattleBuyTimesRes});
  Listen<CS_PacketBattleReplayRes>({this, &GuildBattleBatDetailWindow::onBattleFileDownRes});
  Listen<CS_PacketRoomSlotlistRes>({this, &GuildBattleBatDetailWindow::GetRoomSlotlistRes});
  Listen<CS_PacketRoomCreateRes>({this, &GuildBattleBatDetailWindow::OnRoomCreateRes});
  Listen<CS_PacketGameStartRes>({this, &GuildBattleBatDetailWindow::OnGameStartRes});
  Listen(MH_Reconnect, MA_Refresh, {this, &GuildBattleBatDetailWindow::OnReconnect});
}

void GuildBattleBatDetailWindow::OnOpen(Args pars) {
  SCRIPTED(GuildBattleBatDetailWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  TopUI::Instance().HideAll();
  StartUpdate();
  // Both sides use the same node names after their prefix, such as "mask/cc/title/leftscore1". The
  // endings score1, score2 and score3 are the marks for won, lost and drawn.
  auto side = [this](const std::string& name, auto& icon, auto& label, auto& score, auto& win, auto& fail,
                     auto& draw) {
    icon = GetChildComponent<Image>(kTitle + name + "icon");
    label = GetChildComponent<Label>(kTitle + name + "name");
    score = GetChildComponent<Label>(kTitle + name + "score");
    win = GetChildComponent<Sprite>(kTitle + name + "score1");
    fail = GetChildComponent<Sprite>(kTitle + name + "score2");
    draw = GetChildComponent<Sprite>(kTitle + name + "score3");
  };
  side("left", _leftIconTex, _leftNameLab, _leftScoreLab, _leftWinSp, _leftFailSp, _leftPingSp);
  side("right", _rightIconTex, _rightNameLab, _rightScoreLab, _rightWinSp, _rightFailSp, _rightPingSp);
  _scrollview = GetChildComponent<ScrollView>("mask/cc/Scroll View");
  _battimetip = GetChild("mask/cc/battimetip");
  _battimeLab = GetChildComponent<Label>("mask/cc/battimetip/battime");
  _batlasttimeLab = GetChildComponent<Label>("mask/cc/tiplab");
  _battimetip2 = GetChild("mask/cc/battimetip2");
  // Made on the first opening and kept for later ones. It calls setCell for its rows.
  if (!_tableUISet)
    _tableUISet = std::make_shared<TableUISet>(
        GetChild("mask/cc/Scroll View/Grid"),
        TableUISet::FillCellCallback(this, &GuildBattleBatDetailWindow::setCell));
  // Clears the rows of an earlier opening until the new song answer arrives.
  _tableUISet->setData(0);
  _batlasttimeLab->SetText("");
  _battimetip->SetActive(false);
  _battimetip2->SetActive(false);

  OnTap("mask/TopLeft/ButtonBack", [] { UIManager::OpenWindow(kArena); });
  OnTap("mask/rt/btnbisgz", [] { BattleParts::OpenRules(); });
  OnTap("mask/rt/btnjapm", [] { GuildBattleMgr::Instance().OpenSofaDlg(); });
  const auto showScores = [this] {
    // Before the first song answer there are no scores to hand over, so the button does nothing.
    if (_songInfo)
      UIManager::OpenWindow("GuildBattleSingleScore",
                            {std::shared_ptr<CS_PacketBattleSongInfoRes>(_songInfo)});
  };
  OnTap("mask/rt/btncsdf", {this, showScores});
  _battag = false;  // a late answer must not start a run now
  RequestUpdates();
}

// Sign-up goes first: the song rows and outcome marks depend on the step and on who was chosen,
// and the sign-up handler does not redraw them.
void GuildBattleBatDetailWindow::RequestUpdates() {
  GuildBattleMgr::Instance().SendSignInfoReq();
  GuildBattleMgr::Instance().SendSongInfoReq();
}

void GuildBattleBatDetailWindow::OnClose() {
  SCRIPTED(GuildBattleBatDetailWindow, OnClose);
  _guildbattleticks.clear();         // a timer would pull the player off the stage
  if (!waitsForRoom) CancelStart();  // the battle ended, or the player went elsewhere
  UIWindow::OnClose();
}

bool GuildBattleBatDetailWindow::OnUpdate(float seconds) {
  SCRIPTED(GuildBattleBatDetailWindow, OnUpdate, seconds);
  // Works on a copy because a tick that runs out opens another window, and OnClose then clears
  // _guildbattleticks, which would break a loop over that list. The copy also keeps the running
  // tick alive.
  _uplist = _guildbattleticks;
  for (auto& tick : _uplist) tick->update();
  return false;
}

// The current step of the week, and its remaining time

bool GuildBattleBatDetailWindow::IsReviewPhase() const {
  return _GuildBattlePlan && _GuildBattlePlan->step == GuildBattles::Step::BattleReview;
}

// The player must be in the sign-up list and have issigned set. Missing data and a missing entry
// both count as not chosen.
bool GuildBattleBatDetailWindow::IsChosenToDance() const {
  if (!_signInfo) return false;
  const auto me = std::ranges::find(_signInfo->userinfo, Self(), &GuildBattleSignedUser::usersn);
  return me != _signInfo->userinfo.end() && (*me)->issigned;
}

void GuildBattleBatDetailWindow::onGuildBattleSignInfoRes(const Bytes& ms) {
  SCRIPTED(GuildBattleBatDetailWindow, onGuildBattleSignInfoRes, ms);
  if (!IsOpen()) return;  // answer for another window
  using enum GuildBattles::Step;
  _signInfo = Message::Read<CS_PacketBattleSignInfoRes>(ms);
  // Each sign-up answer starts a new timer, so the old one goes first; otherwise several would run
  // side by side.
  _guildbattleticks.clear();
  _GuildBattlePlan = GuildBattleMgr::Instance().GetNextBattlePlan();
  const auto step = _GuildBattlePlan->step;
  LogInfo(Format("battle step {0}", static_cast<int>(step)));
  const bool isOn = step == Battle || step == BattleReview;
  // One second is added so that the timer runs out just after the step does: with 60 seconds left
  // it is given 61. Outside the two battle steps it is given 0, as there is nothing to wait for.
  const int left =
      isOn ? static_cast<int>(_GuildBattlePlan->stependtime - GuildBattleMgr::Instance().GetCurDateTime()) + 1
           : 0;
  if (isOn)
    BattleParts::CountDown(_batlasttimeLab, _GuildBattlePlan->stependtime,
                           Helper::GetLanguage(IsReviewPhase() ? kReviewEnds : kBattleEnds));
  // When the time is up, the player is taken back to the arena. The callback holds the step by
  // value and needs nothing from this window.
  _guildbattleticks.push_back(std::make_shared<Tick>(
      static_cast<float>(left),
      [step] {
        LogInfo(step == BattleReview ? "Prepare End" : "Battle End");
        UIManager::OpenWindow(kArena);
      },
      1));
  // During the battle exactly one of the two tips shows, depending on whether the player was
  // chosen. In other steps both are hidden.
  _battimetip->SetActive(step == Battle && IsChosenToDance());
  _battimetip2->SetActive(step == Battle && !IsChosenToDance());
}

// Both guilds

int GuildBattleBatDetailWindow::GetRedTeam() {
  // The guild with the smaller id is red and stands on the left, so members of both guilds see the
  // same sides. With ids 12 and 30, red is 12 for everyone.
  SCRIPTED(GuildBattleBatDetailWindow, GetRedTeam);
  return std::min(OwnGuildId(), _songInfo->guildid);
}

int GuildBattleBatDetailWindow::GetBlueTeam() {
  // The larger id, by the same rule; it stands on the right.
  SCRIPTED(GuildBattleBatDetailWindow, GetBlueTeam);
  return std::max(OwnGuildId(), _songInfo->guildid);
}

void GuildBattleBatDetailWindow::onGuildBattleSongInfoRes(const Bytes& ms) {
  SCRIPTED(GuildBattleBatDetailWindow, onGuildBattleSongInfoRes, ms);
  const auto answer = Message::Read<CS_PacketBattleSongInfoRes>(ms);
  // The flag is cleared before any return, so one request to start leads to one attempt at most,
  // even if the answer is an error.
  const bool starts = std::exchange(_battag, false);
  if (!Helper::CheckServerErrorCode(answer->res)) return starts ? CancelStart() : void();
  if (!IsOpen()) return;
  // When a run is starting, only the list of runs is passed on. _songInfo and the display stay as
  // they are.
  if (starts) return FetchRuns(answer->usersonginfo);
  // No rival id means no battle to show, and the player returns to the arena with a reason. A
  // missing guild must be tested first, since an own id of 0 would also be absent from the sign-up
  // list and give the wrong reason.
  if (!answer->guildid) {
    if (!OwnGuildId())  // kicked during the dance
      TopUI::Instance().ShowTip(Texts::kNoGuild);
    else if (_signInfo &&
             !std::ranges::count(_signInfo->guildinfo, OwnGuildId(), &GuildBattleSignedGuild::guildid))
      Helper::CheckServerErrorCode(ret_error_code::ERROR_GUILD_BATTLE_MODIFY_MEMBER_NOSIGNED);
    else
      TopUI::Instance().ShowTip(kNoRival);
    return void(UIManager::OpenWindow(kArena));
  }
  // Must be set before the table is filled, because setCell and the counts below read it.
  _songInfo = answer;
  _tableUISet->setData(static_cast<int>(answer->songinfo.size()));
  _scrollview->ResetPosition();
  const int songs = GetMineTotalBatTime();
  // Shows songs left out of the limit, never below 0. With a limit of 3 and one song danced it
  // reads 2/3, however often that song was repeated.
  _battimeLab->SetText(Format("{0}/{1}", std::max(songs - GetMineBatTime(), 0), songs));
  ShowSide(true);
  ShowSide(false);
  ShowOutcomeMarks();
}

// The left side is red. Name and badge of the own guild come from GuildManager, those of the rival
// from the song answer.
void GuildBattleBatDetailWindow::ShowSide(bool isLeft) {
  const int guild = isLeft ? GetRedTeam() : GetBlueTeam();
  const bool isOwn = guild == OwnGuildId();
  auto& own = GuildManager::Instance().MyGuild();
  const int badge = isOwn ? own.icon : _songInfo->guildicon;
  auto& icon = isLeft ? _leftIconTex : _rightIconTex;
  auto& effect = isLeft ? _lastLeftEff : _lastRightEff;
  (isLeft ? _leftNameLab : _rightNameLab)->SetText(isOwn ? own.name : _songInfo->guildname);
  (isLeft ? _leftScoreLab : _rightScoreLab)->SetText(std::to_string(GetSongBattleScore(guild)));
  GuildEmblem::Show(icon.get(), badge);
  ::Destroy(effect.get());
  // Cleared before the return below, so that the member does not keep a destroyed node when the
  // new badge has no effect.
  effect = nullptr;
  auto& rows = *DataManager::Instance()._guildBadgeDatas;
  // A badge without a row is treated like one without an effect.
  const int shine = rows.ContainsKey(badge) ? rows.GetUnit(badge)->uieffect : 0;
  if (shine < 1) return;
  effect = PrefabManager::CreateEmptyObject("SoundEffect", icon->node, true);
  effect->name = Format("eff_{0}", shine);
  auto* target = effect->Add<EffectTarget>();
  target->setEffectId(shine);
  target->ShowEffect(0);
}

// Compares red with blue: 120 to 90 gives a lead of 30, so the left side shows won and the right
// side lost. Outside the review all six marks are switched off.
void GuildBattleBatDetailWindow::ShowOutcomeMarks() {
  const int lead = GetSongBattleScore(GetRedTeam()) - GetSongBattleScore(GetBlueTeam());
  auto show = [&](auto& mark, bool fits) { mark->node->SetActive(IsReviewPhase() && fits); };
  show(_leftWinSp, lead > 0);
  show(_rightFailSp, lead > 0);
  show(_leftFailSp, lead < 0);
  show(_rightWinSp, lead < 0);
  show(_leftPingSp, lead == 0);
  show(_rightPingSp, lead == 0);
}

// Adds up the points a guild earned on one song. Places are counted over the runs of both guilds:
// if the guild holds places 1 and 3, it gets the points for those two.
int GuildBattleBatDetailWindow::GetSongBattleScore(int guildid, int songid) {
  SCRIPTED(GuildBattleBatDetailWindow, GetSongBattleScore, guildid, songid);
  int points = 0, place = 0;
  for (auto& run : GuildBattleMgr::Instance().GetSortUserSongInfo(_songInfo->usersonginfo, songid)) {
    // Counted before the test, so a rival's run or an incomplete one still takes its place and the
    // runs behind it don't move up.
    ++place;
    if (run->guildid == guildid && run->iscomplete)
      points += GuildBattleMgr::Instance().GetBattleRankScore(place);
  }
  return points;
}

// Sums over the songs of the battle, so a run on a song outside that list adds nothing.
int GuildBattleBatDetailWindow::GetSongBattleScore(int guildid) {
  SCRIPTED(GuildBattleBatDetailWindow, GetSongBattleScore, guildid);
  int points = 0;
  for (auto& song : _songInfo->songinfo) points += GetSongBattleScore(guildid, song->id);
  return points;
}

// The songs

int GuildBattleBatDetailWindow::GetSongState(int songid) {
  // Returns 1 if nobody has danced the song, 2 if only the rival has, and 3 once the own guild
  // has. Taking the maximum makes the order of the runs irrelevant.
  SCRIPTED(GuildBattleBatDetailWindow, GetSongState, songid);
  int state = 1;
  for (auto& run : _songInfo->usersonginfo)
    if (run->id == songid) state = std::max(state, run->guildid == OwnGuildId() ? 3 : 2);
  return state;
}

// Counts different songs, not runs: the set keeps a repeated song from using up the player's limit
// twice.
int GuildBattleBatDetailWindow::GetMineBatTime() {
  SCRIPTED(GuildBattleBatDetailWindow, GetMineBatTime);
  std::set<int> songs;
  for (auto& run : _songInfo->usersonginfo)
    if (run->usersn == Self()) songs.insert(run->id);
  return static_cast<int>(songs.size());
}

int GuildBattleBatDetailWindow::GetMineTotalBatTime() {
  SCRIPTED(GuildBattleBatDetailWindow, GetMineTotalBatTime);
  return Number("FAMILY_MATCH_CHALLENGE_NUM");
}

// Tells what the player may do with a song: one of the named states, or the number of repeats
// still for sale, where 0 means none.
int GuildBattleBatDetailWindow::GetMineSongState(int songid) {
  SCRIPTED(GuildBattleBatDetailWindow, GetMineSongState, songid);
  if (!IsChosenToDance()) return kNotChosen;
  int bought = 0;
  // The two lists belong together by index, so the search stops at the end of the shorter one. A
  // song that isn't listed has no bought repeats.
  for (std::size_t i = 0; i < std::min(_songInfo->musicuid.size(), _songInfo->buytimes.size()); ++i)
    if (_songInfo->musicuid[i] == songid) bought = _songInfo->buytimes[i];
  const int forSale = Number("FAMILY_MATCH_BUY_NUM");
  const auto runs = static_cast<int>(std::ranges::count_if(
      _songInfo->usersonginfo, [&](auto& run) { return run->usersn == Self() && run->id == songid; }));
  // A new song counts against the limit of songs; repeats further down do not.
  if (!runs) return GetMineBatTime() >= GetMineTotalBatTime() ? kNoSongLeft : kMayDance;
  // One run is free and each purchase adds one. With 1 bought, a second run is waiting after the
  // first; after two runs 2 < 2 fails and another must be bought.
  if (runs < bought + 1) return kRetryWaits;
  if (runs == 1) return forSale >= 1 ? kRetryForSale : std::max(forSale, 0);
  // All bought runs are used here. If 3 repeats can be bought and 2 runs were made, 3 + 1 - 2 = 2
  // are still for sale; a negative result becomes 0.
  return std::max(forSale + 1 - runs, 0);
}

// Fills one row from _songInfo and the player's state. It runs again after each refresh, so texts,
// visibility and click handlers are all set anew.
void GuildBattleBatDetailWindow::setCell(int slot, Node* row) {
  SCRIPTED(GuildBattleBatDetailWindow, setCell, slot, row);
  const Song song = _songInfo->songinfo.at(static_cast<std::size_t>(slot));
  const int mode = static_cast<int>(song->gamemode) % kModesInFamily;
  row->name = Format("song_{0}", slot);
  const auto data = GetSongState(song->id) == 3
                        ? MusicManager::Instance().GetDanceSongData(static_cast<std::uint32_t>(song->musicid))
                        : nullptr;  // hidden until a guild member has danced it
  constexpr const char* kColours[] = {"landi", "hongdi", "lvdi", "huangdi"};
  // Modes 1 to 4 pick their colour by mode - 1, so mode 3 gets "lvdi". Other modes and hidden
  // songs get the first colour, which keeps the index in range and the mode secret.
  row->Need("tt")->Need<Sprite>()->SetSprite(data && mode >= 1 && mode <= 4 ? kColours[mode - 1] : "landi");
  row->Need("icon")->Need<Image>()->SetTexture(SongCover::Of(data ? static_cast<int>(data->ID()) : 0));
  Write(row, "songname", data ? data->Name() : Helper::GetLanguage(kHiddenSong));
  Write(row, "mode", data ? Helper::GetLanguage(kModes + mode) : "??");
  Write(row, "lv",
        data ? Format("LV {0}", data->GetSongLevel(static_cast<GAMEMODE>(mode), song->diff)) : "LV ??");
  Write(row, "bpm", data ? Format("BPM {0}", data->BPM()) : "BPM ??");

  const int red = GetSongBattleScore(GetRedTeam(), song->id),
            blue = GetSongBattleScore(GetBlueTeam(), song->id);
  Write(row, "LeftScore", std::to_string(red));
  Write(row, "RightScore", std::to_string(blue));
  // Red's part of the points: 30 to 10 gives 0.75. Without any points the bar stands in the
  // middle, which also avoids a division by zero.
  row->Need("share")->Need<ProgressBar>()->SetValue(
      red + blue ? static_cast<float>(red) / static_cast<float>(red + blue) : 0.5f);
  Write(row, "rebat/cost", std::to_string(Number("FAMILY_FIGHT_AGAIN_MONEY")));

  const int state = GetMineSongState(song->id);
  // Nothing more to do on this song. It switches on the grey button and switches off the three for
  // dancing.
  const bool isOver = IsReviewPhase() || state == 0 || state == kNoSongLeft || state == kNotChosen;
  auto button = [&](const char* name, bool isShown, void (GuildBattleBatDetailWindow::*action)(Song)) {
    Node* node = row->Need(name);
    node->SetActive(isShown);
    // The handler keeps the song itself, not the slot, so a click acts on the song that was drawn
    // in this row.
    node->Need<Button>()->onClick.Set({this, [this, song, action] { (this->*action)(song); }});
  };
  row->Need("graybat")->SetActive(isOver);
  // The review, or not being chosen, reads as closed; a player who used up the songs or repeats
  // sees done.
  Write(row, "graybat/Label",
        Helper::GetLanguage(IsReviewPhase() || state == kNotChosen ? "battle_closed" : "battle_done"));
  button("detail", true, &GuildBattleBatDetailWindow::onXxClick);
  // At most one of these three shows: first run, a bought repeat that waits, or a repeat to buy.
  // The last takes every state left over, which includes a plain number of repeats for sale.
  button("bat", !isOver && state == kMayDance, &GuildBattleBatDetailWindow::onBatClick);
  button("rebat1", !isOver && state == kRetryWaits, &GuildBattleBatDetailWindow::onReBat1Click);
  button("rebat", !isOver && state != kMayDance && state != kRetryWaits,
         &GuildBattleBatDetailWindow::onReBatClick);
}

void GuildBattleBatDetailWindow::onXxClick(Song song) {
  SCRIPTED(GuildBattleBatDetailWindow, onXxClick, song);
  // Same rule as in setCell: a song whose name is hidden in the list does not give itself away
  // here either.
  if (GetSongState(song->id) != 3) return TopUI::Instance().ShowTip(kNothingToTell);
  const auto best = GuildBattleMgr::Instance().GetSortUserSongInfo(_songInfo->usersonginfo, song->id);
  // The last value tells whether the own guild is red, by the same order of ids as in GetRedTeam.
  UIManager::OpenWindow("GuildBattleSongDetailWindow", {song, best, OwnGuildId() < _songInfo->guildid});
}
