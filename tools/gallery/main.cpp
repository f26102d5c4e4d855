// gallery [TEMPLATE or WINDOW] [PICTURE.png] [WIDTHxHEIGHT]: shows a template of the built content
// (UI/LD/ShopWindow), or opens a window by its name, with the game's scripts (WindowGallery); without a name
// all widgets in all states. With a picture's name it draws one picture without a display and ends.
#include <cstdio>

#include "client/app/game_updater.hpp"
#include "client/core/lua_manager.hpp"
#include "client/resources/resource_manager.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "engine/sound/sound.hpp"
#include "engine/templates/scenes.hpp"
#include "engine/templates/template.hpp"
#include "engine/widgets/widgets.hpp"

namespace {

Node* ShowTemplate(const std::string& path) {
  auto load = [](const std::string& name) {
    auto asset = Assets::Load<Template>(name);
    if (!asset) throw std::runtime_error("there is no " + name);
    return asset;
  };
  Node* root = load("UI/Shared/interface.tmpl")->Instantiate();
  root->name = "NormalUI";
  Node* window = load(path)->Instantiate(root->Find("Camera"));
  window->SetActive(true);
  return window;
}

Node* OpenWindow(const std::string& name, const std::string& folder) {
  Device::persistentPath = (std::filesystem::temp_directory_path() / "gallery").string();
  Device::dataPath = Files::Join(folder, "../package.zip");
  Common::ResourceManager::Instance().Init();
  LuaManager::readInstalled = [=](std::string path) { return Files::Read(Files::Join(folder, path)); };
  LuaManager::Instance().Init("'Lua.Main'");
  Scenes::Load("Game");
  (new Node("GameUpdater"))->Add<GameUpdater>();
  World::Frame(0);
  if (!Qm::UIManager::OpenWindow(name)) throw std::runtime_error("no window opens as " + name);
  return Qm::UIManager::GetWindow(name)->Root.get();
}

}  // namespace

int main(int count, char** arguments) try {
  std::string path = "UI/Gallery.tmpl", picture;
  std::vector<std::string> clicks;
  int width = 960, height = 640;
  for (int i = 1; i < count; ++i) {
    std::string word = arguments[i];
    if (word.ends_with(".png"))
      picture = word;
    else if (word.starts_with("click="))
      clicks.push_back(word.substr(6));
    else if (std::sscanf(word.c_str(), "%dx%d", &width, &height) != 2)
      path = word;
  }
  const char* other = std::getenv("ASSETS");
  const std::string folder = other ? other : "build/content/assets";
  Assets::AddSource("built content", Assets::Folder(folder));
  Screen::Open(picture.empty() ? Screen::Kind::Window : Screen::Kind::Offscreen, width, height, path);

  const bool isName = path.find_first_of("/.") == path.npos;
  Node* window =
      isName ? OpenWindow(path, folder) : ShowTemplate(path.ends_with(".tmpl") ? path : path + ".tmpl");
  for (auto& click : clicks) {
    World::Frame(0);
    Node* target = window->Find(click);
    if (!target) throw std::runtime_error("there is no object " + click);
    InterfaceCamera::Click(target);
  }

  if (!picture.empty()) {
    for (int i = 0; i < 40; ++i) World::Frame(1.0 / 30);  // until what moves in has arrived
    Screen::Shot().Save(picture);
    std::printf("%d draw calls\n", Screen::DrawCalls());
    return 0;
  }
  Sound::Open();
  for (double last = Time::Real(); !Screen::WantsToQuit();) {
    double now = Time::Real();
    World::Frame(now - std::exchange(last, now));
  }
} catch (const std::exception& error) {
  return std::fprintf(stderr, "%s\n", error.what()), 1;
}
