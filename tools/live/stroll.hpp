#pragma once
#include <random>

#include "tools/journey/player.hpp"
#include "tools/live/sight.hpp"

// A curious stranger: taps, drags and types on whatever can be seen, rather on what is new. They know no
// window by its name. They remember where each move has led, and now and then look for the way back to where
// they began.
class Stroll {
 public:
  Stroll(Player& player, unsigned seed);

  // For so long, not counting rounds that are watched, and then back. Throws what went wrong.
  void Walk(double seconds);
  std::function<std::string()> fault;  // asked after each move: anything but "" ends the stroll

  std::string Trail() const;              // the moves since the start was last seen
  std::vector<std::string> Seen() const;  // the screens

  // In seconds of the game.
  double longestWait = 60;    // with nothing to press
  double longestRound = 360;  // also of the search for a way back

 private:
  struct Tried {
    int times = 0;
    std::string ledTo;  // the last time
  };
  using Known = std::map<std::string, Tried>;  // the moves of one screen

  void Step(bool goesBack);
  const Sight::Move& Choose(bool goesBack);
  std::string FirstMoveTo(const std::function<bool(const std::string& screen)>& isGoal);
  std::string UntriedWayOut(const std::string& screen);
  std::string AnyWayOut();
  bool HasNew(const std::string& screen);
  void Make(const Sight::Move& move);
  void Look();
  bool IsBack() const;
  int Draw(std::size_t count) { return static_cast<int>(random() % count); }

  Player& player;
  std::mt19937 random;
  Sight start, sight;
  std::map<std::string, Known> screens;
  std::set<std::string> homes;  // the start, also with something that floats beside it
  std::vector<std::string> trail;
  double watched = 0;
  double Clock() const { return Time::Real() - watched; }
};
