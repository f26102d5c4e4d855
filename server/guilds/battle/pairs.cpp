// Pairs guilds for a battle: close in level, unless they have met lately.
#include "server/guilds/battle/battles.hpp"

#include <ranges>

namespace Server {

namespace {

constexpr int kRemembered = 6;  // battles whose rivals are avoided

struct Entrant {
  Kept::BattleGuild* entry;
  int place;                // rank by level
  std::vector<int> rivals;  // latest first
};

// Returns how badly two guilds fit. A rematch is worse than any difference in level, a recent one the worst.
int Mismatch(const Entrant& one, const Entrant& other) {
  constexpr int kAgain = 1000;
  const auto met = std::ranges::find(one.rivals, other.entry->guild);
  const int again = met == one.rivals.end() ? 0 : kRemembered - static_cast<int>(met - one.rivals.begin());
  return again * again * kAgain + std::abs(one.place - other.place);
}
int MutualMismatch(const Entrant& one, const Entrant& other) {
  return Mismatch(one, other) + Mismatch(other, one);
}

std::vector<Entrant> EntrantsByLevel(GameServer& server, const Kept::GuildBattle& battle) {
  std::vector<Entrant> all;
  for (auto& entry : battle.guilds) {
    auto* guild = Guilds::Find(server, entry->guild);
    all.push_back({entry.get(), guild ? guild->level : 0, guild ? guild->rivals : std::vector<int>()});
  }
  std::ranges::stable_sort(all, std::greater(), &Entrant::place);
  for (int place = 0; auto& each : all) each.place = place++;
  return all;
}

// Swaps partners between pairs while that improves both together. Pairs are adjacent in `row`.
void ExchangePartners(std::vector<Entrant>& row) {
  constexpr std::size_t kNear = 16;  // beyond that, levels differ too much to gain
  for (bool isBetter = true; std::exchange(isBetter, false);)
    for (std::size_t i = 0; i + 3 < row.size(); i += 2)
      for (std::size_t j = i + 2; j + 1 < row.size() && j <= i + kNear; j += 2)
        for (std::size_t partner : {j, j + 1}) {
          const std::size_t left = partner == j ? j + 1 : j;
          const int now = MutualMismatch(row[i], row[i + 1]) + MutualMismatch(row[j], row[j + 1]);
          if (MutualMismatch(row[i], row[partner]) + MutualMismatch(row[i + 1], row[left]) >= now) continue;
          std::swap(row[i + 1], row[partner]);
          isBetter = true;
        }
}

bool IsWithoutPlayers(GameServer& server, const Kept::BattleGuild& entry) {
  auto* guild = Guilds::Find(server, entry.guild);
  return guild && std::ranges::all_of(guild->members, [&](auto& member) {
           Session* one = server.FindPlayer(member->usersn);
           return one && one->isInhabitant;
         });
}

// If the number of guilds is odd, drops the last without real players: only mutual rivals see equal points.
void DropOddGuild(GameServer& server, Kept::GuildBattle& battle, std::vector<Entrant>& row) {
  const auto isWithoutPlayers = [&](auto& one) { return IsWithoutPlayers(server, *one.entry); };
  const auto last = std::ranges::find_if(row | std::views::reverse, isWithoutPlayers);
  if (row.size() % 2 == 0 || last == row.rend()) return;
  const int out = last->entry->guild;
  row.erase(std::next(last).base());
  std::erase_if(battle.guilds, [&](auto& entry) { return entry->guild == out; });
}

// If all guilds have real players, the last guild joins a pair, and the three form a ring.
void AddToAPair(std::vector<Entrant>& row) {
  Entrant& last = row.back();
  Entrant *first = nullptr, *second = nullptr;
  int least = INT32_MAX;
  for (std::size_t i = 0; i + 1 < row.size(); ++i) {
    const std::size_t partner = i ^ 1;
    const int misfit = Mismatch(last, row[i]) + Mismatch(row[partner], last);
    if (misfit >= least) continue;
    least = misfit;
    first = &row[i];
    second = &row[partner];
  }
  if (!first) return;
  last.entry->rival = first->entry->guild;
  second->entry->rival = last.entry->guild;
}

}  // namespace

void Battles::PairGuilds(GameServer& server, Kept::GuildBattle& battle) {
  auto row = EntrantsByLevel(server, battle);
  DropOddGuild(server, battle, row);
  ExchangePartners(row);
  for (std::size_t i = 0; i + 1 < row.size(); i += 2) {
    row[i].entry->rival = row[i + 1].entry->guild;
    row[i + 1].entry->rival = row[i].entry->guild;
  }
  if (row.size() % 2) AddToAPair(row);
  for (auto& entry : battle.guilds)
    if (auto* guild = Guilds::Find(server, entry->guild); guild && entry->rival) {
      guild->rivals.insert(guild->rivals.begin(), entry->rival);
      if (std::ssize(guild->rivals) > kRemembered) guild->rivals.pop_back();
    }
}

}  // namespace Server
