#pragma once
// The simulated past of inhabitants. Their pages, badges, guilds and rankings follow from it, and so are
// consistent. How they dance: server/rooms/skill.hpp.
#include "server/core/session.hpp"

namespace Server {

// Raised once per inhabitant, soon after the first start: features store the counts.
struct Life {
  int days = 0;  // in town so far
  int dances = 0, flawless = 0, songs = 0;
  int toys = 0, presents = 0, purchases = 0;  // won, given, made
  int diamonds = 0;                           // spent
  int fans = 0, charm = 0, popularity = 0;    // `popularity` excludes that from presents

  static Life Of(Session& inhabitant);
};

}  // namespace Server
