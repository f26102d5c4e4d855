/*
 * Draws a dance room between rounds and turns taps into requests. Most taps change nothing on the
 * screen by themselves: the request goes out, and UpdateUI later redraws from the room's data. The
 * plates over the pads are split between two methods: OnUpdate decides where and whether they
 * show, ShowSlotPlates how they look and who can tap them. _isStart links OnBegin with
 * StartGameRes, so that only one start request is pending at a time.
 */
#include "client/rooms/waiting/dance_waiting_window.hpp"

#include "client/config/data_manager.hpp"
#include "client/core/helper.hpp"
#include "client/core/timer_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/rooms/room_texts.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/model/tutorial/dance_movie_mgr.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/rounds.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "client/world/scene/work_lead.hpp"
#include "engine/base/time.hpp"
#include "engine/graphics/camera.hpp"
#include "engine/physics/physics.hpp"
#include "engine/widgets/second_taps.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(DanceWaitingWindow, RoomWindow);
FIELDS(DanceWaitingWindow, mSongData, _isStart, _lastClickTime);

using enum Qm::TEAMIDX;

namespace {
constexpr int kWatching = 215, kSomebodyHasToDance = 258, kHostChooses = 259, kTakePlaceFirst = 261,
              kWatchingAlready = 313, kWatch = 1015;
const std::string kDancersTab = "Container/TopRight/PlayersContainer/BG/ToggleWuChi",
                  kWatchersTab = "Container/TopRight/PlayersContainer/BG/TogglePangGuan";

int Self() { return RoleManager::Instance().UID(); }
}  // namespace

void DanceWaitingWindow::OnInit() {
  SCRIPTED(DanceWaitingWindow, OnInit);
  RoomWindow::OnInit();
  OnTap("Container/BottomRight/Begin", {this, &DanceWaitingWindow::OnBegin});
  OnTap("Container/BottomRight/Ready", {this, &DanceWaitingWindow::OnReady});
  OnTap("Container/BottomRight/Cancel", {this, &DanceWaitingWindow::OnCancel});
  OnTap("Container/BottomRight/Enter", {this, &DanceWaitingWindow::OnEnter});
  OnTap("Container/BottomRight/Watch", {this, &DanceWaitingWindow::OnWatch});
  OnTap("Container/BottomRight/Grid/Setting", {this, &DanceWaitingWindow::OnHostSetting});
  OnTap("Container/Top/SpriteBG", {this, &DanceWaitingWindow::OnHostSetting});
  OnTap("Container/TopRight/ToggleTeamRed", {this, &DanceWaitingWindow::OnTeamRed});
  OnTap("Container/TopRight/ToggleTeamBlue", {this, &DanceWaitingWindow::OnTeamBlue});
  // The slot is captured by value, so each pad keeps its own number after the loop has moved on.
  for (int slot = 0; slot < Room::kDancers; ++slot)
    OnTap(Format("FreePads/Pad{0}", slot), {this, [this, slot] { OnPlace(slot); }});
  // Both tabs share one handler, which need not know which of them changed: Lists reads the
  // toggles.
  for (auto& tab : {kDancersTab, kWatchersTab})
    GetChildComponent<Toggle>(tab)->onChange.Set({this, &DanceWaitingWindow::OnSwitchPlayerSlot});
  Listen(MH_Guide, MA_GuideSpecialOperation, {this, &DanceWaitingWindow::GuideSpecialOperation});
  Listen<Qm::CS_PacketGameStartRes>({this, &DanceWaitingWindow::StartGameRes});
  // The server may set teams.
  Listen<Qm::CS_PacketChangeTeamRes>([this](const Bytes&) { UpdateRoomUI({}); });
  Listen(MH_Reconnect, MA_Refresh, [this](Args) { _isStart = false; });  // an answer may be lost
}

void DanceWaitingWindow::OnOpen(Args pars) {
  SCRIPTED(DanceWaitingWindow, OnOpen, pars);
  // A window opened again must not inherit a start request from its last use, or OnBegin would
  // ignore the master's tap.
  _isStart = false;
  RoomWindow::OnOpen(pars);
  StartUpdate();
  ClientMsgDispatcher::Instance().Dispatch(MH_WorkLead, MA_WorkLead, {WorkLead::Step::Enter_NormalWaitRoom});
}

// Drawing the room

