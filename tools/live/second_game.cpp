/*
 * Starts the game program as a child process and drives it through two pipes, line by line. The
 * first game's frame hook waits for the child's answer, then sends an empty line that lets the
 * child go on, so the two advance in turns. An order takes the place of such an empty line, and
 * the first game keeps running frames until a result or a fault comes back. `waits` and `isAtWork`
 * hold the state of this exchange.
 */
#include "tools/live/second_game.hpp"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include "engine/base/text.hpp"
#include "engine/device/device.hpp"
#include "engine/net/settle.hpp"
#include "tools/live/new_player.hpp"

SecondGame::SecondGame(LiveGame& first, const std::string& home, const std::string& pictures)
    : first(first), before(first.eachFrame) {
  const auto program = std::filesystem::read_symlink("/proc/self/exe").replace_filename("game").string();
  if (!std::filesystem::exists(program)) throw std::runtime_error("build the target game first");
  const std::string gateway = first.updates.Url() + "gateway.txt";
  int there[2], back[2];
  // The child must not inherit these four descriptors: with its own copy of the write end of its
  // input, it would never see the end of file when `orders` is closed. The copies made by adddup2
  // do survive the exec.
  if (pipe2(there, O_CLOEXEC) || pipe2(back, O_CLOEXEC))
    throw std::runtime_error("no pipe for a second game");
  posix_spawn_file_actions_t files;
  posix_spawn_file_actions_init(&files);
  posix_spawn_file_actions_adddup2(&files, there[0], STDIN_FILENO);
  posix_spawn_file_actions_adddup2(&files, back[1], STDOUT_FILENO);
  const char* words[] = {program.c_str(), "--gateway", gateway.c_str(),  "--home",
                         home.c_str(),    "--orders",  pictures.c_str(), nullptr};
  const int failed =
      posix_spawn(&process, program.c_str(), &files, nullptr, const_cast<char**>(words), environ);
  posix_spawn_file_actions_destroy(&files);
  close(there[0]), close(back[1]);
  orders = fdopen(there[1], "w"), answers = fdopen(back[0], "r");
  if (failed) throw std::runtime_error("the second game does not start");

  first.eachFrame = [this](double seconds) {
    WaitForAnswer();
    SettleSockets();  // delivers what the second game has sent
    if (before) before(seconds);
    Write("");
  };
}

// Once the private constructor has returned, the object counts as constructed, so an exception in
// the steps below still runs the destructor, which ends the child.
SecondGame::SecondGame(LiveGame& first, const std::string& nick)
    : SecondGame(first, Device::persistentPath + "/" + nick,
                 PicturesFolder().empty() ? "" : Format("{0}/{1}", PicturesFolder(), nick)) {
  Do("clock", std::to_string(Time::Utc()));
  WaitFor("LoginWindow");
  const std::string device = Lua("return Device.Id()");
  first.server.Do([&] {
    std::string password;
    usersn = first.server.accounts.Guest(device, password);
  });
  NewPlayer::Make(first.server, usersn, nick);
  Do("sign in");
  WaitFor("CommunityWindow");
}

SecondGame::~SecondGame() {
  first.eachFrame = before;
  std::fclose(orders);  // ends the second game
  // Discards remaining output, so that the child cannot block on a full pipe while it ends.
  while (std::fgetc(answers) != EOF) {
  }
  std::fclose(answers);
  int status = 0;
  waitpid(process, &status, 0);
  if (status) LogError("the second game did not end well");
}

std::string SecondGame::Do(const std::string& what, const std::string& path, const std::string& text) {
  WaitForAnswer();
  isAtWork = true;
  // The protocol is one line per order, so a line break inside a Lua source would split it in two.
  Write(Replace(what + "\t" + path + "\t" + text, "\n", " "));
  for (WaitForAnswer(); isAtWork; WaitForAnswer()) first.Frames(1);
  if (!fault.empty()) throw std::runtime_error("in the second game: " + std::exchange(fault, {}));
  return answer;
}

void SecondGame::Write(const std::string& line) {
  std::fputs((line + "\n").c_str(), orders);
  std::fflush(orders);
  waits = false;
}

void SecondGame::WaitForAnswer() {
  // The first character tells the kind of line. "E" is a logged error, after which the child still
  // owes a line; "." ends a frame and leaves an order under way; "=" brings a result and "!" a
  // fault, and both end the order.
  while (!waits) {
    std::string line;
    for (int letter; (letter = std::fgetc(answers)) != '\n'; line += static_cast<char>(letter))
      if (letter == EOF) throw std::runtime_error("the second game has ended");
    const char kind = line.at(0);
    line.erase(0, 1);
    if (kind == 'E') {
      LogError("in the second game: " + line);
      continue;
    }
    waits = true;
    if (kind == '.') continue;
    if (isAtWork && kind == '=') answer = line;
    if (kind == '!') fault = line;
    isAtWork = false;
  }
}
