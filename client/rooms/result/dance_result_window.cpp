/*
 * Plays in the result of a round step by step and decides what follows when the window closes.
 * animation() hides the parts, brings them back in order and ends in ShowButtons, which starts the
 * count-down unless the guide is to do so. The end of the count-down and the closing of the room
 * by its master both go through OnClickOK. OnClose then picks one follow-up: level-up, gifts or
 * pet news. The team window prepares its red and blue parts before the base class opens, and
 * reuses CountUp for the team scores.
 */
#include "client/rooms/result/dance_result_window.hpp"

#include "client/core/helper.hpp"
#include "client/model/guide/guide_manager.hpp"
#include "client/model/guilds/guild_battle_mgr.hpp"
#include "client/model/pets/pet_manager.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/records/sing_game_recorder.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/rooms/room_texts.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/protocol/messages/rounds.hpp"
#include "client/rooms/result/shown_round.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/sound/sing_mix.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/base/held.hpp"

using Qm::ROOMKIND;
using Qm::UIManager;

CLASS(DanceResultWindow, UIWindow);
FIELDS(DanceResultWindow, _rankName, _rateName, _myResult, _mybg, _myratebg, _myscoretitle, _infoTexts,
       _myAnimator, _myScore, _gamemodetip, _myRate, _myIndex, _starRoot, _stars, _conditions, _effect);
FIELDS(DanceResultWindow, _selfgrid, _extragrid, _coin1, _coin2, _exp1, _exp2, _tili1, _tili2, _qinmidu1,
       _qinmidu2, _petexp1, _babyactivity1, _mycoinbg, _myexpbg, _mytilibg, _myqinmidubg, _petexp,
       _babyactivity, _extra);
FIELDS(DanceResultWindow, _grid, _itemPfb, _SingInfos, _items, _labelHot, _labelGift, _labelLike,
       _labelDislike, _singInfoAnim, _buttons, _saveBtn, _shareBtn, _buttonWidget, _buttonAnimator,
       _tickDownLabel, _myResultStartPos, _buttonsStartPos);
FIELDS(DanceResultWindow, _results, _gifts, _roomkind, _gaingcash, _selfhotgoals, _teammode, _autoclosetime,
       _btncloseclick, tickdownCoroutine);
CLASS(DanceResultTeamWindow, DanceResultWindow);
FIELDS(DanceResultTeamWindow, redScore, blueScore, _labelRedScore, _labelBlueScore, _redgrid, _bluegrid,
       _itemRedPfb, _itemBluePfb, _redTeam, _blueTeam, _redWinLose, _blueWinLose, selfteam, _itemsTeam);

namespace {

constexpr int kCountSteps = 24, kCountSound = 2041, kBackgroundEffect = 48;
constexpr double kCountTick = 0.0625, kAfterStars = 0.2, kBetweenRows = 0.15;
constexpr int kFallingNotes = 2;

bool IsGuided() { return GuideManager::Instance().IsForceGuiding(); }

// Waits until the current clip has played through once. The reference is tested again on each
// frame, so a missing animator ends the wait instead of being read.
Routine WaitForAnimation(Ref<Animator> animator) {
  while (animator && animator->NormalizedTime() < 1) co_await NextFrame();
}

}  // namespace

void DanceResultWindow::OnInit() {
  SCRIPTED(DanceResultWindow, OnInit);
  Listen<Qm::CS_PacketRoomMasterCloseRes>({this, &DanceResultWindow::OnRoomMasterClose});
  Listen(MH_Guide, MA_GuideSpecialOperation, {this, &DanceResultWindow::GuideSpecialOperation});
}

void DanceResultWindow::OnDestroy() {
  SCRIPTED(DanceResultWindow, OnDestroy);
  StopListening();
}

void DanceResultWindow::OnOpen(Args pars) { SCRIPTED(DanceResultWindow, OnOpen, pars); }
void DanceResultWindow::UpdateUI() { SCRIPTED(DanceResultWindow, UpdateUI); }
void DanceResultWindow::OnClickOK(Node* go) { SCRIPTED(DanceResultWindow, OnClickOK, go); }
void DanceResultWindow::OnClickShare(Node* go) { SCRIPTED(DanceResultWindow, OnClickShare, go); }

