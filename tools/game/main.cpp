// The game: game --package FILE --home FOLDER [--gateway URL] [--journey PICTURES] [--until WINDOW]. With a
// journey it plays by itself, draws offscreen and keeps a picture of each screen. With "until" it ends as
// soon as it has drawn that window offscreen: for timing the start. With "orders" it plays offscreen as the
// program says that started it; its pictures go to that folder, if any.
// "--edition yyb" or "--edition 9game/ios" lets the desktop stand for that store's phone.
#include <SDL.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>

#include "client/app/application.hpp"
#include "client/config/client_configs.hpp"
#include "client/core/debugger.hpp"
#include "engine/device/phone.hpp"
#include "engine/device/settings.hpp"
#include "engine/graphics/screen.hpp"
#include "tools/journey/journeys.hpp"
#include "tools/journey/orders.hpp"

namespace {

// Dialogs of the phone are boxes of the desktop here.
bool ShowDialog(const std::map<std::string, std::string>& dialog) {
  auto text = [&](const char* key) { return dialog.count(key) ? dialog.at(key) : std::string(); };
  std::string ok = text("ok"), cancel = text("cancel"), title = text("title"), message = text("message");
  SDL_MessageBoxButtonData buttons[] = {{SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT, 1, ok.c_str()},
                                        {SDL_MESSAGEBOX_BUTTON_ESCAPEKEY_DEFAULT, 0, cancel.c_str()}};
  SDL_MessageBoxData box{0,       nullptr, title.c_str(), message.c_str(), cancel.empty() ? 1 : 2,
                         buttons, nullptr};
  int pressed = 1;
  if (SDL_ShowMessageBox(&box, &pressed) != 0) {  // a desktop without fonts shows none
    std::fprintf(stderr, "%s: %s [%s] (%s)\n", title.c_str(), message.c_str(), ok.c_str(), SDL_GetError());
    return true;
  }
  return pressed == 1 || cancel.empty();  // the game waits for the only answer, also when the box is closed
}

// A package that was built anew is an update from the store.
int VersionOf(const std::string& package) {
  struct stat file{};
  return stat(package.c_str(), &file) == 0 ? static_cast<int>(file.st_mtime) : 0;
}

void StandFor(const std::string& edition, DesktopPhone& phone) {
  const auto slash = edition.find('/');
  phone.sdk = edition.substr(0, slash);
  phone.platform = slash == edition.npos ? "android" : edition.substr(slash + 1);
  phone.platformSource = "standard";
}

}  // namespace

int main(int count, char** words) {
  setenv("SDL_VIDEO_X11_WMCLASS", "Tamboree", 0);  // what a dock calls the window, on Wayland too
  Application::Options options{.package = "build/content/package.zip", .home = "home/player", .window = true};
  std::string pictures, lastWindow;
  bool followsOrders = false;
  auto phone = std::make_unique<DesktopPhone>();
  for (int i = 1; i + 1 < count; i += 2) {
    std::string name = words[i], value = words[i + 1];
    if (name == "--package")
      options.package = value;
    else if (name == "--home")
      options.home = value;
    else if (name == "--gateway")
      ClientConfigs::chosenGateway = value;
    else if (name == "--journey")
      pictures = value;
    else if (name == "--orders")
      followsOrders = true, pictures = value;
    else if (name == "--edition")
      StandFor(value, *phone);
    else if (name == "--until")
      lastWindow = value;
    else
      return std::fprintf(stderr, "What is %s?\n", words[i]), 2;
  }
  options.window = pictures.empty() && lastWindow.empty() && !followsOrders;
  options.draws = !followsOrders || !pictures.empty();
  phone->packageVersion = VersionOf(options.package);
  phone->restart = [words] {
    Settings::Save();
    Debugger::Stop();
    execv("/proc/self/exe", words);
    throw std::runtime_error("the game cannot start itself again");
  };
  if (options.window) phone->answerDialog = ShowDialog;
  Phone::Use(std::move(phone));
  try {
    Application::Start(options);
    if (!lastWindow.empty()) {
      Player().WaitFor(lastWindow);
      Screen::Shot();
      Settings::Save();
      std::_Exit(0);
    }
    if (!options.window) {
      Player player(pictures);
      followsOrders ? FollowOrders(player) : PlayTheGame(player);
      Application::Stop();
      return 0;
    }
    Application::Run();
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
