// Simulates inhabitants' social life: each has a page, a place in town and friends, and follows back.
#include "client/protocol/messages/friends.hpp"
#include "server/core/days.hpp"
#include "server/couples/couples.hpp"
#include "server/player/players.hpp"
#include "server/player/relations.hpp"
#include "server/player/relations_kept.hpp"
#include "server/shop/presents.hpp"
#include "server/social/friend_lists.hpp"
#include "server/town/inhabitants.hpp"
#include "server/town/lives.hpp"

namespace Server {

using namespace Qm;

namespace {

constexpr int kYear = 365 * kDay + kDay / 4, kStarSigns = 12;
constexpr int kFirstBirthday = 25 * kYear + 24 * kDay;  // five days into the first star sign
constexpr int kFirstBoard = 180000, kBoards = 5, kFirstPresent = 25001, kPresents = 8;
constexpr double kSecondsToFollowBack = 3;

// The text holds choices separated by '|', and the number wraps round them: with 3 choices, number
// 7 picks index 1.
std::string PickText(GameServer& server, const char* text, int number) {
  const std::string all = server.catalogue.Text(text);
  const auto choices = Split(all, '|');
  return std::string(choices[static_cast<std::size_t>(number) % choices.size()]);
}

// Derives everything from the inhabitant's number, so that it is the same on every server.
void FillProfile(Session& me, const Life& life, int number) {
  auto& server = me.server;
  const int usersn = me.usersn;
  auto& base = Players::Base(server, usersn);
  // Since 5 and 12 share no factor, twelve inhabitants in a row get twelve different signs. Number
  // 20 gives 100 % 12 = 4, stored as 5.
  const int sign = number * 5 % kStarSigns;
  base.costellation = sign + 1;
  // The last term adds at most 16 days to the five already passed, so the birthday stays within
  // the sign. Number 20 lies 2 years, 4 signs and 3 days after the first birthday.
  base.birthday = kFirstBirthday + number % 9 * kYear + sign * (kYear / kStarSigns) + number % 17 * kDay;
  base.location = PickText(server, "server_cities", number);
  Experience::Give(server, usersn, base.level);
  Experience::GiveCharm(server, usersn, life.charm);
  Experience::GivePopularity(server, usersn, life.popularity);
  Experience::GiveSpendingPoints(server, usersn,
                                 life.diamonds * server.catalogue.Value("WEALTHEXP_EXCHANGE1"));
  auto& presents = server.store.Get<Kept::Presents>(usersn);
  // At level 20 this gives 2 + 4 = 6 kinds, with 21, 11, 7, 6, 5 and 4 pieces. From level 30 on,
  // all eight kinds are given.
  for (int kind = 0; kind < std::min(2 + base.level / 5, kPresents); ++kind) {
    presents.codes.push_back(kFirstPresent + kind);
    presents.counts.push_back(1 + base.level / (1 + kind));
  }
  // One number in five lands on the first board and gets nothing here.
  if (const int board = kFirstBoard + number % kBoards; board != kFirstBoard) {
    Bag::Give(server, usersn, board, Bag::kForEver);
    Bag::Find(server, usersn, board)->inuse = true;
  }
}

// Adds the popularity of an inhabitant's presents, as for players.
void EarnPopularityByPresents(Session& me, const Life&) {
  const auto& presents = me.My<Kept::Presents>();
  int popularity = 0;
  // The codes and counts run in parallel; presents the catalogue does not know add nothing.
  for (std::size_t i = 0; i < presents.codes.size(); ++i)
    if (const auto thing = me.server.catalogue.Item(presents.codes[i]))
      popularity += thing->value * presents.counts.at(i);
  Experience::GivePopularity(me.server, me.usersn, popularity);
}

void SetUpSocialLives(GameServer& server) {
  auto& people = Inhabitants::All(server);
  const int count = static_cast<int>(people.size());
  auto at = [&](int number) { return people[static_cast<std::size_t>(number % count)]; };
  for (int number = 0; number < count; ++number) {
    Session& me = *at(number);
    const float way = 0.002f * static_cast<float>(number + 1), turn = 2.4f * static_cast<float>(number);
    // Lays people out on a spiral: each is 0.002 degrees farther from the origin than the one
    // before and turned by 2.4 radians, close to the golden angle, so neighbours in number do not
    // line up.
    me.notes.Of<Whereabouts>().place = way * Vector2(std::cos(turn), std::sin(turn));
    auto& base = Players::Base(server, me.usersn);
    base.sign = PickText(server, "server_mottoes", number);  // older databases have other mottoes
    // FillProfile sets the birthday, so this marks profiles that are done. Without it, each start
    // would add experience, presents and fans again.
    if (base.birthday) continue;
    const Life life = Life::Of(me);
    FillProfile(me, life, number);
    // The fans are those next in number, wrapping round at the end: with 2 fans, number 3 is
    // followed by 4 and 5.
    for (int fan = 1; fan <= life.fans; ++fan)
      Relations::AddFollower(server, at(number + fan)->usersn, me.usersn);
  }
}

void FollowSoon(Session& me, int usersn) {
  me.Ask<CS_PacketFriendAddReq>(kSecondsToFollowBack, [&](auto& request) { request.usersn = usersn; });
}

// Follows new fans back. With a full list, first unfollows a player (see Relations::PickToDrop).
void FollowBack(Session& me, const CS_PacketFriendAddNoticeRes& notice) {
  auto& server = me.server;
  if (Relations::Follows(server, me.usersn, notice.usersn)) return;
  const auto& friends = Relations::Followed(server, me.usersn);
  const auto isNear = [&](int usersn) {
    return Inhabitants::Has(server, usersn) || usersn == Couples::PartnerOf(server, me.usersn);
  };
  // The removal is asked for without delay and the follow three seconds later, so that there is
  // room by then. PickToDrop returns an index into friends, not a player number.
  if (friends.size() >= FriendLists::kMostFriends)
    me.Ask<CS_PacketFriendDelReq>(
        0, [&](auto& request) { request.usersn = friends[Relations::PickToDrop(server, friends, isNear)]; });
  FollowSoon(me, notice.usersn);
}

// Follows the newest fans first. Those dropped from a full list wait until there is room.
void AnswerPending(Session& me, const PendingRequests&) {
  auto& server = me.server;
  std::size_t friends = Relations::Followed(server, me.usersn).size();
  for (int fan : me.My<Kept::Friends>().fans) {
    if (Inhabitants::Has(server, fan) || Relations::Follows(server, me.usersn, fan)) continue;
    // Counts the follows asked for in this loop as well, since they take effect only later. With
    // room for two, the third fan ends the loop.
    if (++friends > FriendLists::kMostFriends) return;
    FollowSoon(me, fan);
  }
}

const Handlers kNeighbours{OnServerStart(SetUpSocialLives), OnInhabitantMessage(FollowBack),
                           When(AnswerPending), When(EarnPopularityByPresents)};

}  // namespace

}  // namespace Server
