#pragma once
#include "tools/live/live_game.hpp"

// A friend's phone: a second client, as a process of its own, on the first game's server. Both run frame by
// frame side by side, so neither waits for the other's clock.
class SecondGame {
 public:
  SecondGame(LiveGame& first, const std::string& nick);
  SecondGame(const SecondGame&) = delete;
  ~SecondGame();

  // These work as in Player. The second game's errors are thrown here, and its logged ones logged here. With
  // PICTURES=folder, its pictures go to a subfolder named after its player.
  void Tap(const std::string& path) { Do("tap", path); }
  void Type(const std::string& path, const std::string& text) { Do("type", path, text); }
  void WaitFor(const std::string& path) { Do("wait", path); }
  void Shot(const std::string& name) { Do("shot", name); }
  void Until(const std::string& expected, const std::string& luaTest) { Do("until", expected, luaTest); }
  std::string Lua(const std::string& source) { return Do("lua", source); }
  void SetDancing(bool yes) { Do(yes ? "dance" : "rest"); }  // dances every round without a mistake

  int usersn = 0;

 private:
  SecondGame(LiveGame& first, const std::string& home, const std::string& pictures);
  std::string Do(const std::string& what, const std::string& path = {}, const std::string& text = {});
  void Write(const std::string& line);
  void WaitForAnswer();  // until the other process awaits a line

  LiveGame& first;
  const std::function<void(double)> before;
  FILE *orders = nullptr, *answers = nullptr;
  int process = 0;
  bool isAtWork = false, waits = false;  // carrying out an order; awaiting a line
  std::string answer, fault;
};
