#pragma once
#include <string>

// The whole client in one program: what a phone's system would do around it. The game, the tests and the
// journeys that play by themselves all run this.
class Application {
 public:
  struct Options {
    std::string package;  // the installed package
    std::string home;     // where the game keeps its own files
    bool window = false;  // else it draws for pictures only
    bool draws = true;    // false: no graphics at all
  };
  static void Start(const Options& options);
  static void Frame(double seconds);
  static void Run();  // with the clock, until the player leaves
  static void Stop();
};
