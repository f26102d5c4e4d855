/*
 * At server start, queues a job for each inhabitant that invents its past once: counts derived
 * from its level and its number, which are then raised for features to store.
 */
#include "server/town/lives.hpp"

#include "server/core/days.hpp"
#include "server/player/players.hpp"
#include "server/town/inhabitants.hpp"
#include "server/town/lives_kept.hpp"

namespace Server {

namespace {

void ApplyPast(Session& me) {
  // The flag is set together with the test, so a later start does not move `buildsec` back a
  // second time.
  if (std::exchange(me.My<Kept::Inhabitant>().hasLived, true)) return;
  const Life life = Life::Of(me);
  Players::Base(me.server, me.usersn).buildsec -= static_cast<std::uint32_t>(life.days * kDay);
  Raise(me, life);
}

const Handlers kLives{OnServerStart([](GameServer& server) {
  for (Session* one : Inhabitants::All(server)) one->After(0, ApplyPast);
})};

}  // namespace

// Most counts grow with the level in proportions that differ by inhabitant.
Life Life::Of(Session& inhabitant) {
  const int number = inhabitant.usersn - Inhabitants::All(inhabitant.server).front()->usersn;
  const int level = Players::Base(inhabitant.server, inhabitant.usersn).level;
  constexpr int kFirstDays = 7, kRoundsADay = 8, kRoundsToAFlawlessOne = 40;
  const int rounds = 2 * level * level;
  Life life;
  // At level 10, 200 rounds make 7 + 25 = 32 days; for `number` 0 they split into 50 songs and 150
  // dances, 3 of them flawless.
  life.days = kFirstDays + rounds / kRoundsADay;
  life.songs = rounds / (4 + number % 5);
  life.dances = rounds - life.songs;
  life.flawless = life.dances / kRoundsToAFlawlessOne;
  life.toys = level * (number % 4) / 3;
  life.presents = level * (1 + number % 3);
  life.purchases = level * (1 + number % 5) / 2;
  life.diamonds = level * (1 + number * 5 % 13);
  life.fans = 1 + level / 2;
  life.charm = level * (3 + number * 7 % 23);
  life.popularity = level * (4 + number * 11 % 31);
  return life;
}

}  // namespace Server
