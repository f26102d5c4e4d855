// The game: game --package FILE --home FOLDER [--journey PICTURES]. With a journey it plays by itself, draws offscreen
// and keeps a picture of each screen.
#include <unistd.h>

#include <cstdio>

#include "client/app/application.hpp"
#include "client/core/debugger.hpp"
#include "engine/device/phone.hpp"
#include "engine/device/settings.hpp"
#include "tools/journey/journeys.hpp"

int main(int count, char** words) {
  Application::Options options{.package = "build/content/package.zip", .home = "build/home/player", .window = true};
  std::string pictures;
  for (int i = 1; i + 1 < count; i += 2) {
    std::string name = words[i], value = words[i + 1];
    if (name == "--package") options.package = value;
    else if (name == "--home") options.home = value;
    else if (name == "--journey") pictures = value;
    else return std::fprintf(stderr, "What is %s?\n", words[i]), 2;
  }
  options.window = pictures.empty();
  auto phone = std::make_unique<DesktopPhone>();
  phone->restart = [words] {
    Settings::Save();
    Debugger::Stop();
    execv("/proc/self/exe", words);
    throw std::runtime_error("the game cannot start itself again");
  };
  Phone::Use(std::move(phone));
  try {
    Application::Start(options);
    if (!options.window) {
      Player player(pictures);
      PlayTheGame(player);
      Application::Stop();
      return 0;
    }
    Application::Run();
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
