#include "client/app/application.hpp"

#include <sys/time.h>
#include <unistd.h>

#include <csignal>
#include <future>
#include <thread>

#include "client/app/game_start.hpp"
#include "client/app/game_updater.hpp"
#include "client/config/client_configs.hpp"
#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/debugger.hpp"
#include "client/core/game.hpp"
#include "client/core/lua_manager.hpp"
#include "client/core/native.hpp"
#include "client/model/rooms/room.hpp"
#include "client/resources/packaged_files.hpp"
#include "client/resources/resource_manager.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/avatar/dancing_editor_controller.hpp"
#include "engine/base/routines_end.hpp"
#include "engine/base/time.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/device/memory.hpp"
#include "engine/device/phone.hpp"
#include "engine/device/settings.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "engine/script/script.hpp"
#include "engine/sound/microphone.hpp"
#include "engine/sound/sound.hpp"
#include "engine/sound/sound_card.hpp"
#include "engine/templates/scenes.hpp"
#include "engine/widgets/interface.hpp"

namespace {

void ReadBuildSettings() {
  auto file = StreamingAssetLoad::GetFile("setting.txt");
  if (!file) return LogError("The package has no build settings.");
  RunGuarded("reading the build settings",
             [&] { Game::BuildSettings = ClientBuildSettings::Read(file->ReadAll()); });
}

// Dragging a slider changes a setting in each frame, and each save waits for the disk.
void SaveSettingsEachSecond() {
  static double next = 0;
  if (Time::Real() < next) return;
  next = Time::Real() + 1;
  Settings::Save();
}

// Resets state outside the managers: Lua callbacks, and the room of a running playback.
void ClearCallbacksAndReplay() {
  Room::Replay = nullptr;
  Room::TaskLeaveCallback = nullptr;
  DancingEditorController::onStart = DancingEditorController::onDestroy = nullptr;
}

// Clears the main scene for new scripts, since its objects listen to managers destroyed here.
void ClearMainScene() {
  Qm::UIManager::CloseAllWindow();
  for (Node* node : std::vector(World::PersistentScene().Roots()))
    if (!node->Get<GameStart>() && !node->Get<GameUpdater>() && !node->Get<MobileMessageAcceptor>())
      DestroyNow(node);
  World::Open("Restart", false);
  Singletons::Clear();
  StopAllRoutines();
  ClearCallbacksAndReplay();
}

// Ends the program in ten seconds, even if a script never returns or starts the game again.
void LimitEnding() {
  constexpr unsigned kLongest = 10;
  itimerval left{};
  getitimer(ITIMER_REAL, &left);
  if (!timerisset(&left.it_value)) alarm(kLongest);
}

void (*closeWindow)(int) = nullptr;
void EndAfterSignal(int signal) {
  LimitEnding();
  closeWindow(signal);
}

// Limits the time also after SIGINT and SIGTERM, which close the window: a script may be in an endless loop.
void WatchSignals() {
  for (const int signal : {SIGINT, SIGTERM}) {
    struct sigaction action{};
    sigaction(signal, nullptr, &action);
    const auto before = std::exchange(action.sa_handler, EndAfterSignal);
    if (before == SIG_DFL || before == SIG_IGN || before == EndAfterSignal) continue;  // there is no window
    closeWindow = before;
    sigaction(signal, &action, nullptr);
  }
}

}  // namespace

void Application::Start(const Options& options) {
  static const bool once = [] {
    PreferLargePages();
    World::On(World::Phase::After, "saving the settings", SaveSettingsEachSecond);
    LuaManager::AddRestartStep(ClearMainScene);
    return true;
  }();
  static_cast<void>(once);
  Device::persistentPath = options.home;
  Device::dataPath = options.package;
  Device::quit = false;
  Files::MakeFolder(options.home);
  Settings::Open(Files::Join(options.home, "settings.json"));
  auto reading = std::async(std::launch::async, ReadBuildSettings);  // runs while the window opens
  constexpr const char* kWindowTitle = "Tamboree";
  constexpr int kWindowWidth = 1280, kWindowHeight = 720;
  Screen::Open(!options.draws   ? Screen::Kind::None
               : options.window ? Screen::Kind::Window
                                : Screen::Kind::Offscreen,
               options.window ? kWindowWidth : InterfaceRoot::kWidth,
               options.window ? kWindowHeight : InterfaceRoot::kHeight, kWindowTitle);
  WatchSignals();
  reading.get();
  Debugger::Start(options.home, Game::BuildSettings.Debug);
  // Uses the sound card's latency as the music offset, unless the player has set one.
  if (options.window && Sound::Open() && !Settings::Has("MusicOffset"))
    Settings::SetFloat("MusicOffset", static_cast<float>(SoundCardLatency()));
  (new Node("GameStart"))->Add<GameStart>();
}

void Application::Frame(double seconds) { World::Frame(seconds); }

void Application::Run() {
  double last = Time::Real(), next = last;
  while (!Device::quit && !Screen::WantsToQuit()) {
    const double beat = 1.0 / Device::framesPerSecond, now = Time::Real();
    if (now > next + beat) next = now;
    // Uses the planned time: sleeping is inexact, and fixed steps would run zero times in one frame, twice in
    // the next.
    World::Frame(next - std::exchange(last, next));
    next = std::max(next + beat, Time::Real());  // the next frame makes up for oversleeping
    Screen::RestUntil(next);
  }
  Settings::Save();
  LimitEnding();
  World::Quit();
  Stop();
}

void Application::Stop() {
  Room::SetCurrentRoom(nullptr);
  World::Clear();
  Scenes::CancelLoads();
  Singletons::Clear();
  StopAllRoutines();  // managers do not stop their own routines
  ClearCallbacksAndReplay();
  HostCallLuaFunctions::Release();
  Script::Stop();
  Settings::Save();
  Microphone::Stop();  // its thread would write into freed memory
  Sound::Close();
  Screen::Close();
  Debugger::Stop();
}
