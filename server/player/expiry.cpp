/*
 * Notices when a player's items run out and tells the player in the news. While the player is
 * online, a timer waits for the earliest expiry date; when it fires, it reports, prompts the
 * client to refresh and updates the player's looks. The codes that ran out are kept with the
 * player until a report takes them, so items that lapse offline are reported on arrival.
 */
#include "server/player/expiry.hpp"

#include "client/protocol/messages/account.hpp"
#include "server/player/expiry_kept.hpp"
#include "server/player/looks.hpp"
#include "server/player/news.hpp"

namespace Server {

namespace {
// The highest value stands for no timer, so taking the minimum with a real expiry date picks the
// date.
struct ExpiryTimer {
  std::int64_t until = UINT32_MAX;
};
}  // namespace

void Bag::ReportExpired(Session& player) {
  constexpr std::size_t kNamed = 2;  // the news line fits only two
  auto& server = player.server;
  // Must run before the list is taken, or items that have just expired would be missing from this
  // report.
  Items(server, player.usersn);  // updates `ranOut`
  // Taking the list empties it, so nothing is reported twice.
  auto things = std::exchange(player.My<Kept::Bag>().ranOut, {});
  const int at = std::exchange(player.My<Kept::RanOut>().at, 0);
  std::erase_if(things, [&](int code) {
    return !server.catalogue.Item(code) || Find(server, player.usersn, code);  // withdrawn, or bought again
  });
  if (things.empty()) return;
  std::string names;
  for (std::size_t i = 0; i < std::min(things.size(), kNamed); ++i)
    names += (i ? ", " : "") + server.catalogue.Item(things[i])->name;
  // With 3 expired items, two are named and `more` is 1; with one or two it is 0 and the shorter
  // text is used.
  const std::size_t more = things.size() - std::min(things.size(), kNamed);
  News::Tell(server, player.usersn, things.front(), 0,
             more ? server.catalogue.Text("server_bag_more_ran_out", names, more)
                  : server.catalogue.Text("server_bag_ran_out", names),
             at ? at : Now());
}

// May be called as often as the bag is read: a new timer starts only if some item expires earlier
// than the one already awaited. Items without an expiry date are passed over.
void Bag::WatchExpiry(Session& player) {
  auto& watched = player.notes.Of<ExpiryTimer>().until;
  std::int64_t next = watched;
  for (auto& item : Items(player.server, player.usersn))
    if (item->expireddate) next = std::min<std::int64_t>(next, item->expireddate);
  if (std::exchange(watched, next) == next) return;
  // The extra second makes the timer fire after the date has passed: with 10 seconds left it waits
  // 11.
  player.After(static_cast<double>(next - Now() + 1), [](Session& player) {
    // Forgets the date that has passed; otherwise it would stay the minimum and no later item
    // would get a timer.
    player.notes.Of<ExpiryTimer>() = {};
    ReportExpired(player);
    player.Send<Qm::CS_PacketUpdateBagRes>();  // the client asks for its record, which restarts the watch
    Looks::Update(player);
  });
}

}  // namespace Server
