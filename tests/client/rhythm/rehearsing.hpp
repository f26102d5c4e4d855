#pragma once
#include "client/game/rhythm/dance_controller.hpp"
#include "client/game/rhythm/dance_game.hpp"
#include "tests/client/rooms/in_room.hpp"
#include "tools/journey/perfect_player.hpp"

// Matches in a local room, unknown to the server: outgoing messages are recorded in `sent`. Without a stage,
// there are no scenery and avatars, and a song takes a fraction of a second.
//
//   Rehearse({.mode = 3, .stage = "roof_terrace"});
//   PerfectPlayer hands;
//   DanceTo(20);
//   Shot("drum");
struct Rehearsing : InRoom {
  struct Round {
    int mode = 3;  // plus 100 for teams, 200 for couples
    int song = 20024, diff = 2, speed = 1;
    std::string stage;
    int slot = 0;  // Juno's slot; from 4 on she watches. Others: player 11 + slot; team red has even slots.
  };

  Rehearsing();
  void Rehearse(const Round& round);  // ends a running match; returns at the new count-down

  void Step(double seconds);                               // runs one frame
  void DanceTo(float musicTime, double frame = 1.0 / 30);  // dances to `musicTime`, or until the match ends
  void DanceToLine(float line, double frame = 1.0 / 60);
  int Count(DanceScore score) const { return static_cast<int>(std::ranges::count(judged, score)); }
  void RecordJudgements(DanceGame* match);  // sets `game`, and records judgements

  Ref<DanceGame> game;
  std::vector<DanceScore> judged;
  std::vector<std::string> sent;  // "score 4,4,0 miss", "combo 50", "show 1 ok", "face 2", "end 100", "leave"

 private:
  void SeatPlayers(const Round& round);
  std::string scene = "Community";
};
