/*
 * Plays a tutorial's cues as overlays above the match. Opening the window starts a short countdown
 * in updates, after which the rows for the current game type are loaded and sorted by time. Each
 * step of the clock then starts the cues that have come due, on an idle overlay of the right kind
 * or on a new copy of its template. The clock adds up frame times until the first music tick and
 * follows the music's own time from then on. An overlay that ends goes back to the idle list
 * through its callback.
 */
#include "client/game/tutorial/dance_movie_window.hpp"

#include "client/config/local_config_files.hpp"
#include "client/config/rows/guides.hpp"
#include "client/core/helper.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/tutorial/dance_movie_mgr.hpp"
#include "engine/graphics/camera.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/input/input.hpp"
#include "engine/physics/physics.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(DanceMovieWindow, UIWindow);
FIELDS(DanceMovieWindow, _totaltime);

using UIName = DanceMovieConfigCell::UIName;

void DanceMovieWindow::OnInit() {
  SCRIPTED(DanceMovieWindow, OnInit);
  Listen(MH_Activity, MA_Refresh, {this, &DanceMovieWindow::IgnoreNextDelay});
  Listen(MH_Guild, MA_Show, {this, &DanceMovieWindow::onGuildBegin});
  Listen(MH_TickBeat, MA_RESET, {this, &DanceMovieWindow::onTick});
}

void DanceMovieWindow::OnOpen(Args pars) {
  SCRIPTED(DanceMovieWindow, OnOpen, pars);
  constexpr int kUpdatesUntilLoad = 3;  // by then the frame has the screen's size
  UIWindow::OnOpen(pars);
  _gametype = DanceMovieMgr::Instance().gamemovietype;
  // The first three are the templates that getfreeActionCell2Work copies; the other two belong to
  // checkTool, which shows them on a click.
  for (auto* path : {"bg/finger", "bg/talk", "bg/ring", "bg/Sprite", "bg/left/lab"})
    GetChild(path)->SetActive(false);
  if (DanceMovieMgr::Instance().IsGuide) GetChildComponent<BoxCollider>("bg")->SetEnabled(true);
  _updatecountdown = kUpdatesUntilLoad;
  StartUpdate();
}

bool DanceMovieWindow::OnUpdate(float time) {
  SCRIPTED(DanceMovieWindow, OnUpdate, time);
  // Counts 3, 2, 1 and loads on the third update; at 0 the test fails, so each opening loads once.
  if (_updatecountdown > 0 && --_updatecountdown == 0) loadconfig();
  // Frame time drives the clock only until onTick sets _musicstart; otherwise both would move it.
  if (_startmove && !_musicstart) MoveTick(time);
  // The countdown must be over, because the queue is also empty before loading and would look like
  // the end of the cues. Clearing the flag makes each request act once.
  if (_autohidecollider && _updatecountdown == 0 && _cfgcells.empty() && _workDanceMovieActions.empty()) {
    for (auto* path : {"bg", "bg/Container"}) GetChildComponent<BoxCollider>(path)->SetEnabled(false);
    _autohidecollider = false;
  }
  return false;
}

void DanceMovieWindow::AutoHideCollider() {
  SCRIPTED(DanceMovieWindow, AutoHideCollider);
  _autohidecollider = true;
}

void DanceMovieWindow::TimeCorrect() { SCRIPTED(DanceMovieWindow, TimeCorrect); }

Vector2 DanceMovieWindow::FrameSize() {
  auto frame = GetChildComponent<Widget>("bg");
  return Vector2(frame->Width(), frame->Height());
}

CoordinateConver& DanceMovieWindow::CoordinateConverter() {
  // Built on first use and kept, with the frame's size at that moment, so the first use has to
  // wait until the frame has its final size.
  if (!_conver) _conver = std::make_shared<CoordinateConver>(Root.get(), FrameSize().x, FrameSize().y);
  return *_conver;
}

void DanceMovieWindow::loadconfig() {
  SCRIPTED(DanceMovieWindow, loadconfig);
  _cfgcells.clear();
  for (auto& row : LocalDanceMovieConfigFile("DanceMovie.csv").GetCfg()) {
    if (row->mode != DanceMovieConfigCell::NameOf(_gametype)) continue;
    try {
      // A row that can't be read is logged and left out; the remaining rows still load.
      _cfgcells.push_back(DanceMovieConfigCell::Read(*row, _gametype, CoordinateConverter()));
    } catch (const std::exception& error) {
      LogError(Format("cue {0} at {1} of {2}: {3}", row->uiname, row->time, row->mode, error.what()));
    }
  }
  // MoveTick looks only at the front, so the queue must be in order of time. The stable sort keeps
  // cues of equal time in file order.
  std::ranges::stable_sort(_cfgcells, {}, &DanceMovieConfigCell::time);
}

// The clock

void DanceMovieWindow::onGuildBegin(Args pars) {
  SCRIPTED(DanceMovieWindow, onGuildBegin, pars);
  startMove();
}

void DanceMovieWindow::startMove() {
  SCRIPTED(DanceMovieWindow, startMove);
  _startmove = true;
}