// Keeps a plate above each empty pad while the camera moves.
bool DanceWaitingWindow::OnUpdate(float seconds) {
  SCRIPTED(DanceWaitingWindow, OnUpdate, seconds);
  const Vector3 kAbovePad(0, 0.25f, 0);
  const auto& room = Room::CurrentRoom();
  // The window may be open before the room or its scene is there; the plates then stay as they
  // are.
  if (!room || !room->Scene) return false;
  const bool isOpen = room->RoomInfo->roomkind == Qm::ROOMKIND::ROOMKIND_NORMAL;
  const auto eye = InterfaceCamera::For(&*Root)->GetCamera(), stage = Camera::Main();
  for (int slot = 0; slot < Room::kDancers; ++slot) {
    // The size is tested before SlotID is asked, as the room may list fewer players than there are
    // pads. An id of 0 means an empty place. Whether the slot is closed plays no part here, so an
    // empty closed slot keeps its plate too.
    const bool isFree = isOpen && slot < std::ssize(room->Players) && room->SlotID(slot) == 0;
    // Two cameras are involved: the stage camera turns the raised pad position into a screen
    // point, and the interface camera turns that point into a position for the plate. The plate
    // takes its depth from Root, not from the stage.
    const Vector3 point = stage->WorldToScreen(room->Scene->positions.at(slot)->Position() + kAbovePad);
    Node* plate = GetChild("FreePads")->Child(slot);
    // A point behind the camera has a negative z but could still project onto the screen, so its
    // plate is hidden.
    plate->SetActive(isFree && point.z > 0);
    if (plate->IsActive())
      plate->SetPosition(Vector3(Vector2(eye->ScreenToWorld(point)), Root->Position().z));
  }
  return false;
}

void DanceWaitingWindow::UpdateUI() {
  SCRIPTED(DanceWaitingWindow, UpdateUI);
  RoomWindow::UpdateUI();
  ShowNextRound();
  ShowButtons();
  ShowTeams();
  ShowSlotPlates();
}

// A random choice and an id that the client doesn't know look the same to the player: both show
// the "any" text.
void DanceWaitingWindow::ShowNextRound() {
  constexpr int kModeNames = 380, kDifficultyNames = 123;
  const Qm::PacketRoomInfo& info = *Here().RoomInfo;
  auto& stages = DataManager::Instance()._sceneDatas;
  // May be null, so knowsSong has to be tested before the name or BPM is read.
  mSongData = MusicManager::Instance().WithoutTeacher(info.musicid, info.gamemode);
  const bool knowsSong = !info.randmusic && mSongData,
             knowsStage = !info.randstage && stages->ContainsKey(info.stageid);
  auto show = [this](const char* label, const std::string& text) {
    GetChildComponent<Label>(std::string("Container/Top/") + label)->SetText(text);
  };
  show("Clip/LabelSongName", knowsSong ? mSongData->Name() : Helper::GetLanguage(Texts::kAnySong));
  // The remainder is taken before the addition, so modes that differ by whole hundreds share a
  // name: 3 and 103 would both give text 383.
  show("LabelModeName",
       Helper::GetLanguage(info.randmode ? Texts::kAnyMode
                                         : kModeNames + static_cast<int>(info.gamemode) % 100));
  show("LabelSceneName",
       knowsStage ? stages->GetUnit(info.stageid)->name : Helper::GetLanguage(Texts::kAnyStage));
  show("LabelBpm", knowsSong ? Format("Bpm {0}", mSongData->BPM()) : "Bpm ??");
  // The difficulty counts on from the first name: 2 gives text 125.
  show("LabelDiff", Helper::GetLanguage(kDifficultyNames + info.diff));
}

// Exactly one of Begin, Ready, Cancel and Enter is visible. The master gets Begin whatever the
// other flags are; another player gets Enter without _inSofa, and with it Ready or Cancel,
// depending on the ready state.
void DanceWaitingWindow::ShowButtons() {
  const bool isMaster = IsMaster(), isReady = Here().PlayerReady(Self());
  if (Here().RoomInfo->roomkind == Qm::ROOMKIND::ROOMKIND_CHALLENGE) {  // others cannot join a challenge
    GetChild("Container/BottomRight/Watch")->SetActive(false);
    GetChild("Container/BottomRight/Grid/Invite")->SetActive(false);
  }
  GetChild("Container/BottomRight/Begin")->SetActive(isMaster);
  GetChild("Container/BottomRight/Ready")->SetActive(!isMaster && _inSofa && !isReady);
  GetChild("Container/BottomRight/Cancel")->SetActive(!isMaster && _inSofa && isReady);
  GetChild("Container/BottomRight/Enter")->SetActive(!isMaster && !_inSofa);
  // The button's text also tells the state: a player who is neither master nor _inSofa reads
  // kWatching instead of kWatch.
  GetChild("Container/BottomRight/Watch")
      ->GetInChildren<Label>()
      ->SetText(isMaster || _inSofa ? Helper::GetLanguage(kWatch) : Helper::GetLanguage(kWatching));
}

