#pragma once
#include "tools/live/live_game.hpp"

// A friend's phone: the game once more, as a process of its own, on the server of the first. Both go frame by
// frame side by side, so neither has to wait for the other's clock.
//
//   SecondGame mika(*this, "Mika");
//   mika.Tap("CommunityWindow/BottomRight/BagWindow");  // the first game goes on meanwhile
//   EXPECT_EQ(mika.Lua("return Room.CurrentRoom().RoomInfo.roomno"), "7");
class SecondGame {
 public:
  SecondGame(LiveGame& first, const std::string& nick);
  SecondGame(const SecondGame&) = delete;
  ~SecondGame();

  // As a Player does it; they throw what went wrong there. Errors in its log stand in this one. With
  // PICTURES=folder, its pictures lie there in a folder of its player's name.
  void Tap(const std::string& path) { Do("tap", path); }
  void Type(const std::string& path, const std::string& text) { Do("type", path, text); }
  void WaitFor(const std::string& path) { Do("wait", path); }
  void Shot(const std::string& name) { Do("shot", name); }
  void Until(const std::string& expected, const std::string& luaTest) { Do("until", expected, luaTest); }
  std::string Lua(const std::string& source) { return Do("lua", source); }
  void Dances(bool yes) { Do(yes ? "dance" : "rest"); }  // each round that begins, without a fault

  int usersn = 0;

 private:
  SecondGame(LiveGame& first, const std::string& home, const std::string& pictures);
  std::string Do(const std::string& what, const std::string& path = {}, const std::string& text = {});
  void Write(const std::string& line);
  void Listen();  // until it waits for an order or a frame

  LiveGame& first;
  const std::function<void(double)> before;
  FILE *orders = nullptr, *answers = nullptr;
  int process = 0;
  bool isAtWork = false, waits = false;  // with an order; for a line of ours
  std::string answer, fault;
};