void DanceMovieWindow::IgnoreNextDelay(Args pars) {
  SCRIPTED(DanceMovieWindow, IgnoreNextDelay, pars);
  _ignorenext = true;
}

void DanceMovieWindow::onTick(Args o) {
  SCRIPTED(DanceMovieWindow, onTick, o);
  constexpr float kCountDown = 4;  // seconds; the classic mode counts down within its music
  _musicstart = true;
  // In a replay outside the classic mode, music time 10 puts the cues' clock at 14. Without a
  // replay the difference keeps its value, 0 at the start.
  if (const auto room = GameRecordManager::Instance().GetRoom();
      room && GameRecordManager::Instance().IsReplay())
    _musictimediff = room->RoomInfo->gamemode == Qm::GAMEMODE::SINGLE_GAMEMODE_CLASSIC ? 0 : kCountDown;
  MoveTick(o.Get<float>(0));
}

void DanceMovieWindow::MoveTick(float t) {
  SCRIPTED(DanceMovieWindow, MoveTick, t);
  // The flag is used up by the next call in any case, but drops the time only before the music:
  // there t is a step, later it is a position that must not be zeroed.
  if (std::exchange(_ignorenext, false) && !_musicstart) t = 0;
  if (!_startmove) return;
  // Before the music, a step of 0.5 takes the clock from 2 to 2.5. With music, t replaces the old
  // total, so ticks that were dropped before startMove are caught up by the next one.
  _totaltime = t + (_musicstart ? _musictimediff : _totaltime);
  // A loop, since one step of the clock can pass several cues.
  while (!_cfgcells.empty() && _cfgcells.front().time <= _totaltime) {
    _handlecfgcells.push_back(std::move(_cfgcells.front()));
    _cfgcells.pop_front();
    const Ref<DanceMovieAction> cell = getfreeActionCell2Work(_handlecfgcells.back().uiname);
    cell->setCfg(_handlecfgcells.back());
    cell->beginMove();
  }
}

// Cues

DanceMovieAction* DanceMovieWindow::getfreeActionCell2Work(UIName name) {
  SCRIPTED(DanceMovieWindow, getfreeActionCell2Work, name);
  auto& idle = _freeDanceMovieActions;
  auto& running = _workDanceMovieActions;
  const DanceMovieAction::EndCallback ended{this, &DanceMovieWindow::DestroyCallBack};
  auto copy = [&](const char* path) { return PrefabManager::Instantiate(GetChild(path)); };
  // The overlay joins the running list before it leaves the idle one, so it has an owner
  // throughout.
  if (auto found = std::ranges::find(idle, name, &DanceMovieAction::uiname); found != idle.end()) {
    running.push_back(*found);
    idle.erase(found);
  } else if (name == UIName::ring) {
    running.push_back(std::make_shared<DanceMovieRing>(copy("bg/ring"), ended));
  } else if (name == UIName::finger) {
    running.push_back(std::make_shared<DanceMovieFinger>(copy("bg/finger"), ended));
  } else {
    running.push_back(std::make_shared<DanceMovieTalk>(copy("bg/talk"), ended));
  }
  return running.back().get();
}

void DanceMovieWindow::DestroyCallBack(DanceMovieAction* cell) {
  SCRIPTED(DanceMovieWindow, DestroyCallBack, cell);
  // A repeated end of the same overlay finds nothing here, so it can't enter the idle list twice.
  auto found = std::ranges::find_if(_workDanceMovieActions, [&](auto& each) { return each.get() == cell; });
  if (found == _workDanceMovieActions.end()) return;
  _freeDanceMovieActions.push_back(*found);
  _workDanceMovieActions.erase(found);
}

void DanceMovieWindow::checkTool(Node* go, bool press) {
  SCRIPTED(DanceMovieWindow, checkTool, go, press);
  constexpr int kBottomLeft = 6;
  if (Input::MouseDown(0)) {
    const Vector2 frame = FrameSize();
    // Scales screen pixels to frame units: with a 1600 by 900 screen and a 1280 by 720 frame,
    // (800, 450) becomes (640, 360).
    const Vector2 point = Input::MousePosition() * frame / Vector2(Screen::Width(), Screen::Height());
    auto label = GetChildComponent<Label>("bg/left/lab");
    label->node->SetActive(true);
    label->SetText(Format(Helper::GetLanguage("lesson_film_pointer"), static_cast<int>(point.x + 0.5f),
                          static_cast<int>(point.y + 0.5f), frame.x, frame.y, _totaltime));
    // The converter may still hold the size from its first use.
    CoordinateConverter().setWindowSize(frame);
    GetChild("bg/Sprite")->SetActive(true);
    GetChild("bg/Sprite")->SetLocalPosition(CoordinateConverter().getPosition(kBottomLeft, point.x, point.y));
  }
  if (Input::KeyDown(static_cast<Key>('z')))
    Screen::Shot().Save(Format("{0}{1}.png", GameRecordManager::Instance().savePath, ++_increasenum));
}