void DanceResultWindow::OnRoomMasterClose(const Bytes& ms) {
  SCRIPTED(DanceResultWindow, OnRoomMasterClose, ms);
  auto& room = Room::CurrentRoom();
  if (GameRecordManager::Instance().IsReplay() || !room) return;
  // A player on the sofa keeps the window. Anyone else is taken out as if OK had been tapped.
  if (!room->PlayerInSofa(RoleManager::Instance().UID())) OnClickOK(nullptr);
}

void DanceResultWindow::GuideSpecialOperation(Args pars) {
  SCRIPTED(DanceResultWindow, GuideSpecialOperation, pars);
  constexpr int kCountDown = 2;
  // The listener exists from OnInit on, so the event may come while _grid is still unset. The
  // argument's presence and type are checked before it is read.
  if (_grid && pars.size() > 0 && pars[0].Is<int>() && pars.Get<int>(0) == kCountDown)
    _grid->Run(tickdown(_autoclosetime));
}

void DanceResultWindow::ChangeSceneFinish() {
  SCRIPTED_STATIC(DanceResultWindow, ChangeSceneFinish);
  UIManager::ReturnOpenWindow();
}

void DanceResultWindow::setGameModeTipLabel() {
  SCRIPTED(DanceResultWindow, setGameModeTipLabel);
  constexpr int kKaraoke = 8050, kModes = 380, kDifficulties = 123, kSpeeds = 126;
  auto room = ShownRound::GetRoom();
  if (!room) return;
  auto& info = *room->RoomInfo;
  auto& songs = MusicManager::Instance();
  Held<SongData> song;
  std::string how;
  if (_roomkind == ROOMKIND::ROOMKIND_KTV) {
    // A karaoke room takes the song at the front of its queue, and falls back on the room's own
    // musicid when the queue is empty.
    song = songs.GetSingSongData(room->Songs.empty() ? info.musicid : room->Songs.front());
    how = Helper::GetLanguage(kKaraoke);
  } else {
    // Drops the hundreds and keeps the mode within its family: 203 becomes 3, which selects text
    // 383.
    const int mode = static_cast<int>(info.gamemode) % 100;
    song = songs.GetDanceSongData(info.musicid);
    how = Helper::GetLanguage(kModes + mode) + ", " + Helper::GetLanguage(kDifficulties + info.diff);
    if (mode == kFallingNotes) how += ", " + Helper::GetLanguage(kSpeeds + info.speed);
  }
  // A song that can't be found leaves just the description of the mode.
  _gamemodetip->SetText(song ? song->Name() + " - " + how : how);
}

void DanceResultWindow::OnClickSave(Node* go) {
  SCRIPTED(DanceResultWindow, OnClickSave, go);
  auto recorder = GameRecordManager::Instance().CurRecorder();
  if (!recorder) return;
  // The goals and, for a sung round, the mix defaults have to be in the record before it is saved
  // below.
  recorder->setHotGoals(_selfhotgoals);
  if (auto* sung = dynamic_cast<SingGameRecorder*>(recorder.get()))
    SingMix::WriteDefaults(*sung->ktvGameRecord);
  // A guild battle is saved through its manager, other rounds by the recorder itself. The notice
  // depends on the result of whichever ran.
  const bool saved =
      _roomkind == ROOMKIND::ROOMKIND_GUILDBATTLE ? GuildBattleMgr::Instance().SaveRec({}) : recorder->Save();
  if (saved) ShownRound::ShowSavedNotice();
}

void DanceResultWindow::OnClose() {
  SCRIPTED(DanceResultWindow, OnClose);
  ShownRound::EndLesson();
  auto& roles = RoleManager::Instance();
  // A level-up comes first and takes the gifts and cash along, so the gift window isn't opened as
  // well. Pet news is told only when there is neither a level-up nor a gift.
  if (roles.isLevelUp && roles.SelfData()) {
    UIManager::OpenWindow("RoleLevelUpWindow", {roles.SelfData()->Level, _gifts, _gaingcash});
  } else if (!_gifts.empty()) {
    auto& room = Room::CurrentRoom();
    // In a guided karaoke round this leaves before the gift window opens, and also before
    // DanceMovieWindow is closed below.
    if (IsGuided() && room && room->RoomInfo->roomkind == ROOMKIND::ROOMKIND_KTV) return;
    UIManager::OpenWindow("HeartGiftWindow", {_gifts, _gaingcash});
  } else {
    PetManager::Instance().TellNews();
  }
  UIManager::CloseWindow("DanceMovieWindow");
}

