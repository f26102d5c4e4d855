#include "tools/live/random_tester.hpp"

#include "client/core/upstairs.hpp"
#include "engine/device/device.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/input/input.hpp"
#include "tools/journey/double_tap.hpp"

namespace {

using Move = Sight::Move;

constexpr double kGlance = 0.4;  // seconds after a move, for opening windows
constexpr double kOuting = 90;   // seconds away from the start before it looks for the way back
constexpr int kWhim = 8;         // one in so many moves ignores known paths
constexpr int kCalm = 6;         // one in so many taps is a double tap
constexpr std::size_t kTrail = 60;
constexpr const char* kRepair = "LaunchWindow/Repair";  // never tapped: it restarts the program

const char* const kWords[] = {
    "Mia",     "7",
    "123456",  " ",
    "-1",      "[ff0000]{0} %s '\"\\",
    "舞蹈 🎵", "A line that is a good deal longer than any field of a small phone has room for"};

// True for buttons that a newcomer takes for an exit, and for "OK".
bool IsLikelyExit(const std::string& move) {
  const std::string button = Lower(move.substr(move.rfind('/') + 1));
  auto has = [&](std::string_view word) { return button.find(word) != button.npos; };
  return move.starts_with("tap ") && (button.ends_with("back") || has("close") || has("return") ||
                                      has("exit") || has("leave") || button.ends_with("ok"));
}

}  // namespace

RandomTester::RandomTester(Player& player, unsigned seed) : player(player), random(seed) {}

void RandomTester::Explore(double seconds) {
  start = Sight::Now();
  ReadSettledScreen();
  const double end = Clock() + seconds;
  for (double left = Clock(), found = left; !IsAtStart() || Clock() < end;) {
    if (IsAtStart()) left = Clock();
    const double turn = std::min(left + kOuting, end);
    // While it finds new screens, it is not trapped.
    if (Clock() - std::max(turn, found) > longestRound)
      throw std::runtime_error("no way leads back from " + sight.Name());
    const std::size_t known = screens.size();
    MakeNextMove(Clock() > turn);
    if (screens.size() > known) found = Clock();
  }
}

bool RandomTester::IsAtStart() const {
  return sight.place == start.place && std::ranges::includes(sight.windows, start.windows);
}

void RandomTester::MakeNextMove(bool goesBack) {
  const std::string from = sight.Name();
  const Move move = Choose(goesBack);
  trail.push_back(Format("{0}  {1}{2} at {3:0} {4:0}", from, move.name,
                         move.name.ends_with(move.path) ? "" : " (" + move.path + ")", move.point.x,
                         move.point.y));
  Perform(move);
  Device::quit = false;  // a button may quit the game; continue
  ReadSettledScreen();
  TriedMove& tried = screens[from][move.name];
  ++tried.times;
  tried.ledTo = sight.Name();
  if (std::string found = fault ? fault() : ""; !found.empty()) throw std::runtime_error(found);
  if (IsAtStart() && !homes.contains(from)) trail.clear();
}

// Waits until a move is possible and the screen has settled.
void RandomTester::ReadSettledScreen() {
  for (std::string before;; before = sight.Name()) {
    player.Until(
        "the end of a wait",
        [&] {
          player.Seconds(kGlance / 2);
          sight = Sight::Now();
          std::erase_if(sight.moves, [](const Move& move) { return move.path.ends_with(kRepair); });
          return !sight.moves.empty();
        },
        Upstairs::IsGaming() ? longestRound : longestWait);
    if (sight.Name() == before) break;
  }
  if (IsAtStart()) homes.insert(sight.Name());
  if (!screens.contains(sight.Name())) player.Shot(Replace(Replace(sight.Name(), ":", ""), " ", "_"));
  Known& known = screens[sight.Name()];
  // Forgets untried moves, as they may be gone, like a cell that has scrolled away.
  std::erase_if(known, [](auto& move) { return move.second.times == 0; });
  // Forgets where missing moves led.
  for (auto& [name, tried] : known)
    if (!std::ranges::count(sight.moves, name, &Move::name)) tried.ledTo.clear();
  for (auto& move : sight.moves) known[move.name];
}