void DanceWaitingWindow::ShowTeams() {
  constexpr const char* kBadges[] = {"pic_zuduifangjian_putong", "pic_zuduifangjian_zudui",
                                     "pic_xingdong_fangjianmoshi"};
  // A negative mode counts as 0, which hides the badge and both toggles and keeps the index below
  // within the array.
  const int teamMode = std::max(Here().RoomInfo->teammode, 0);
  const auto badge = GetChildComponent<Sprite>("Container/TopLeft/TeamMode");
  if (teamMode < std::ssize(kBadges)) badge->SetSprite(kBadges[teamMode]);
  badge->node->SetActive(teamMode > 0);
  for (auto [name, team] : {std::pair("ToggleTeamRed", TEAM_RED), std::pair("ToggleTeamBlue", TEAM_BLUE)}) {
    auto toggle = GetChildComponent<Toggle>(std::string("Container/TopRight/") + name);
    // The toggle is set from the team in the room's data, so a tap that the server hasn't
    // confirmed is undone by the next redraw.
    toggle->SetValue(teamMode > 0 && Here().PlayerTeam(Self()) == static_cast<int>(team));
    toggle->node->SetActive(teamMode > 0);
  }
}

// The master closes and reopens a slot by its plate.
void DanceWaitingWindow::ShowSlotPlates() {
  // Stops at the shorter of the two counts: with 4 players listed, only plates 0 to 3 are touched.
  for (int slot = 0; slot < std::min<int>(Room::kDancers, std::ssize(Here().Players)); ++slot) {
    Node* plate = GetChild("FreePads")->Child(slot);
    const bool isClosed = Here().Players[slot]->slotstate == Qm::SLOT_STATE::STATE_CLOSE;
    auto* button = plate->Need<Button>();
    button->SetNormalSprite(IsMaster() ? "pad" : "plate");
    button->SetDisabledLook(isClosed);
    // OnPlace doesn't ask who tapped, so this is where the plates are kept for the master.
    plate->Need<BoxCollider>()->SetEnabled(IsMaster());
    plate->Need("Face/Label")
        ->Need<Label>()
        ->SetText(Helper::GetLanguage(isClosed ? "room_closed" : "room_free"));
  }
}

// Slots below kDancers belong to the dancers' tab and all later ones to the watchers' tab; a
// member is listed while that tab is on.
bool DanceWaitingWindow::Lists(int slot) {
  return GetChildComponent<Toggle>(slot < Room::kDancers ? kDancersTab : kWatchersTab)->Value();
}

void DanceWaitingWindow::OnSwitchPlayerSlot() {
  SCRIPTED(DanceWaitingWindow, OnSwitchPlayerSlot);
  // Set even when there is no room, while the list itself is only rebuilt for an existing one.
  _needRepos = true;
  if (Room::CurrentRoom()) UpdateMemberList();
}

// Buttons

void DanceWaitingWindow::OnBegin() {
  SCRIPTED(DanceWaitingWindow, OnBegin);
  // The order matters: MayStart comes first, so a refused attempt doesn't set _isStart. The
  // exchange returns the old value, so the first tap passes and sets the flag, and further taps
  // end here until an answer, a reconnect or a new opening clears it.
  if (!Here().MayStart() || std::exchange(_isStart, true)) return;
  if (IsMaster()) Room::SetRoomRandomType();
  Room::StartGameReq(0);
}

void DanceWaitingWindow::StartGameRes(const Bytes& stream) {
  SCRIPTED(DanceWaitingWindow, StartGameRes, stream);
  // The answer isn't read: whatever it says, the request is no longer pending and Begin may work
  // again.
  _isStart = false;
}

