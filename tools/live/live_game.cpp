/*
 * Runs the client and its servers in one process and signs a prepared player in. The constructor
 * goes from servers to client to account to avatar to sign-in, because each stage uses the one
 * before. Afterwards, without a window, the eachFrame hook moves the shared clock, the connection
 * and the server along with every frame of the client.
 */
#include "tools/live/live_game.hpp"

#include "client/app/application.hpp"
#include "client/config/client_configs.hpp"
#include "client/core/lua_manager.hpp"
#include "client/model/voice/audio_transcode_thread.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/device/device.hpp"
#include "engine/script/script.hpp"
#include "engine/sound/settle.hpp"
#include "server/http/feedback_service.hpp"
#include "server/http/media_service.hpp"
#include "server/http/update_service.hpp"
#include "tools/journey/guest.hpp"
#include "tools/live/new_player.hpp"

LiveGame::LiveGame(const Options& options)
    : Player(options.pictures),
      server({.content = options.content, .tables = options.content + "/tables"}),
      options(options) {
  // The update service is given this connection's port in place of the server's, so the client's
  // traffic passes through it.
  if (options.lineDelay > 0) line.emplace(server.Port());
  ServeUpdates(updates, options.content, line ? line->Port() : server.Port());
  Launch();
  ServeMedia(updates, server, Device::persistentPath + "/uploads");
  ServeFeedback(updates, server, Device::persistentPath + "/uploads/feedback");
  server.Do([&] {
    std::string password;
    server.accounts.Add("Founder");
    usersn = server.accounts.Guest(Device::Id(), password);
  });
  // Must precede SignIn, which waits for the square and has no steps for making an avatar.
  NewPlayer::Make(server, usersn, "Juno", Qm::GENDER::GENDER_FEMALE);
  SignIn();
  if (options.window) return;
  // The clock turns first, so deliveries and server jobs due by the new time happen before the
  // world's frame. Waiting for the audio threads keeps the result of a frame independent of their
  // speed.
  eachFrame = [this](double seconds) {
    Time::Turn(seconds);
    if (line) line->Deliver();
    server.Do([] {});  // runs the server's due jobs
    AudioTranscodeThread::WaitForAll();
    WaitForSoundDecoding();
  };
  // Set only now, so that launching and signing in are not slowed down.
  if (line) line->delay = options.lineDelay;
  // Waits for the server's first messages: handled a few per frame, they would delay what a test requests.
  constexpr double kEntrance = 1;
  Seconds(kEntrance);
}

void LiveGame::Launch() {
  Application::Start({.package = "build/content/package.zip",
                      .home = options.home,
                      .window = options.window,
                      .draws = options.draws});
  Until("the scripts", [] { return LuaManager::Exists() && LuaManager::Instance().IsRunning(); });
  // Belongs to every launch, as Restart starts the client anew and must find the local update
  // server again.
  ClientConfigs::Instance().gateways = ClientConfigs::Instance().gateways2 = updates.Url() + "gateway.txt";
}

void LiveGame::SignIn() {
  constexpr double kLaunchSeconds = 120;  // with sanitizers, on a busy machine
  WaitFor("LoginWindow", kLaunchSeconds);
  SignInAsGuest(*this);
  // News may already cover the square.
  Until(
      "the square", [&] { return Sees("CommunityWindow") && !Sees("/TopUI/Loading/Picture"); },
      kLaunchSeconds);
}

// Only the client stops; the servers keep running, with Juno's account and avatar, so SignIn finds
// her again.
void LiveGame::Restart() {
  Application::Stop();
  Launch();
  SignIn();
}

// `running` is the last member and so is destroyed first. This also happens when the constructor's
// body throws, as all members exist by then.
LiveGame::Running::~Running() { Application::Stop(); }

void LiveGame::Open(const std::string& window, Args pars) {
  Qm::UIManager::OpenWindow(window, pars);
  // Looked up without a frame in between, so a window that is not open straight after the call
  // counts as a failure.
  UIWindow* opened = Qm::UIManager::GetWindow(window);
  if (!opened || !opened->IsOpen()) throw std::runtime_error("no window opens as " + window);
  constexpr double kOpeningSeconds = 0.5;
  Seconds(kOpeningSeconds);
}

Value LiveGame::Lua(const std::string& source) { return Script::Run(source, "the player"); }
