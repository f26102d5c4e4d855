// gallery [TEMPLATE or WINDOW] [STEP ...] [PICTURE.png] [WIDTHxHEIGHT]
//
// Shows a template of the built content (UI/mail/Email), or opens a window by its name in a signed-in game
// (BagWindow); without a name, all widgets in all states. With PICTURE.png it draws one picture without a
// display and exits. Steps:
//
//   click=PATH   clicks an object of the template or window
//   with=VALUE   adds a parameter of the window, a number or a text
//   lua=CODE     runs before the window opens, for example to enter a room
#include <unistd.h>

#include <cstdio>

#include "client/app/application.hpp"
#include "client/core/lua_manager.hpp"
#include "client/resources/fetched_pictures.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/device/files.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "engine/sound/sound.hpp"
#include "engine/templates/template.hpp"
#include "engine/widgets/widgets.hpp"
#include "tools/live/live_game.hpp"

namespace {

constexpr double kArrivalSeconds = 1.3;  // seconds until windows have slid in

constexpr const char* kNoteTester = "NotesTestSettingWindow";  // a window that its own script opens

struct Options {
  std::string path = "UI/Gallery.tmpl", picture;
  std::vector<std::string> clicks, scripts;
  std::vector<Value> parameters;
  int width = 960, height = 640;
};

Options ReadOptions(const std::vector<std::string>& words) {
  Options options;
  for (auto& word : words) {
    const std::string value = word.substr(word.find('=') + 1);
    if (word.starts_with("click="))
      options.clicks.push_back(value);
    else if (word.starts_with("lua="))
      options.scripts.push_back(value);
    else if (word.starts_with("with="))
      options.parameters.push_back(ToNumber<int>(value) ? Value(*ToNumber<int>(value)) : Value(value));
    else if (word.ends_with(".png"))
      options.picture = word;
    else if (std::sscanf(word.c_str(), "%dx%d", &options.width, &options.height) != 2)
      options.path = word;
  }
  return options;
}

void ClickThrough(Player& player, Ref<Node> window, const Options& options) {
  for (auto& click : options.clicks) {
    player.Frames(1);
    Node* target = window ? window->Find(click) : nullptr;
    if (!target) throw std::runtime_error("there is no object " + click);
    InterfaceCamera::Click(target);
  }
  if (options.picture.empty()) return;
  player.Seconds(kArrivalSeconds);
  player.Until("the fetched pictures", [] { return !FetchedPictures::IsDownloading(); });
  player.Frames(1);
  Screen::Shot().Save(options.picture);
  std::printf("%d draw calls\n", Screen::DrawCalls());
}

void ShowTemplate(const Options& options) {
  const char* other = std::getenv("ASSETS");
  const std::string folder = other ? other : "build/content/assets";
  Assets::AddSource("built content", Assets::Folder(folder));
  Screen::Open(options.picture.empty() ? Screen::Kind::Window : Screen::Kind::Offscreen, options.width,
               options.height, options.path);
  LuaManager::Instance().Init("'Lua.Main'");  // loads the texts

  auto load = [](const std::string& name) {
    auto asset = Assets::Find<Template>(name.ends_with(".tmpl") ? name : name + ".tmpl");
    if (!asset) throw std::runtime_error("there is no " + name);
    return asset;
  };
  Node* root = load("UI/Gallery/interface")->Instantiate();
  root->name = "NormalUI";
  Node* window = load(options.path)->Instantiate(root->Find("Camera"));
  window->SetActive(true);
  Player player;
  ClickThrough(player, window, options);
  if (!options.picture.empty()) return Application::Stop();
  Sound::Open();
  Application::Run();
}

struct Home {  // a temporary folder for the game's files, deleted at exit
  ~Home() { std::filesystem::remove_all(path); }
  const std::filesystem::path path = std::filesystem::temp_directory_path() / Format("gallery_{0}", getpid());
};

void ShowWindow(const Options& options) {
  Home home;
  LiveGame game({.home = home.path, .draws = true, .window = options.picture.empty()});
  Screen::SetSize(options.width, options.height);
  for (auto& script : options.scripts) {
    game.Lua(script);
    constexpr double kAnswerSeconds = 3;  // for the server's answer and a change of scene
    game.Seconds(kAnswerSeconds);
  }
  if (options.path == kNoteTester) {
    game.Lua("NoteTester.Open()");
    game.WaitFor(kNoteTester);
  } else {
    game.Open(options.path, Args(options.parameters));
  }
  ClickThrough(game, Qm::UIManager::GetWindow(options.path)->Root, options);
  if (options.picture.empty()) Application::Run();
}

}  // namespace

int main(int count, char** words) try {
  const Options options = ReadOptions({words + 1, words + count});
  options.path.find_first_of("/.") == std::string::npos ? ShowWindow(options) : ShowTemplate(options);
} catch (const std::exception& error) {
  return std::fprintf(stderr, "%s\n", error.what()), 1;
}
