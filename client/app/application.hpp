#pragma once
#include <string>

// Runs the whole client, in place of a phone's system. Used by the game, the tests and the automated
// journeys.
class Application {
 public:
  struct Options {
    std::string package;  // the installed package
    std::string home;     // where the game keeps its own files
    bool window = false;  // false: draws offscreen
    bool draws = true;    // false: no graphics at all
  };
  static void Start(const Options& options);
  static void Frame(double seconds);
  static void Run();  // runs in real time, until the player quits
  static void Stop();
};
