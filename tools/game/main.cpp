// The game as a desktop program.
#include <SDL.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>

#include "client/app/application.hpp"
#include "client/config/client_configs.hpp"
#include "client/core/debugger.hpp"
#include "engine/base/signs.hpp"
#include "engine/data/file_limit.hpp"
#include "engine/device/phone.hpp"
#include "engine/device/settings.hpp"
#include "engine/device/user_folders.hpp"
#include "engine/graphics/screen.hpp"
#include "tools/journey/journeys.hpp"
#include "tools/journey/orders.hpp"

namespace {

constexpr const char* kUsage = R"(game [OPTION VALUE]...

  --package build/content/package.zip  the installed package
  --home home/player                   the folder in which the game keeps its files
  --gateway URL                        the gateway file of the town to join
  --edition yyb                        signs in and pays as on that store's phone; "9game/ios" names its system, too
  --journey FOLDER                     plays by itself without a window, and puts a picture of each screen there
  --until WINDOW                       ends as soon as it has drawn that window, without showing it: for timing the start
  --orders FOLDER                      plays without a window as another program says; "" takes no pictures
  --help                               this text
)";

// Shows a dialog of the phone as a message box.
bool ShowDialog(const std::map<std::string, std::string>& dialog) {
  auto text = [&](const char* key) { return dialog.count(key) ? dialog.at(key) : std::string(); };
  // box and buttons hold bare pointers to these characters, so the strings must live until the box
  // has closed. A key that is not in dialog gives an empty text.
  std::string ok = text("ok"), cancel = text("cancel"), title = text("title"), message = text("message");
  SDL_MessageBoxButtonData buttons[] = {{SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT, 1, ok.c_str()},
                                        {SDL_MESSAGEBOX_BUTTON_ESCAPEKEY_DEFAULT, 0, cancel.c_str()}};
  // Without a cancel text only the first button is shown, so OK has to stay first in buttons.
  SDL_MessageBoxData box{0,       nullptr, title.c_str(), message.c_str(), cancel.empty() ? 1 : 2,
                         buttons, nullptr};
  int pressed = 1;
  if (SDL_ShowMessageBox(&box, &pressed) != 0) {  // fails on a desktop without fonts
    // With no box to press, the message goes to the terminal and the dialog counts as accepted.
    const std::string line = Format("{0}: {1} [{2}] ({3})", title, message, ok, SDL_GetError());
    std::fprintf(stderr, "%s\n", WithoutControlCharacters(line).c_str());
    return true;
  }
  return pressed == 1 || cancel.empty();  // closing a box with one button counts as pressing it
}

// A rebuilt package counts as an update from the store.
int VersionOf(const std::string& package) {
  struct stat file{};
  // The time of the last change in seconds, so a newer file gives a higher version. A package that
  // cannot be found gives 0.
  return stat(package.c_str(), &file) == 0 ? static_cast<int>(file.st_mtime) : 0;
}

void ApplyEdition(const std::string& edition, DesktopPhone& phone) {
  const auto slash = edition.find('/');
  // Without a slash, substr(0, npos) takes the whole text and the platform is android. With one,
  // "abc/ios" gives the sdk abc and the platform ios.
  phone.sdk = edition.substr(0, slash);
  phone.platform = slash == edition.npos ? "android" : edition.substr(slash + 1);
  phone.platformSource = "standard";
}

// Limits file access for scripts that a server sends.
void LimitFileAccess(const Application::Options& options, const std::string& pictures) {
  const auto installed = std::filesystem::path(options.package).parent_path();
  std::vector<std::string> read{options.package};
  for (const char* triedOut : {"WeddingPlanning.csv", "DanceMovie.csv"}) read.push_back(installed / triedOut);
  FileLimit::Set({options.home, pictures}, read, {UserFolders::Pictures()});
}

}  // namespace

int main(int count, char** words) {
  setenv("SDL_VIDEO_X11_WMCLASS", "Tamboree", 0);  // the name in docks, on Wayland too
  Application::Options options{.package = "build/content/package.zip", .home = "home/player", .window = true};
  std::string pictures, lastWindow;
  bool followsOrders = false;
  auto phone = std::make_unique<DesktopPhone>();
  // The entries write to the locals above by reference, and --edition changes the phone, so they
  // must run before the phone is moved into Phone::Use. --journey and --orders share pictures; the
  // later one wins.
  const std::map<std::string, std::function<void(const std::string&)>> known{
      {"--package", [&](auto& value) { options.package = value; }},
      {"--home", [&](auto& value) { options.home = value; }},
      {"--gateway", [&](auto& value) { ClientConfigs::chosenGateway = value; }},
      {"--journey", [&](auto& value) { pictures = value; }},
      {"--orders", [&](auto& value) { followsOrders = true, pictures = value; }},
      {"--edition", [&](auto& value) { ApplyEdition(value, *phone); }},
      {"--until", [&](auto& value) { lastWindow = value; }}};
  // Arguments come in pairs of name and value, hence the step of 2; only --help stands alone. An
  // unknown name or a missing value ends the program with 2.
  for (int i = 1; i < count; i += 2) {
    const std::string name = words[i];
    if (name == "--help") return std::fputs(kUsage, stdout), 0;
    if (!known.contains(name)) return std::fprintf(stderr, "What is %s?\n\n%s", words[i], kUsage), 2;
    if (i + 1 == count) return std::fprintf(stderr, "%s needs a value.\n\n%s", words[i], kUsage), 2;
    known.at(name)(words[i + 1]);
  }
  options.window = pictures.empty() && lastWindow.empty() && !followsOrders;
  // Only --orders with an empty folder draws nothing; --journey and --until draw without a window.
  options.draws = !followsOrders || !pictures.empty();
  // Comes after the options, which can change the paths, and before Application::Start, so that
  // the limit is set when the game starts.
  LimitFileAccess(options, pictures);
  phone->packageVersion = VersionOf(options.package);
  // execv replaces the whole process without running destructors, so the settings are saved and
  // the debugger is stopped first. The new process gets the same arguments. execv returns only if
  // it fails, which leads to the throw.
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
    // std::_Exit skips destructors and exit handlers, so the settings are saved by hand just
    // before it. This branch is tested first, so --until takes precedence over --journey and
    // --orders.
    if (!lastWindow.empty()) {
      Player().WaitFor(lastWindow);
      Screen::Shot();
      Settings::Save();
      std::_Exit(0);
    }
    if (!options.window) {
      Player player(pictures);
      followsOrders ? FollowOrders(player) : PlayFirstEvening(player);
      Application::Stop();
      return 0;
    }
    Application::Run();
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
