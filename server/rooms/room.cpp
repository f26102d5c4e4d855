// A single room: queries, and messages to its players.
#include "server/rooms/kinds.hpp"

namespace Server {

using namespace Qm;

// Slots below this count are seats and the rest are for watchers, so comparing a slot with it
// tells which of the two it is.
int Room::SeatCount() const {
  return RoomKind::Of(*this).hasWatchers ? kDancerSlots : static_cast<int>(slots.size());
}

// Accepts slots out of range, so the -1 of SlotOf can be passed in. Reads `baseinfo` only for a
// taken slot.
int Room::PlayerIn(int slot) const {
  if (slot < 0 || slot >= std::ssize(slots)) return 0;
  return slots[slot]->slotstate == SLOT_STATE::STATE_EXIST ? slots[slot]->baseinfo->usersn : 0;
}

int Room::SlotOf(int usersn) const {
  // Empty slots read as player 0, so without the test of `usersn` a search for 0 would find the
  // first empty slot.
  for (int slot = 0; usersn && slot < std::ssize(slots); ++slot)
    if (PlayerIn(slot) == usersn) return slot;
  return -1;
}

bool Room::IsDancer(int usersn) const {
  int slot = SlotOf(usersn);
  return slot >= 0 && slot < SeatCount();
}

std::vector<int> Room::DancerSlots() const {
  std::vector<int> taken;
  for (int slot = 0; slot < SeatCount(); ++slot)
    if (PlayerIn(slot)) taken.push_back(slot);
  return taken;
}

// Inhabitants make way for a missing gender, players do not: a third player of one gender has to watch.
bool Room::MayDance(int usersn) const {
  if (info.teammode != kCouples || !Players::Exists(server, usersn)) return true;
  const GENDER gender = Players::Base(server, usersn).gender;
  // Skips the player's own slot, so a seated dancer does not count against themselves. A
  // disconnected dancer counts as a person. With two other men seated the count is 2, and a man is
  // refused.
  return std::ranges::count_if(DancerSlots(), [&](int slot) {
           const bool isPerson = !sessions[slot] || !sessions[slot]->isInhabitant;
           return isPerson && PlayerIn(slot) != usersn && slots[slot]->baseinfo->gender == gender;
         }) < kOfEachGender;
}

std::optional<int> Room::FreeSlot(int from, int to) const {
  for (int slot = from; slot < to; ++slot)
    if (slots[slot]->slotstate == SLOT_STATE::STATE_EMPTY) return slot;
  return std::nullopt;
}

// The master needs no `ready` mark, and a room without dancers passes.
bool Room::AllAreReady() const {
  return std::ranges::all_of(DancerSlots(),
                             [&](int slot) { return slots[slot]->ready || slots[slot]->ismaster; });
}

// Teams mode compares only the sizes. Couples mode wants exactly one man and one woman in each
// team, so fewer than four dancers fail.
bool Room::TeamsAreFair() const {
  if (info.teammode != kTeams && info.teammode != kCouples) return true;
  std::map<TEAMIDX, std::multiset<GENDER>> teams;
  for (int slot : DancerSlots()) teams[slots[slot]->teamidx].insert(slots[slot]->baseinfo->gender);
  auto &red = teams[TEAMIDX::TEAM_RED], &blue = teams[TEAMIDX::TEAM_BLUE];
  if (info.teammode == kTeams) return red.size() == blue.size();
  const std::multiset couple{GENDER::GENDER_MALE, GENDER::GENDER_FEMALE};
  return red == couple && blue == couple;
}

// Couples mode reads the gender in `slot` itself, so the dancer must be seated first. Red 1 and
// blue 0 gives blue; a tie gives red.
TEAMIDX Room::TeamFor(int slot) const {
  if (info.teammode != kTeams && info.teammode != kCouples) return TEAMIDX::TEAM_SINGLE;
  std::map<TEAMIDX, int> rivals;  // by team; in couples, only of the same gender
  for (int other : DancerSlots())
    if (other != slot &&
        (info.teammode == kTeams || slots[other]->baseinfo->gender == slots[slot]->baseinfo->gender))
      ++rivals[slots[other]->teamidx];
  return rivals[TEAMIDX::TEAM_BLUE] < rivals[TEAMIDX::TEAM_RED] ? TEAMIDX::TEAM_BLUE : TEAMIDX::TEAM_RED;
}

void Room::Tell(const Message& push, const Session* except) {
  for (Session* player : sessions)
    if (player && player != except) player->Send(push);
}

}  // namespace Server