void DanceWaitingWindow::OnReady() {
  SCRIPTED(DanceWaitingWindow, OnReady);
  constexpr float kPauseSeconds = 1;
  if (!_inSofa) return TopUI::Instance().ShowTip(kTakePlaceFirst);
  const auto now = static_cast<float>(Time::Real());
  // Only an accepted tap moves the time. After one at 10.0 seconds, a tap at 11.0 is still
  // refused, since the difference equals the pause, and one at 11.5 passes. Refused taps don't
  // prolong the wait.
  if (now - _lastClickTime <= kPauseSeconds) return TopUI::Instance().ShowTip(Texts::kNotSoFast);
  _lastClickTime = now;
  Room::ReadyGameReq(true);
}

// Has no pause of its own and leaves _lastClickTime alone, so withdrawing works at once, but
// getting ready again still has to wait.
void DanceWaitingWindow::OnCancel() {
  SCRIPTED(DanceWaitingWindow, OnCancel);
  Room::ReadyGameReq(false);
}

void DanceWaitingWindow::OnWatch() {
  SCRIPTED(DanceWaitingWindow, OnWatch);
  SecondTaps::Ignore();
  // The master can't go to watch while the room has a single dancer. With two dancers, or for
  // another player, _inSofa decides between the request and the tip.
  if (Here().GetDancePlayerNum() == 1 && IsMaster())
    TopUI::Instance().ShowTip(kSomebodyHasToDance);
  else if (_inSofa)
    Client::Send<Qm::CS_PacketEnterAudienceSlotReq>();
  else
    TopUI::Instance().ShowTip(kWatchingAlready);
}

void DanceWaitingWindow::OnEnter() {
  SCRIPTED(DanceWaitingWindow, OnEnter);
  Client::Send<Qm::CS_PacketEnterUserSlotReq>();
}

void DanceWaitingWindow::JoinTeam(Qm::TEAMIDX team) {
  // Sends nothing without team mode or for the player's present team. The redraw below is needed
  // even then, because the tap itself may have changed the toggle.
  if (Here().RoomInfo->teammode >= 1 && Here().PlayerTeam(Self()) != static_cast<int>(team))
    Client::Send<Qm::CS_PacketChangeTeamReq>([&](auto& request) { request.team = team; });
  // The toggle shows the server's team, not the tapped one.
  TimerManager::Instance().AddFarmeTimer(0, {this, &DanceWaitingWindow::UpdateRoomUI});
}

void DanceWaitingWindow::OnTeamRed() {
  SCRIPTED(DanceWaitingWindow, OnTeamRed);
  JoinTeam(TEAM_RED);
}

void DanceWaitingWindow::OnTeamBlue() {
  SCRIPTED(DanceWaitingWindow, OnTeamBlue);
  JoinTeam(TEAM_BLUE);
}

void DanceWaitingWindow::OnPlace(int slot) {
  SCRIPTED(DanceWaitingWindow, OnPlace, slot);
  // One tap handler serves both ways: a closed slot is asked to open, any other to close. The slot
  // must be in the room's list, as at() throws otherwise.
  const bool isClosed = Here().Players.at(slot)->slotstate == Qm::SLOT_STATE::STATE_CLOSE;
  Room::OperateSlotReq(
      slot, static_cast<int>(isClosed ? Qm::OPERATION::OPERATION_OPEN : Qm::OPERATION::OPERATION_CLOSE));
  SecondTaps::Ignore();
}

// Reached from the settings button and from the bar at the top. Both stay tappable for everybody,
// so the master is told apart here.
void DanceWaitingWindow::OnHostSetting() {
  SCRIPTED(DanceWaitingWindow, OnHostSetting);
  if (IsMaster())
    Qm::UIManager::OpenWindow("DanceSettingWindow");
  else
    TopUI::Instance().ShowTip(kHostChooses);
}

// The guide shows a new player the tutorial film.
void DanceWaitingWindow::GuideSpecialOperation(Args pars) {
  SCRIPTED(DanceWaitingWindow, GuideSpecialOperation, pars);
  constexpr int kShowFilm = 3;
  // The guide's message is shared by several operations, so anything but the film is ignored.
  // Count and type are tested before the value is read.
  if (pars.size() == 0 || !pars[0].Is<int>() || pars.Get<int>(0) != kShowFilm) return;
  Qm::UIManager::CloseWindow(Name());
  DanceMovieMgr::Instance().Start(DanceMovieMgr::GameType::dance, true);
}
