/*
 * Turns rounds, follows, presents, purchases and spending into counts for each player and deed.
 * The handlers and listeners near the end receive the events and pass them to Deeds::Count, which
 * adds to an all-time and a daily list and then calls the deed listeners. Total and Today read
 * those lists. Only the past of inhabitants bypasses Count, so it reaches neither the daily list
 * nor the listeners.
 */
#include "server/tasks/deeds.hpp"

#include "server/core/damaged_record.hpp"
#include "server/core/days.hpp"
#include "server/player/listener.hpp"
#include "server/player/relations.hpp"
#include "server/rooms/kinds.hpp"
#include "server/rooms/outcome.hpp"
#include "server/rooms/rewards.hpp"
#include "server/shop/presents.hpp"
#include "server/social/rankings.hpp"
#include "server/tasks/deeds_kept.hpp"
#include "server/town/lives.hpp"

namespace Server {

using namespace Qm;

namespace {

// A list is only as long as its highest counted deed needs, so a deed beyond its end has not
// happened yet.
int CountOf(const std::vector<int>& counts, Deed deed) {
  const auto place = static_cast<std::size_t>(deed);
  return place < counts.size() ? counts[place] : 0;
}

void Add(std::vector<int>& counts, Deed deed, int times) {
  const auto place = static_cast<std::size_t>(deed);
  // Only ever grows the list: Deed::Buy, number 11, needs 12 entries, and a longer list keeps its
  // length.
  counts.resize(std::max(counts.size(), place + 1));
  // Stops at the largest int instead of overflowing: with room for 3 more, adding 10 adds 3.
  counts[place] += std::min(times, INT32_MAX - counts[place]);
}

void CountPerformance(Room& room, const PacketRecord& record,
                      const std::vector<std::shared_ptr<PacketRecord>>& records) {
  const bool isSung = Rankings::IsKaraokeRoom(room);
  auto count = [&](Deed deed, int times = 1) { Deeds::Count(room.server, record.usersn, deed, times); };
  // A duel also counts if the rival leaves before the first note.
  const bool wasDanced = WasDanced(record);
  // Comes before the return below, because a duel can be won without a dance.
  if ((wasDanced || RoomKind::Of(room).isDuel) && OutcomeOf(room, record, records) == Outcome::Won)
    count(Deed::Win);
  if (!wasDanced) return;
  // Empty slots have no baseinfo. The performer must follow the other player; being followed is
  // not enough.
  auto isFriend = [&](auto& slot) {  // a friend who listens or dances
    return slot->baseinfo && (isSung || room.IsDancer(slot->baseinfo->usersn)) &&
           Relations::Follows(room.server, record.usersn, slot->baseinfo->usersn);
  };
  count(isSung ? Deed::Sing : Deed::Dance);
  if (std::ranges::any_of(room.slots, isFriend)) count(isSung ? Deed::SingWithFriend : Deed::DanceWithFriend);
  if (record.rank_panding == RANK_PANDING::RANK_S) count(isSung ? Deed::SingTopGrade : Deed::DanceTopGrade);
  count(Deed::EarnStar, record.star_num);
  if (!isSung && record.miss == 0) count(Deed::DanceWithoutMiss);
}

void CountRound(Room& room, std::vector<std::shared_ptr<PacketRecord>>& records) {
  // In a karaoke room everyone present gets this deed, singing or not. Each slot and record has
  // its own guard, so one damaged record does not cost the others their counts.
  for (auto& slot : room.slots)
    if (slot->baseinfo && Rankings::IsKaraokeRoom(room))
      SkipIfDamaged(room.server, [&] { Deeds::Count(room.server, slot->baseinfo->usersn, Deed::ShareSong); });
  for (auto& record : records) SkipIfDamaged(room.server, [&] { CountPerformance(room, *record, records); });
}

// Counts each followed player only once.
void CountFollow(Session& player, const BeganToFollow& event) {
  auto& counted = player.My<Kept::Deeds>().followed;
  if (counted.empty()) {  // not saved by old versions
    counted = Relations::Followed(player.server, player.usersn);
    // The new follow may already be among those followed; left in, it would be taken for an old
    // one and not counted.
    std::erase(counted, event.usersn);
  }
  if (std::ranges::count(counted, event.usersn)) return;
  // Entries stay after an unfollow, so following the same player again adds nothing.
  counted.push_back(event.usersn);
  Deeds::Count(player.server, player.usersn, Deed::Follow);
}

void CountPresent(Session& player, const PresentGiven& present) {
  Deeds::Count(player.server, player.usersn, Deed::GivePresent);
  // A present to a followed player counts as both deeds.
  if (Relations::Follows(player.server, player.usersn, present.target))
    Deeds::Count(player.server, player.usersn, Deed::GiveFriendPresent);
}

void CountPurchase(GameServer& server, int usersn) { Deeds::Count(server, usersn, Deed::Buy); }

void CountLevels(GameServer& server, int usersn, int levels) {
  Deeds::Count(server, usersn, Deed::Level, levels);
}

void CountDiamonds(GameServer& server, int usersn, int diamonds) {
  Deeds::Count(server, usersn, Deed::SpendDiamond, diamonds);
}

// Adds an inhabitant's past deeds; some follows were never counted.
void AddPastDeeds(Session& me, const Life& life) {
  auto& total = me.My<Kept::Deeds>().total;
  const int followed = static_cast<int>(Relations::Followed(me.server, me.usersn).size());
  // Follows are topped up to the present number: with 12 followed and 9 counted, 3 are added. The
  // other deeds are added in full, so a second run would double them.
  const std::pair<Deed, int> done[] = {{Deed::Dance, life.dances},
                                       {Deed::DanceWithoutMiss, life.flawless},
                                       {Deed::Sing, life.songs},
                                       {Deed::GivePresent, life.presents},
                                       {Deed::Buy, life.purchases},
                                       {Deed::SpendDiamond, life.diamonds},
                                       {Deed::Follow, std::max(followed - CountOf(total, Deed::Follow), 0)}};
  for (auto [deed, times] : done) Add(total, deed, times);
}

const Handlers kDeeds{When(CountFollow), When(CountPresent), When(AddPastDeeds)};
const PlayerListener kGrowth{{.rises = CountLevels, .spends = CountDiamonds, .buys = CountPurchase}};
const RoomListener kRounds{{.roundEnds = CountRound}};

}  // namespace

void Deeds::Count(GameServer& server, int usersn, Deed deed, int times) {
  if (times <= 0 || !Players::Exists(server, usersn)) return;
  auto& deeds = server.store.Get<Kept::Deeds>(usersn);
  // The first deed of a new day empties the daily list before it is added.
  if (SetToToday(deeds.day)) deeds.today.clear();
  Add(deeds.total, deed, times);
  Add(deeds.today, deed, times);
  // Lasts until the method returns, and so covers the listeners called below.
  const Readings::Pause aside(server.catalogue.readings);
  // Called after both lists are updated, so listeners that read Total or Today see this deed
  // included.
  DeedListener::Call(&DeedHooks::counted, server, usersn, deed, times);
}

int Deeds::Total(GameServer& server, int usersn, Deed deed) {
  // Level rises are counted too, but their sum would miss the level a player started with.
  if (deed == Deed::Level) return Players::Base(server, usersn).level;
  return CountOf(server.store.Get<Kept::Deeds>(usersn).total, deed);
}

int Deeds::Today(GameServer& server, int usersn, Deed deed) {
  auto& deeds = server.store.Get<Kept::Deeds>(usersn);
  // An old daily list stays stored until the next deed, so its day must be compared; otherwise
  // yesterday's counts would pass for today's.
  return deeds.day == DayOf(Now()) ? CountOf(deeds.today, deed) : 0;
}

}  // namespace Server
