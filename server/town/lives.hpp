#pragma once
// What the town's people had done before anybody came. Their pages, badges, guilds and places in the lists
// follow from it, and so whatever one compares about them agrees. How they dance: server/rooms/skill.hpp.
#include "server/core/session.hpp"

namespace Server {

// Raised once for each of them, soon after the first start, for whoever keeps such a count.
struct Life {
  int days = 0;  // in town
  int dances = 0, flawless = 0, songs = 0;
  int toys = 0, presents = 0, purchases = 0;  // won, given, made
  int diamonds = 0;                           // spent
  int fans = 0, charm = 0, popularity = 0;    // the last without that of presents

  static Life Of(Session& inhabitant);
};

}  // namespace Server