// Animations

void DanceResultWindow::addBGEffect() {
  SCRIPTED(DanceResultWindow, addBGEffect);
  // Reuses the effect component if the node already has one, so repeated calls don't stack up
  // components.
  auto* effect = _mybg->Need("eft")->GetOrAdd<EffectTarget>();
  effect->setEffectId(kBackgroundEffect);
  effect->ShowEffect(0);
}

Routine DanceResultWindow::playanim(Ref<Animator> animator, std::string name) {
  SCRIPTED_ROUTINE(DanceResultWindow, playanim, animator, name);
  if (animator) animator->Play(name);
  co_await WaitForAnimation(animator);
}

Routine DanceResultWindow::CountUp(Ref<Label> label, int target) {
  // Aims at about 24 ticks but at least 1 a tick. A target of 1000 gives a step of 41, which
  // reaches 984 after 24 ticks and is capped to 1000 on the 25th. A target of 10 takes ten ticks,
  // and 0 ends after one. Adding in 64 bits keeps the sum from overflowing near the largest int
  // before the cap applies.
  const std::int64_t step = std::max(target / kCountSteps, 1);
  label->node->SetActive(true);
  label->SetText("0");
  std::int64_t shown = 0;
  do {
    co_await Seconds(kCountTick);
    shown = std::min<std::int64_t>(shown + step, target);
    label->SetText(Format("{0:N0}", shown));  // "12,345"
    SoundController::Instance->PlaySoundEffect(kCountSound);
  } while (shown != target);
}

Routine DanceResultWindow::soretick() {
  SCRIPTED_ROUTINE(DanceResultWindow, soretick);
  // The label's own text is the target, so the final score must be written there before this runs.
  // CountUp is also what makes the label visible again, so text that isn't a number leaves it
  // hidden.
  if (auto score = ToNumber<int>(_myScore->Text())) co_await CountUp(_myScore, *score);
}

Routine DanceResultWindow::animation() {
  SCRIPTED_ROUTINE(DanceResultWindow, animation);
  std::vector<Ref<Node>> rewards;
  // The nodes are copied first, so the later steps walk a fixed list even if the grid's children
  // change while the routine waits.
  for (int i = 0; i < _selfgrid->node->ChildCount(); ++i) rewards.emplace_back(_selfgrid->node->Child(i));
  for (Node* part : {_mybg.get(), _myratebg.get(), _myScore->node, _myIndex->node, _myscoretitle.get(),
                     _starRoot.get(), _buttons.get(), _SingInfos.get()})
    part->SetActive(false);
  for (auto& reward : rewards) reward->SetActive(false);
  for (auto& row : _items) row->m_Root->SetActive(false);
  co_await NextFrame();

  _mybg->SetActive(true);
  co_await playanim(_myAnimator, "selfscale1");
  addBGEffect();
  _starRoot->SetActive(true);
  co_await Seconds(kAfterStars);
  for (auto& reward : rewards) {
    reward->SetActive(true);
    // Each reward finishes before the next appears. One without an animator is shown and passed
    // over without a wait.
    co_await playanim(reward->GetInChildren<Animator>(), "selfreward");
  }
  _myscoretitle->SetActive(true);
  _myAnimator->Play("selfsoretitle");
  // Leaves a frame between Play and the wait, since _myAnimator may still report the finished time
  // of the clip it played before.
  co_await NextFrame();
  co_await WaitForAnimation(_myAnimator);

  // Started beside this routine rather than awaited, so the score counts up while the rate and the
  // rows appear.
  _grid->Run(soretick());
  _myratebg->SetActive(true);
  _myAnimator->Play("selfrate");
  _infoTexts->SetActive(true);
  // The rows overlap: each starts 0.15 seconds after the one before, without waiting for its
  // animation to end. Four rows start at 0, 0.15, 0.3 and 0.45 seconds.
  for (std::size_t i = 0; i < _items.size(); ++i) {
    _items[i]->startAnim();
    co_await Seconds(kBetweenRows);
  }
  if (_roomkind == ROOMKIND::ROOMKIND_KTV) {
    _SingInfos->SetActive(true);
    _singInfoAnim->Play("rankitemrun");
  }
  ShowButtons();
}

