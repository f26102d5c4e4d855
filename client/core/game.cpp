/*
 * Holds the one main object, hands its life cycle on to Upstairs, and runs delayed calls as its
 * coroutines. Wake registers the instance before it tells Upstairs that the game exists. Update
 * notes the time of each frame, and OnPause relies on that note to work out how long the game was
 * away.
 */
#include "client/core/game.hpp"

#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/native.hpp"
#include "client/core/upstairs.hpp"
#include "client/core/waits.hpp"
#include "engine/base/time.hpp"
#include "engine/objects/world.hpp"

CLASS(Game, LuaBehaviour);
FIELDS(Game, versionStr, VERSION_LANGUAGE, BuildSettings);

// The same object may wake again, but a second one throws before it can replace the first.
void Game::Wake() {
  if (instance && instance.get() != this) throw std::runtime_error("there is one main object already");
  instance = this;
  LuaBehaviour::Wake();
  World::KeepAcrossScenes(node);
  Upstairs::OnGameCreated();
}

void Game::Start() { Upstairs::OnGameStarted(); }

void Game::Update() { lastFrameAt = Time::Real(); }

void Game::OnDestroy() { Upstairs::OnGameEnded(); }

// A count below 1 calls `function` before this returns, so callers must be ready for it to run
// inside their own call.
void Game::DelayFrames(int frames, MethodCallback3 function, Args parameters) {
  SCRIPTED(Game, DelayFrames, frames, function, parameters);
  if (frames < 1) return function(parameters);
  Run(RunAfterFrames(frames, function, parameters), "DelayFrames");
}

void Game::DelayTime(float seconds, MethodCallback3 function, Args arguments) {
  SCRIPTED(Game, DelayTime, seconds, function, arguments);
  Run(RunAfterSeconds(seconds, function, arguments), "DelayTime");
}

void Game::RestartGame() {
  SCRIPTED_STATIC(Game, RestartGame);
  RunGuarded("restarting the game", [] { NativeFunctions::Restart(); });
}

// The name given to Run must match the one that IsRunning looks for, or repeated calls would start
// several trackers.
void Game::StartGetGPS() {
  SCRIPTED(Game, StartGetGPS);
  if (!Routines::IsRunning(this, "StartGPS")) Run(Upstairs::TrackDeviceLocation(), "StartGPS");
}

// Assigning VERSION_LANGUAGE directly would leave the old font in place.
void Game::SetVERSION_LANGUAGE(std::string language) {
  SCRIPTED(Game, SetVERSION_LANGUAGE, language);
  VERSION_LANGUAGE = language;
  Upstairs::ChooseFont(language);
}

// Time away counts from the last frame. With that frame at 100 s, a pause reported at 700 s and a
// return at 700.5 s, `away` is 600.5, not 0.5. The reconnect message goes out last, after Upstairs
// has handled the return.
void Game::OnPause(bool paused) {
  ClientMsgDispatcher::Instance().Dispatch(MH_Activity, MA_Refresh, {paused});
  float away = paused ? 0 : static_cast<float>(Time::Real() - pausedAt);
  if (paused) pausedAt = lastFrameAt;  // a sleeping computer reports the pause on waking
  Upstairs::OnGamePaused(paused, away);
  if (!paused) ClientMsgDispatcher::Instance().Dispatch(MH_Reconnect, MA_Refresh, {away});
}

void Game::OnFocus(bool gained) { ClientMsgDispatcher::Instance().Dispatch(MH_Activity, MA_Focus, {gained}); }
