/*
 * Carries out start-up as one routine on a node that survives scene changes: the crash check, up
 * to five load attempts, the main scene, then the scripts. OnEnable launches that routine, so
 * enabling the component again repeats it, and the steps therefore skip what already exists. Saved
 * settings carry the restart count, the time of the last start and the repair request from one
 * launch to the next. Failed is the way out when the main scene or the scripts do not come up.
 */
#include "client/app/game_start.hpp"

#include "client/app/game_updater.hpp"
#include "client/app/start_texts.hpp"
#include "client/core/game.hpp"
#include "client/core/lua_manager.hpp"
#include "client/core/native.hpp"
#include "client/resources/resource_manager.hpp"
#include "client/resources/scene_loader.hpp"
#include "engine/base/time.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/device/settings.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"

CLASS(GameStart, LuaBehaviour);

namespace {
constexpr int kTries = 5;
constexpr int kRestarts = 2, kRestartSeconds = 300;

struct Dialog {  // shown until it is answered
  // The flags are shared pointers, so the dialog's callback and the waiting routine each hold them
  // for as long as they need.
  static Routine Ask(std::string message, std::string ok, std::string cancel, std::shared_ptr<bool> yes) {
    auto answered = std::make_shared<bool>(false);
    NativeFunctions::ShowNativeDialog(StartText("start_title"), message, ok, cancel, [=](bool answer) {
      *yes = answer;
      *answered = true;
    });
    co_await Until([=] { return *answered; });
  }
};

// Loads resources and scripts; each call starts over.
bool LoadGame() {
  return Common::ResourceManager::Instance().Init() && LuaManager::Instance().Init("'Lua.Main'");
}

template <class T>
void CreateNodeIfMissing(const char* name) {
  // Steps may run more than once, and a second updater would process every frame twice.
  if (!World::Find("/" + std::string(name))) (new Node(name))->Add<T>();
}
}  // namespace

void GameStart::Wake() {
  World::KeepAcrossScenes(node);
  Device::keepAwake = true;
  Device::framesPerSecond = 30;
  instance = this;
}

void GameStart::OnEnable() { Run(Steps(), "Steps"); }

void GameStart::RepairAtNextStart() {
  Settings::SetInt("FIX_GAME_CLIENT", 1);
  Settings::Save();
}

Routine GameStart::Steps() {
  CreateNodeIfMissing<GameUpdater>("GameUpdater");
  CreateNodeIfMissing<MobileMessageAcceptor>("MobileMessageAcceptor");
  co_await OfferRepairAfterCrashes();  // first, since loading may be what crashes
  // The player may just have accepted the repair, which asks the app to quit, so nothing should
  // load after that.
  if (Device::quit) co_return;
  bool ready = false;
  // Attempts 1 to 4 are each followed by a one-frame wait and another try; the fifth failure asks
  // the player and ends the routine.
  for (int i = 1; !ready; ++i) {
    RunGuarded("starting the game", [&] { ready = LoadGame(); });
    if (ready) break;
    if (i == kTries) {
      // A repair has to write files, so without write access the dialog only offers to quit. The
      // answer itself is ignored.
      const bool canWrite = Common::ResourceManager::CanWrite();
      co_await Dialog::Ask(canWrite ? StartText("start_broken") : StartText("start_no_room"),
                           canWrite ? StartText("start_repair") : StartText("start_quit"), "",
                           std::make_shared<bool>());
      if (canWrite) RepairAtNextStart();
      NativeFunctions::QuiteGame();
      co_return;
    }
    co_await NextFrame();
  }
  RunGuarded("the window's icon", [] {
    if (const auto icon = Assets::Find<Texture>("UI/LD/app_icon.png")) Screen::SetIcon(icon->Read());
  });
  // When the steps run again the Game object may still exist, and then the scene is not loaded a
  // second time.
  if (!Game::Instance()) RunGuarded("the first scene", [] { Common::SceneLoader::LoadScene("Game"); });
  // The wait also ends when loading stops without producing a Game, which the next line treats as
  // a failure.
  co_await Until([] { return Game::Instance() || !Scenes::IsLoading(); });
  if (!Game::Instance()) co_return Failed();
  LuaManager::Instance().Start();
}

// Offers a repair after more than two restarts, each within five minutes of the previous start.
Routine GameStart::OfferRepairAfterCrashes() {
  int now = static_cast<int>(Time::Utc() / 1000), last = Settings::GetInt("GAME_CLIENT_LAST_START_TIME");
  int since = now - last;  // negative if the clock was set back
  // With the last start at 1000, a start at 1200 adds one to the count, while a start at 1301 is
  // 301 seconds later and resets it to 0. Quick restarts count 1, 2, 3, and the third exceeds
  // kRestarts.
  int restarts =
      since >= 0 && since <= kRestartSeconds ? Settings::GetInt("GAME_CLIENT_RESTART_TIMES") + 1 : 0;
  // Saved before anything loads, so that a crash during loading still leaves its trace for the
  // next start.
  Settings::SetInt("GAME_CLIENT_LAST_START_TIME", now);
  Settings::SetInt("GAME_CLIENT_RESTART_TIMES", restarts);
  Settings::Save();
  if (restarts <= kRestarts || Settings::GetInt("FIX_GAME_CLIENT") == 1) co_return;
  auto yes = std::make_shared<bool>(false);
  co_await Dialog::Ask(StartText("start_stops"), StartText("start_repair"), StartText("start_no"), yes);
  // Either answer starts a new count; otherwise the next quick restart would ask again at once.
  Settings::SetInt("GAME_CLIENT_RESTART_TIMES", 0);
  Settings::Save();
  if (!*yes) co_return;
  RepairAtNextStart();
  NativeFunctions::QuiteGame();
}

// Restarts once in repair mode. If that fails too, tells the player, and quits to repair at the next start.
void GameStart::Failed() {
  // Setting the flag before restarting prevents an endless loop: if it is still set at the next
  // failure, the dialog appears instead of another restart.
  if (Settings::GetInt("FIX_GAME_CLIENT") == 0) {
    RepairAtNextStart();
    return Game::RestartGame();
  }
  NativeFunctions::ShowNativeDialog(StartText("start_title"), StartText("start_broken"),
                                    StartText("start_repair"), [](bool) {
                                      RepairAtNextStart();
                                      NativeFunctions::QuiteGame();
                                    });
}
