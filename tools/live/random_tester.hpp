#pragma once
#include <random>

#include "tools/journey/player.hpp"
#include "tools/live/sight.hpp"

// Plays like a curious newcomer: taps, drags and types on whatever is visible, preferring what is new.
// Remembers where each move led, and now and then looks for the way back to the start.
class RandomTester {
 public:
  RandomTester(Player& player, unsigned seed);

  // Plays for `seconds`, not counting watched rounds, then returns to the start. Throws faults.
  void Explore(double seconds);
  std::function<std::string()> fault;  // asked after each move: any text but "" ends the stroll

  std::string RecentMoves() const;               // up to 60 moves since the start was last seen
  std::vector<std::string> SeenScreens() const;  // names of all screens seen

  // Limits, in seconds of game time.
  double longestWait = 60;    // with no move possible
  double longestRound = 360;  // also for finding a way back

 private:
  struct TriedMove {
    int times = 0;
    std::string ledTo;  // the screen after the latest try
  };
  using Known = std::map<std::string, TriedMove>;  // the moves of one screen

  void MakeNextMove(bool goesBack);
  const Sight::Move& Choose(bool goesBack);
  std::string FirstMoveTo(const std::function<bool(const std::string& screen)>& isGoal);
  std::string UntriedExit(const std::string& screen);
  std::string AnyExit();
  bool HasUntriedMoves(const std::string& screen);
  void Perform(const Sight::Move& move);
  void ReadSettledScreen();
  bool IsAtStart() const;
  int RandomBelow(std::size_t count) { return static_cast<int>(random() % count); }

  Player& player;
  std::mt19937 random;
  Sight start, sight;
  std::map<std::string, Known> screens;
  std::set<std::string> homes;  // the start screen, with or without popups
  std::vector<std::string> trail;
  double watched = 0;
  double Clock() const { return Time::Real() - watched; }
};
