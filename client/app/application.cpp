#include "client/app/application.hpp"

#include <future>
#include <thread>

#include "client/app/game_start.hpp"
#include "client/app/game_updater.hpp"
#include "client/config/client_configs.hpp"
#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/debugger.hpp"
#include "client/core/dir_container.hpp"
#include "client/core/elsewhere.hpp"
#include "client/core/game.hpp"
#include "client/core/helper.hpp"
#include "client/core/local_texture_cache.hpp"
#include "client/core/lua_manager.hpp"
#include "client/core/native.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/model/room/room.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/resources/packaged_files.hpp"
#include "client/resources/resource_loader.hpp"
#include "client/resources/resource_manager.hpp"
#include "client/ui/boxes/message_boxes.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/ui/widgets/ui_label.hpp"
#include "client/world/avatar/dancing_editor_controller.hpp"
#include "engine/base/routines_end.hpp"
#include "engine/base/time.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/device/phone.hpp"
#include "engine/device/settings.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "engine/script/script.hpp"
#include "engine/sound/sound.hpp"
#include "engine/widgets/interface.hpp"

namespace {

void ReadBuildSettings() {
  auto file = StreamingAssetLoad::GetFile("setting.txt");
  if (!file) return LogError("The package has no build settings.");
  Guarded("reading the build settings",
          [&] { Game::BuildSettings = ClientBuildSettings::Read(file->ReadAll()); });
}

// Where a lower room needs something of a higher one, it says so with a callback; here they meet.
void Connect() {
  LuaManager::readInstalled = [](std::string path) -> std::optional<std::string> {
    return Common::ResourceLoader::LoadUnpackageResBuffer(path);
  };
  Helper::bundleFile = [](std::string path) {
    auto entry = Common::ResourceManager::Instance().GetResourceData(
        Common::ResourceManager::Instance().GetResourceKey(path).value_or(""));
    return entry ? "files/" + Common::ResourceManager::GetResourceFileName(entry->key, entry->suffix) : path;
  };
  LocalTextureCache::unloadUnused = [] { Common::ResourceManager::UnloadUnusedAssets(); };
  Game::steps.made = [](Game&) {
    GameNetHandler::Instance();  // hears the server before all others
    Elsewhere::Call("sdkhelper.Init");
    PrefabManager::Load("UI/LD/Install/RetainShader", nullptr);
  };
  Game::steps.paused = [](bool paused, float secondsAway) {
    constexpr float kTimeToChangeSettings = 10;
    GameNetHandler::Instance().QieHouTai(paused);
    if (secondsAway > kTimeToChangeSettings) Elsewhere::Call("RecordPermission.reTestAuth", {Value()});
  };
  Game::steps.ended = [](Game&) { Room::SetCurrentRoom(nullptr); };
  Game::steps.started = [](Game&) {  // all that came with it stays as long
    if (Scene* first = World::FindScene("Game"))
      for (Node* node : std::vector(first->Roots())) World::Keep(node);
    MessageBoxWindowEquipmentWarning::CheckEquipentSupport();
    Elsewhere::Call("RecordPermission.Auth", {Value()});
    DirContainer::Instance().clear();
  };
  Game::steps.chooseFont = GameFonts::Choose;  // for each language that scripts set
}

// What lies outside the managers and may hold a function of the scripts.
void ForgetCallbacks() {
  Room::TaskLeaveCallback = nullptr;
  DancingEditorController::onStart = DancingEditorController::onDestroy = nullptr;
}

// New scripts get a new main scene: what stands in this one listens to managers that end here.
void LetGo() {
  Qm::UIManager::CloseAllWindow();
  for (Node* node : std::vector(World::Persistent().Roots()))
    if (!node->Get<GameStart>() && !node->Get<GameUpdater>() && !node->Get<MobileMessageAcceptor>())
      DestroyNow(node);
  World::Open("Restart", false);
  Singletons::Clear();
  StopAllRoutines();
  ForgetCallbacks();
}

}  // namespace

void Application::Start(const Options& options) {
  Device::persistentPath = options.home;
  Device::dataPath = options.package;
  Device::quit = false;
  Files::MakeFolder(options.home);
  Settings::Open(Files::Join(options.home, "settings.json"));
  auto reading = std::async(std::launch::async, ReadBuildSettings);  // opening the package takes a while, too
  constexpr const char* kWindowTitle = "Tamboree";
  Screen::Open(!options.draws   ? Screen::Kind::None
               : options.window ? Screen::Kind::Window
                                : Screen::Kind::Offscreen,
               InterfaceRoot::kWidth, InterfaceRoot::kHeight, kWindowTitle);
  reading.get();
  Debugger::Start(options.home, Game::BuildSettings.Debug);
  if (options.window) Sound::Open();
  static const bool once = [] {
    World::On(World::Phase::After, "saving the settings", Settings::Save);
    LuaManager::BeforeRestart(LetGo);
    return true;
  }();
  static_cast<void>(once);
  Connect();
  (new Node("GameStart"))->Add<GameStart>();
}

void Application::Frame(double seconds) { World::Frame(seconds); }

void Application::Run() {
  double last = Time::Real();
  while (!Device::quit && !Screen::WantsToQuit()) {
    double now = Time::Real();
    World::Frame(now - std::exchange(last, now));
    Screen::RestUntil(now + 1.0 / Device::framesPerSecond);
  }
  World::Quit();
  Stop();
}

void Application::Stop() {
  Room::SetCurrentRoom(nullptr);
  World::Clear();
  Singletons::Clear();
  ForgetCallbacks();
  HostCallLuaFunctions::Release();
  Script::Stop();
  Settings::Save();
  Sound::Close();
  Screen::Close();
  Debugger::Stop();
}