bool RandomTester::HasUntriedMoves(const std::string& screen) {
  return std::ranges::any_of(screens[screen], [](auto& move) { return move.second.times == 0; });
}

// Returns an untried move that looks like an exit of this screen, or "".
std::string RandomTester::UntriedExit(const std::string& screen) {
  for (auto& [name, tried] : screens[screen])
    if (tried.times == 0 && IsLikelyExit(name)) return name;
  return {};
}

// Returns any move that looks like an exit of the current screen, or "".
std::string RandomTester::AnyExit() {
  std::vector<std::string> names;
  for (auto& move : sight.moves)
    if (IsLikelyExit(move.name)) names.push_back(move.name);
  return names.empty() ? "" : names[RandomBelow(names.size())];
}

// Prefers a new move here, then the way to a new one, then the least tried. With `goesBack`, a known or
// likely way back comes first.
const Move& RandomTester::Choose(bool goesBack) {
  std::string wanted = goesBack ? FirstMoveTo([&](auto& screen) { return homes.contains(screen); }) : "";
  if (wanted.empty() && goesBack) wanted = UntriedExit(sight.Name());
  // "Back" may lead elsewhere each time, so it is worth repeating.
  if (wanted.empty() && goesBack && RandomBelow(kWhim) != 0) wanted = AnyExit();
  if (wanted.empty() && goesBack)
    wanted = FirstMoveTo([&](auto& screen) { return !UntriedExit(screen).empty(); });
  if (wanted.empty() && !HasUntriedMoves(sight.Name()))
    wanted = FirstMoveTo([&](auto& screen) { return HasUntriedMoves(screen); });
  if (RandomBelow(kWhim) == 0) wanted.clear();  // escapes a way that no longer works

  Known& known = screens[sight.Name()];
  std::vector<const Move*> best;
  int least = std::numeric_limits<int>::max();
  for (auto& move : sight.moves) {
    const int times = move.name == wanted ? -1 : known[move.name].times;
    if (times < least) best.clear(), least = times;
    if (times == least) best.push_back(&move);
  }
  return *best[RandomBelow(best.size())];
}

// Returns the first move of the shortest known way to such a screen, or "".
std::string RandomTester::FirstMoveTo(const std::function<bool(const std::string&)>& isGoal) {
  std::deque<std::pair<std::string, std::string>> ways;  // target, and the first move to it
  for (auto& move : sight.moves) ways.emplace_back(screens[sight.Name()][move.name].ledTo, move.name);
  for (std::set<std::string> met{"", sight.Name()}; !ways.empty(); ways.pop_front()) {
    const auto [screen, first] = ways.front();
    if (!met.insert(screen).second) continue;
    if (isGoal(screen)) return first;
    for (auto& [name, tried] : screens[screen]) ways.emplace_back(tried.ledTo, first);
  }
  return {};
}

void RandomTester::Perform(const Move& move) {
  switch (move.kind) {
    case Move::Tap:
      return RandomBelow(kCalm) ? player.Tap(move.point) : TapTwice(player, move.point);
    case Move::Drag:
      return player.Drag(move.point, Vector2(RandomBelow(Screen::Width()), RandomBelow(Screen::Height())));
    case Move::Type:
      player.Tap(move.point);
      Input::Post({.kind = InputEvent::Kind::Text, .text = kWords[RandomBelow(std::size(kWords))]});
      player.Frames(1);
      if (RandomBelow(2)) Input::PostKey(Key::Return);
      return;
    case Move::Watch: {  // no error if the round does not end: it may be paused
      const double begin = Time::Real();
      while (Upstairs::IsGaming() && Time::Real() < begin + longestRound && (!fault || fault().empty()))
        player.Seconds(1);
      watched += Time::Real() - begin;
    }
  }
}

std::string RandomTester::RecentMoves() const {
  std::string text;
  for (std::size_t i = trail.size() - std::min(trail.size(), kTrail); i < trail.size(); ++i)
    text += "\n  " + trail[i];
  return text;
}

std::vector<std::string> RandomTester::SeenScreens() const {
  std::vector<std::string> names;
  for (auto& [name, moves] : screens) names.push_back(name);
  return names;
}
