/*
 * Shows how a ladder fight ended, counting scores and points to their final values, and then
 * leaves the room. OnOpen takes the round's records, and InitLabel matches them to the two
 * fighters kept by LadderMgr. Clip events start the counts in onAnimFinish, and each count ends in
 * LabScrollEnd, which reveals the verdict once the scores are done. Sharing jumps straight to the
 * final state, and a countdown acts as the OK button if nobody presses it. The reward window at
 * the end sizes its cells, clears cached images and closes.
 */
#include "client/rooms/ladder/fight_result.hpp"

#include "client/core/helper.hpp"
#include "client/core/local_texture_cache.hpp"
#include "client/core/timer_manager.hpp"
#include "client/model/guide/guide_manager.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/rooms/room_texts.hpp"
#include "client/rooms/ladder/fight_parts.hpp"
#include "client/rooms/ladder/game_badge_cell.hpp"
#include "client/rooms/result/shown_round.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/animation/animator.hpp"
#include "engine/animation/clip_player.hpp"
#include "engine/base/time.hpp"

using Qm::UIManager;

CLASS(DanceGame1v1ResultWindow, UIWindow);
FIELDS(DanceGame1v1ResultWindow, _results, _leftdata, _rightdata, _minedata, _leftPacketRecord,
       _rightPacketRecord, _minePacketRecord, _leftescape, _rightescape, _mineID, _autoclosesec,
       _scoreScrollStep, _curroom, _btncloseclick);
CLASS(DanceGame1v1FightRankReward, UIWindow);
FIELDS(DanceGame1v1FightRankReward, _rewardLab, _tableview, _topcell, _elementcell);

namespace {

constexpr int kOpeningSound = 2040, kCountSound = 2041;
constexpr int kWalkSteps = 100;
constexpr float kStepsPerSecond = 60;  // independent of the frame rate, to end before the window
constexpr float kUntilTheShake = 0.6333333f;

bool IsReplay() { return GameRecordManager::Instance().IsReplay(); }
// These are the points from before the fight. A record's ladderpoint is the change the fight
// brought, so the new total is the sum of both.
int LadderPointsOf(const Held<Qm::PacketSlotUserInfo>& fighter) { return fighter->baseinfo->ladderpoint; }

}  // namespace

void DanceGame1v1ResultWindow::OnInit() {
  SCRIPTED(DanceGame1v1ResultWindow, OnInit);
  Listen(MH_Ladder, MA_LadderAnim, {this, &DanceGame1v1ResultWindow::onAnimFinish});
}

void DanceGame1v1ResultWindow::OnDestroy() {
  SCRIPTED(DanceGame1v1ResultWindow, OnDestroy);
  StopListening();
}