void DanceResultWindow::ShowButtons() {
  // Set before the buttons become active, so that they don't appear at full strength ahead of
  // their animation.
  _buttonWidget->SetAlpha(0);
  _buttons->SetActive(true);
  _buttonAnimator->Play("okshow");
  if (IsGuided()) return;  // the guide starts the count-down
  // Both branches run the same count-down. They differ in the widget that runs it and in whether
  // the handle is kept.
  if (sdkhelper::Instance().sdk() == "taiguo")
    tickdownCoroutine = _selfgrid->Run(tickdown(_autoclosetime));
  else
    _grid->Run(tickdown(_autoclosetime));
}

Routine DanceResultWindow::tickdown(int sec) {
  SCRIPTED_ROUTINE(DanceResultWindow, tickdown, sec);
  _tickDownLabel->node->SetActive(true);
  // Zero is shown for a second too, so a start of 3 shows 3, 2, 1, 0 and confirms after four
  // seconds. While the photo window is up, the count stands still after the current second.
  for (; sec >= 0; --sec) {
    _tickDownLabel->SetText(Format(Helper::GetLanguage(Texts::kSecondsLeft), sec));
    co_await Seconds(1);
    while (GuideManager::IsShown("GameResultTakePhotoWindow")) co_await NextFrame();
  }
  OnClickOK(nullptr);
}

// Teams and couples

void DanceResultTeamWindow::OnOpen(Args pars) {
  SCRIPTED(DanceResultTeamWindow, OnOpen, pars);
  constexpr int kTeams = 1, kCouples = 2;
  _redgrid = GetChildComponent<Grid>("TeamRed/GridTeamRed");
  _bluegrid = GetChildComponent<Grid>("TeamBlue/GridTeamBlue");
  _itemRedPfb = GetChild("TeamRed/GridTeamRed/RankItem");
  _itemBluePfb = GetChild("TeamBlue/GridTeamBlue/RankItem");
  _labelRedScore = GetChildComponent<Label>("TeamRed/LabelScoreRed");
  _labelBlueScore = GetChildComponent<Label>("TeamBlue/LabelScoreBlue");
  _redTeam = GetChild("TeamRed");
  _blueTeam = GetChild("TeamBlue");
  _redWinLose = GetChildComponent<Sprite>("TeamRed/SpriteWin");
  _blueWinLose = GetChildComponent<Sprite>("TeamBlue/SpriteWin");
  _effect = GetChildComponent<EffectTarget>("SelfResult");
  // Hidden before the base class opens, so that anything switched on during that step stays
  // visible.
  for (Node* part : {_itemRedPfb.get(), _itemBluePfb.get(), _labelRedScore->node, _labelBlueScore->node,
                     _redTeam.get(), _blueTeam.get(), _redWinLose->node, _blueWinLose->node})
    part->SetActive(false);

  DanceResultWindow::OnOpen(pars);
  // Checked only after the base OnOpen has run. Outside the two team modes the captions are left
  // untouched.
  if (_teammode != kTeams && _teammode != kCouples) return;
  for (const std::string team : {"TeamRed", "TeamBlue"}) {
    GetChild(team + "/Team")->SetActive(_teammode == kTeams);
    GetChild(team + "/Couple")->SetActive(_teammode == kCouples);
  }
}

void DanceResultTeamWindow::UpdateUI() { SCRIPTED(DanceResultTeamWindow, UpdateUI); }

Routine DanceResultTeamWindow::selfscoretick() {
  SCRIPTED_ROUTINE(DanceResultTeamWindow, selfscoretick);
  co_await soretick();
}

// Unlike soretick, the team counts take their targets from redScore and blueScore, so these must
// be set first, whatever the labels' text.
Routine DanceResultTeamWindow::redscoretick() {
  SCRIPTED_ROUTINE(DanceResultTeamWindow, redscoretick);
  co_await CountUp(_labelRedScore, redScore);
}

Routine DanceResultTeamWindow::bluescoretick() {
  SCRIPTED_ROUTINE(DanceResultTeamWindow, bluescoretick);
  co_await CountUp(_labelBlueScore, blueScore);
}

Routine DanceResultTeamWindow::animation() {
  SCRIPTED_ROUTINE(DanceResultTeamWindow, animation);
  co_await Seconds(1);
}
