/*
 * Holds what the windows of a ladder fight have in common: filling in fighters and songs, passing
 * on clip events and timing repeated calls. Clip events go out as numbered messages, and the
 * listening window decides what a number means: 1 hides two nodes of the opening, but starts the
 * score count in the result window. Two small windows close themselves, one on such an event, the
 * other on a timer.
 */
#include "client/rooms/ladder/fight_parts.hpp"

#include "client/core/helper.hpp"
#include "client/core/timer_manager.hpp"
#include "client/model/player/role_data.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/rooms/ladder/game_badge_cell.hpp"
#include "client/ui/ui_manager.hpp"

using Tick = DanceGame1v1Window::Tick;

CLASS(DanceGameLadderHideUI, LuaBehaviour);
FIELDS(DanceGameLadderHideUI, _hideUIs, _timeLab, _timecutdown);
CLASS(DanceGame1v1FightBeginAnimFinish, LuaBehaviour);
CLASS(LadderCrazykillingAnim, UIWindow);
CLASS(LadderOKMask, UIWindow);
FIELDS(LadderOKMask, _autotime);
CLASS(DanceGame1v1Window, UIWindow);
RECORD(Tick);
CONSTRUCTOR(Tick, float, MethodCallback1, int);
FIELDS(Tick, fun);
METHODS(Tick, num);

void FightCards::ShowHead(UIWindow& window, const std::string& path, const Qm::PacketBaseInfo& player) {
  window.GetChildComponent<Label>(path + "/LabelLevel")->SetText(Format("Lv{0}", player.level));
  RoleData::GetHeadIcon(player.usersn, window.GetChildComponent<Image>(path + "/TextureIcon"), player.icon,
                        player.headurl, player.headmd5);
}

// The points are passed in because the opening shows those from before the fight, while the result
// window adds the gain.
void FightCards::ShowFighter(UIWindow& window, const std::string& path, const Qm::PacketSlotUserInfo& fighter,
                             int points) {
  auto& guild = fighter.guildinfo;
  ShowHead(window, path + "/icon", *fighter.baseinfo);
  window.GetChildComponent<Label>(path + "/name")->SetText(fighter.baseinfo->nick);
  // No guild and a guild with id 0 both leave the label blank.
  window.GetChildComponent<Label>(path + "/family")->SetText(guild && guild->guildid ? guild->guildname : "");
  window.GetChildComponent<Label>(path + "/num")->SetText(std::to_string(points));
  window.GetChildComponent<GameBadgeCell>(path + "/huizhang")->SetExp(points);
}

void FightCards::ShowSong(UIWindow& window, const Qm::PacketRoomInfo& room) {
  // The last two digits of gamemode select the text: a mode of 203 would give 380 + 3 = 383.
  constexpr int kModes = 380;
  auto song = MusicManager::Instance().GetDanceSongData(room.musicid);
  window.GetChildComponent<Label>("mask/center/name")->SetText(song ? song->Name() : "");
  window.GetChildComponent<Label>("mask/center/mode")
      ->SetText(Helper::GetLanguage(kModes + static_cast<int>(room.gamemode) % 100));
}

void DanceGameLadderHideUI::Hide() {
  SCRIPTED(DanceGameLadderHideUI, Hide);
  // Scaling to zero hides the widgets but leaves their nodes active.
  for (auto& part : _hideUIs) part->SetLocalScale(Vector3(0));
}

// The value is one less than the number in the method's name: AnimationFinish2 sends 1 and
// AnimationFinish7 sends 6. A new clip event needs a value that the listeners do not already use.
#define RAISES(Method, value)                                                    \
  void DanceGame1v1FightBeginAnimFinish::Method() {                              \
    SCRIPTED(DanceGame1v1FightBeginAnimFinish, Method);                          \
    ClientMsgDispatcher::Instance().Dispatch(MH_Ladder, MA_LadderAnim, {value}); \
  }
RAISES(AnimationFinish, 0)
RAISES(AnimationFinish2, 1)
RAISES(AnimationFinish3, 2)
RAISES(AnimationFinish4, 3)
RAISES(AnimationFinish5, 4)
RAISES(AnimationFinish6, 5)
RAISES(AnimationFinish7, 6)

void LadderCrazykillingAnim::OnInit() {
  SCRIPTED(LadderCrazykillingAnim, OnInit);
  Listen(MH_Ladder, MA_LadderAnim, {this, &LadderCrazykillingAnim::onAnimFinish});
}

void LadderCrazykillingAnim::OnDestroy() {
  SCRIPTED(LadderCrazykillingAnim, OnDestroy);
  StopListening();
}

void LadderCrazykillingAnim::onAnimFinish(Args args) {
  SCRIPTED(LadderCrazykillingAnim, onAnimFinish, args);
  constexpr int kOver = 6;
  // Closing is left to a timer, so that the window does not close in the middle of the message it
  // is handling.
  if (args.Get<int>(0, 0) == kOver)
    TimerManager::Instance().AddFarmeTimer(1, {this, &LadderCrazykillingAnim::WaitClose});
}

void LadderCrazykillingAnim::WaitClose(Args args) {
  SCRIPTED(LadderCrazykillingAnim, WaitClose, args);
  Qm::UIManager::CloseWindow(Name());
}

void LadderOKMask::OnOpen(Args pars) {
  SCRIPTED(LadderOKMask, OnOpen, pars);
  UIWindow::OnOpen(pars);
  TimerManager::Instance().AddTimer(_autotime, {this, &LadderOKMask::AutoClose});
}

void LadderOKMask::OnClose() {
  SCRIPTED(LadderOKMask, OnClose);
  // Without this, the timer would still call AutoClose after the window was closed by other means.
  TimerManager::Instance().DelTimer({this, &LadderOKMask::AutoClose});
  UIWindow::OnClose();
}

void LadderOKMask::AutoClose(Args args) {
  SCRIPTED(LadderOKMask, AutoClose, args);
  Qm::UIManager::CloseWindow(Name());
}

Tick::Tick(float totaltime, MethodCallback1 fun, int maxnum)
    : fun(std::move(fun)), _time(Time::Real()), _totaltime(totaltime), _maxnum(maxnum) {}

bool Tick::update() {
  SCRIPTED(Tick, update);
  // Measured from the start, not from the previous call. With a _totaltime of 2, calls are due at
  // 2, 4 and 6 seconds, and if the first comes at 2.5 the second is still due at 4. Overdue calls
  // are made up one per update.
  if (_break || Time::Real() - _time < static_cast<double>(_totaltime) * _num) return false;
  // Updated before the call, so `fun` may call reset() without having its effect overwritten.
  // Inside `fun`, num() already gives the next number.
  _break = ++_num > _maxnum;
  if (fun) fun();
  return true;
}

// Also revives a Tick that has made its last call. Interval and maximum stay the same.
void Tick::reset() {
  SCRIPTED(Tick, reset);
  _time = Time::Real();
  _num = 1;
  _break = false;
}