void DanceGame1v1ResultWindow::OnOpen(Args pars) {
  SCRIPTED(DanceGame1v1ResultWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  const bool hasRecords = pars.size() > 0 && pars[0].Is<std::vector<Record>>();
  _results = hasRecords ? pars.Get<std::vector<Record>>(0) : std::vector<Record>();
  _btncloseclick = hasCounted = false;
  _scoreScrollStep = 0;
  _mineID = ShownRound::Self();
  _curroom = ShownRound::GetRoom();
  points = GetChildComponent<Label>("up/top/totalscore");
  change = GetChildComponent<Label>("up/top/score");
  leftScore = GetChildComponent<Label>("middle/left/Label");
  rightScore = GetChildComponent<Label>("middle/right/Label");
  OnTap("down/bottom/ButtonOK", {this, &DanceGame1v1ResultWindow::onOKClick});
  OnTap("down/bottom/ButtonSave", {this, &DanceGame1v1ResultWindow::onSaveClick});
  OnTap("down/bottom/ButtonShare", {this, &DanceGame1v1ResultWindow::OnClickShare});
  GetChild("down/bottom/ButtonShare")->SetActive(!IsReplay() && _curroom && _curroom->PlayerInSofa(_mineID));
  GetChild("down/leftresult")->SetActive(false);
  GetChild("down/rightresult")->SetActive(false);

  InitLabel();
  SoundController::Instance->PlaySoundEffect(kOpeningSound);
  AliCollection::Instance().Pop("dancegame");
  // InitLabel has to run first, as it sets the records. It returns early when a fighter's data is
  // missing, which the null check covers.
  const bool hasDanced = _minePacketRecord && (_leftPacketRecord->score > 0 || _rightPacketRecord->score > 0);
  GetChild("down/bottom/ButtonSave")->SetActive(!IsReplay() && hasDanced);
}

void DanceGame1v1ResultWindow::OnClose() {
  SCRIPTED(DanceGame1v1ResultWindow, OnClose);
  ShownRound::EndLesson();
  UIWindow::OnClose();
}

// InitLabel calls this twice: first to see who has no record, then to pick up the empty ones from
// CheckRecordData. If a user has several records, the last one counts.
void DanceGame1v1ResultWindow::FindRecords() {
  _leftPacketRecord = _rightPacketRecord = nullptr;
  for (auto& record : _results) {
    if (record->usersn == _leftdata->baseinfo->usersn) _leftPacketRecord = record;
    if (record->usersn == _rightdata->baseinfo->usersn) _rightPacketRecord = record;
  }
  _minePacketRecord = _minedata == _leftdata ? _leftPacketRecord : _rightPacketRecord;
}

// Adds an empty record for each fighter without one.
void DanceGame1v1ResultWindow::CheckRecordData() {
  SCRIPTED(DanceGame1v1ResultWindow, CheckRecordData);
  for (auto& fighter : {_leftdata, _rightdata})
    if (!std::ranges::count(_results, fighter->baseinfo->usersn, &Qm::PacketRecord::usersn))
      _results.emplace_back(std::make_shared<Qm::PacketRecord>())->usersn = fighter->baseinfo->usersn;
}

void DanceGame1v1ResultWindow::InitLabel() {
  SCRIPTED(DanceGame1v1ResultWindow, InitLabel);
  // Started before the early return below, so the window also closes by itself when there are no
  // fighters to show.
  Root->Components().front()->Run(AutoCloseDlg());
  _leftdata = LadderMgr::Instance().GetData(0);
  _rightdata = LadderMgr::Instance().GetData(1);
  if (!_leftdata || !_rightdata) return;
  // A spectator is neither fighter and gets the right one's view.
  _minedata = _leftdata->baseinfo->usersn == _mineID ? _leftdata : _rightdata;
  FindRecords();
  // Has to be noted before CheckRecordData fills the gaps, after which nobody would seem to have
  // escaped.
  _leftescape = !_leftPacketRecord;
  _rightescape = !_rightPacketRecord;
  LogInfo(Format("_leftescape:{0} _rightescape:{1}", _leftescape, _rightescape));
  CheckRecordData();
  FindRecords();
  // A loss cannot exceed what the fighter has: with 30 points, a change of -50 becomes -30 and the
  // total 0. The record itself is changed, so that all later sums agree.
  _leftPacketRecord->ladderpoint = std::max(_leftPacketRecord->ladderpoint, -LadderPointsOf(_leftdata));
  _rightPacketRecord->ladderpoint = std::max(_rightPacketRecord->ladderpoint, -LadderPointsOf(_rightdata));

  points->SetText(std::to_string(LadderPointsOf(_minedata)));
  change->SetText("");
  GetChildComponent<GameBadgeCell>("up/top/huizhang")
      ->SetExp(LadderPointsOf(_minedata) + _minePacketRecord->ladderpoint);
  ShowSide("left", _leftdata, _leftPacketRecord, _rightPacketRecord, _leftescape);
  ShowSide("right", _rightdata, _rightPacketRecord, _leftPacketRecord, _rightescape);
  if (_curroom) FightCards::ShowSong(*this, *_curroom->RoomInfo);
}

// The verdict depends on the change in points and is set only on the player's own side: +20
// against -20 gives win, the reverse gives fail. If neither side's points change and the scores
// are equal, the fail sprite reads draw. Nothing is visible until ShowWinner activates the parent
// nodes.
void DanceGame1v1ResultWindow::ShowSide(const std::string& side, const LadderMgr::Fighter& fighter,
                                        const Record& own, const Record& rivals, bool hasEscaped) {
  const int gain = own->ladderpoint, rivalsGain = rivals->ladderpoint;
  const bool isMine = fighter == _minedata;
  FightCards::ShowFighter(*this, "middle/" + side + "/an", *fighter, LadderPointsOf(fighter) + gain);
  GetChildComponent<Label>("middle/" + side + "/Label")->SetText("0");
  GetChild("down/" + side + "result/win")->SetActive(isMine && gain > rivalsGain);
  auto fail = GetChildComponent<Sprite>("down/" + side + "result/fail");
  const bool isUndecided = !gain && !rivalsGain;
  fail->node->SetActive(isMine && (gain < rivalsGain || isUndecided));
  fail->SetSprite(isUndecided && own->score == rivals->score ? "draw" : "lose");
  fail->MakePixelPerfect();
  // Swaps the whole side, score label included, for the escape node. onAnimFinish relies on this
  // to leave out that side's count.
  GetChild("middle/" + side)->SetActive(!hasEscaped);
  GetChild("middle/" + side + "escape")->SetActive(hasEscaped);
}

void DanceGame1v1ResultWindow::onAnimFinish(Args args) {
  SCRIPTED(DanceGame1v1ResultWindow, onAnimFinish, args);
  constexpr int kPoints = 0, kScores = 1;
  if (!_minePacketRecord) return;
  const int value = args.Get<int>(0, kPoints);
  if (value == kScores) {
    if (leftScore->IsActive()) leftScore->Run(TopNumWalk(leftScore, 0, _leftPacketRecord->score));
    if (rightScore->IsActive()) rightScore->Run(TopNumWalk(rightScore, 0, _rightPacketRecord->score));
  } else if (value == kPoints) {
    CheckLvUp();
    ShowPointsChange();
    points->Run(TopNumWalk(points, LadderPointsOf(_minedata),
                           LadderPointsOf(_minedata) + _minePacketRecord->ladderpoint));
  }
}

void DanceGame1v1ResultWindow::ShowPointsChange() {
  const int gain = _minePacketRecord->ladderpoint;
  // A negative gain brings its own minus sign. Zero is shown as +0.
  change->SetText(Format(gain < 0 ? "[FF6770FF]{0}[-]" : "[6EFE68FF]+{0}[-]", gain));
}

void DanceGame1v1ResultWindow::CheckLvUp() {
  SCRIPTED(DanceGame1v1ResultWindow, CheckLvUp);
  if (IsReplay()) return;
  auto before = LadderMgr::Instance().GetLadderLevelInfoByExp(LadderPointsOf(_minedata));
  auto now = LadderMgr::Instance().GetLadderLevelInfoByExp(LadderPointsOf(_minedata) +
                                                           _minePacketRecord->ladderpoint);
  if (before && now && before->level < now->level)
    UIManager::OpenWindow("DanceGame1v1Upgrade", {before->level, now->level});
}

Routine DanceGame1v1ResultWindow::TopNumWalk(Ref<Label> lab, int from, int to) {
  SCRIPTED_ROUTINE(DanceGame1v1ResultWindow, TopNumWalk, lab, from, to);
  // A hundredth of the distance, but at least 1. From 0 to 25000 a step is 250, and 100 steps at
  // 60 a second take about 1.7 seconds; from 0 to 50 there are 50 steps of 1. The 64-bit type
  // keeps the difference of two ints from overflowing.
  const std::int64_t step = std::max<std::int64_t>(std::abs(std::int64_t{to} - from) / kWalkSteps, 1);
  // Equal ends skip the loop and its sound but still reach LabScrollEnd, so a score of 0 counts as
  // done.
  for (std::int64_t shown = from; from != to;) {
    if (hasCounted) shown = to;
    lab->SetText(std::to_string(shown));
    SoundController::Instance->PlaySoundEffect(kCountSound);
    if (shown == to) break;
    co_await NextFrame();
    // Gives 1 step a frame at 60 frames a second and 2 at 30. Above 120 it would round to 0 and
    // the count would stall, hence the minimum.
    const auto steps = std::max<std::int64_t>(std::lround(Time::Frame() * kStepsPerSecond), 1);
    // The clamp works in both directions and lands exactly on the target, which the break above
    // waits for.
    shown += std::clamp(to - shown, -step * steps, step * steps);
  }
  LabScrollEnd(lab.get());
}

void DanceGame1v1ResultWindow::LabScrollEnd(Label* lab) {
  SCRIPTED(DanceGame1v1ResultWindow, LabScrollEnd, lab);
  // The points label ends its count here too, but does not add to the two that are awaited.
  if (lab == leftScore.get() || lab == rightScore.get()) ++_scoreScrollStep;
  const bool isDecided = _leftPacketRecord->ladderpoint || _rightPacketRecord->ladderpoint;
  // When just one fighter escaped, only the other's score is counted and the total would stay at
  // 1, so the end of a single count is enough.
  const bool isWalkOver = isDecided && _leftescape != _rightescape;
  if (_scoreScrollStep < 2 && !isWalkOver) return;
  ShowWinner();
  TimerManager::Instance().AddTimer(kUntilTheShake, {this, &DanceGame1v1ResultWindow::Shake});
}

void DanceGame1v1ResultWindow::ShowWinner() {
  GetChild("down/leftresult")->SetActive(!_leftescape);
  GetChild("down/rightresult")->SetActive(!_rightescape);
}

void DanceGame1v1ResultWindow::Shake(Args) {
  if (const auto animator = Root ? Root->Get<Animator>() : nullptr) animator->Play("uishake");
}

Routine DanceGame1v1ResultWindow::AutoCloseDlg() {
  SCRIPTED_ROUTINE(DanceGame1v1ResultWindow, AutoCloseDlg);
  // Includes 0, so a start value of 10 gives 11 seconds.
  for (int left = _autoclosesec; left >= 0; --left) {
    GetChildComponent<Label>("down/autoclosetime")
        ->SetText(Format(Helper::GetLanguage(Texts::kSecondsLeft), left));
    // The countdown then stands still for as long as the window opened by OnClickShare is shown.
    co_await Seconds(1);
    while (GuideManager::IsShown("InviteNaiveBoyWindow")) co_await NextFrame();
  }
  onOKClick();
}

void DanceGame1v1ResultWindow::onOKClick() {
  SCRIPTED(DanceGame1v1ResultWindow, onOKClick);
  // The button and the countdown both end up here, and only the first of them may leave the room.
  if (std::exchange(_btncloseclick, true)) return;
  if (IsReplay())
    ShownRound::EndPlayback(MethodCallback1([] { ChangeSceneFinish(); }));
  else
    Room::LeaveRoomReq(nullptr);
  SoundController::Instance->PlayBackground(1, true, 0);
}

void DanceGame1v1ResultWindow::ChangeSceneFinish() {
  // Static, so the callback for EndPlayback needs no pointer to a window that may be closed by
  // then.
  SCRIPTED_STATIC(DanceGame1v1ResultWindow, ChangeSceneFinish);
  UIManager::ReturnOpenWindow();
}

void DanceGame1v1ResultWindow::onSaveClick() {
  SCRIPTED(DanceGame1v1ResultWindow, onSaveClick);
  auto recorder = GameRecordManager::Instance().CurRecorder();
  if (!recorder) return;
  recorder->setHotGoals(0);
  if (recorder->Save()) ShownRound::ShowSavedNotice();
}

// The poster copies this window.
void DanceGame1v1ResultWindow::OnClickShare() {
  SCRIPTED(DanceGame1v1ResultWindow, OnClickShare);
  if (_minePacketRecord) ShowFinalScores();
  UIManager::OpenWindow("InviteNaiveBoyWindow");
}

void DanceGame1v1ResultWindow::ShowFinalScores() {
  // Makes counts that are still running jump to their targets on the next frame. Otherwise they
  // would write older numbers over the ones set below.
  hasCounted = true;
  leftScore->SetText(std::to_string(_leftPacketRecord->score));
  rightScore->SetText(std::to_string(_rightPacketRecord->score));
  points->SetText(std::to_string(LadderPointsOf(_minedata) + _minePacketRecord->ladderpoint));
  ShowPointsChange();
  ShowWinner();
  // Puts the stamp clip at the moment of the shake, so the poster does not catch the words halfway
  // through it. ShowWinner comes first, as it activates these nodes.
  for (auto* word : {"down/leftresult", "down/rightresult"})
    GetChildComponent<ClipPlayer>(word)->SetTime("stamp", kUntilTheShake);
}

// The rewards

void DanceGame1v1FightRankReward::OnOpen(Args pars) { SCRIPTED(DanceGame1v1FightRankReward, OnOpen, pars); }

void DanceGame1v1FightRankReward::OnClose() {
  SCRIPTED(DanceGame1v1FightRankReward, OnClose);
  LocalTextureCache::Instance().CleanAllImage();
  UIWindow::OnClose();
}

int DanceGame1v1FightRankReward::getHeight(int slot) {
  SCRIPTED(DanceGame1v1FightRankReward, getHeight, slot);
  // The first row uses the top cell, which may differ in height from the rest.
  return (slot == 0 ? _topcell : _elementcell)->Height();
}

void DanceGame1v1FightRankReward::setData(TableView::ElementBase* cell) {
  SCRIPTED(DanceGame1v1FightRankReward, setData, cell);
}

void DanceGame1v1FightRankReward::onBackClick() {
  SCRIPTED(DanceGame1v1FightRankReward, onBackClick);
  UIManager::CloseWindow(Name());
}
