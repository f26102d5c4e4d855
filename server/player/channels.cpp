/*
 * Tells clients which channels exist and how full they are, moves players between them, and picks
 * a game server and a channel for those who arrive. Where a player is stands only in the session's
 * `gameServer` and `channel`, with 0 for no channel, and the counts are taken anew from the online
 * players each time. Both picks rank places by the same tally, followed players first and then all
 * players.
 */
#include "server/player/channels.hpp"

#include "client/protocol/messages/lobby.hpp"
#include "server/core/damaged_record.hpp"
#include "server/core/results.hpp"
#include "server/player/expiry.hpp"
#include "server/player/players.hpp"
#include "server/player/relations.hpp"

namespace Server {

using namespace Qm;

namespace {

struct ChannelGroup {  // a group of channels
  const char* name;
  int first, last;
};
// The order matters: other code takes entry 0 as the beginners' group and entry 1 as the start for
// everyone else. The ranges must cover 1 to `kLastChannel` without gaps.
constexpr ChannelGroup kPlanets[] = {{"server_channels_beginners", 1, 2},
                                     {"server_channels_market", 3, 6},
                                     {"server_channels_harbour", 7, 10}};
constexpr int kLastChannel = 10, kMostPlayers = 200, kBeginnersLevel = 5;

// Includes inhabitants who stand in the channel, so they take up places too.
int CountPlayersIn(GameServer& server, int gameServer, int channel) {
  auto players = server.Players();
  return static_cast<int>(std::count_if(players.begin(), players.end(), [&](Session* player) {
    return player->gameServer == gameServer && player->channel == channel;
  }));
}

// Counts inhabitants in no channel, whom the list adds to the player's own.
int CountFreeInhabitants(GameServer& server) {
  auto players = server.Players();
  return static_cast<int>(
      std::ranges::count_if(players, [](Session* one) { return one->isInhabitant && !one->channel; }));
}

void LeaveChannel(Session& player) {
  if (!player.channel) return;
  // Raised while `channel` still holds the old number, so handlers can tell which channel is being
  // left.
  Raise(player, LeavingChannel{});
  player.channel = 0;
}

bool IsBeginner(Session& player) {
  // Someone without a player record counts as a beginner; this is asked first so that `Base` is
  // read only for existing players.
  return !Players::Exists(player.server, player.usersn) ||
         Players::Base(player.server, player.usersn).level <= kBeginnersLevel;
}

// The generated comparison goes by field order, so `friends` decides before `all`: one followed
// player among 1 outranks 50 strangers.
struct PlayerCounts {
  int friends = 0, all = 0;  // followed players, and all
  auto operator<=>(const PlayerCounts&) const = default;
};

// Counts other players by `place`: channel or game server.
std::map<int, PlayerCounts> CountPlayersBy(Session& player, const std::function<int(Session&)>& place) {
  auto& server = player.server;
  std::map<int, PlayerCounts> company;
  for (Session* other : server.Players()) {
    const bool isHimself = other->usersn == player.usersn;  // on an old connection
    if (other->isInhabitant || isHimself) continue;
    auto& there = company[place(*other)];
    ++there.all;
    // A damaged record costs only the friend count here, since the player was already added to
    // `all`. Someone followed who has blocked this player is no friend.
    SkipIfDamaged(server, [&] {
      there.friends += Relations::Follows(server, player.usersn, other->usersn) &&
                       !Relations::HasBlocked(server, other->usersn, player.usersn);
    });
  }
  return company;
}

const Handlers kChannels{
    OnPlayerLeaving(LeaveChannel),

    On<CS_PacketChannelenterReq>(
        [](Session& player, const auto& request) { Channels::Enter(player, request.channelno); }),

    On<CS_PacketChannellistReq>([](Session& player, const auto&) {
      player.Send<CS_PacketChannellistRes>([&](auto& answer) {
        for (int number = 1; number <= kLastChannel; ++number) {
          auto channel = std::make_shared<PacketChannelInfo>();
          channel->channelno = number;
          channel->curuser = CountPlayersIn(player.server, player.gameServer, number);
          // Only the player's own channel gets these, so the same inhabitants are not shown in
          // several channels at once.
          if (number == player.channel) channel->curuser += CountFreeInhabitants(player.server);
          channel->maxuser = kMostPlayers;
          answer.channelinfo.push_back(channel);
        }
        for (auto& [name, first, last] : kPlanets) {
          auto planet = std::make_shared<PacketPlanetInfo>();
          planet->name = player.server.catalogue.Text(name);
          planet->startchannelno = first;
          planet->endchannelno = last;
          answer.planet.push_back(planet);
        }
        answer.newerlevel = kBeginnersLevel;
        // The last number serves as a count because the beginners' group starts at channel 1.
        answer.newerchannelcnt =
            IsBeginner(player) ? kPlanets[0].last : 0;  // the first channels are for beginners
      });
    }),

    On<CS_PacketSystemNoticeReq>([](Session& player, const auto&) {  // sent by clients on arrival
      // Reports here what ran out while the player was offline, when no timer was watching.
      Bag::ReportExpired(player);
      player.Send<CS_PacketSystemNoticeRes>(
          [&](auto& answer) { answer.notice = player.server.catalogue.Text("server_notice"); });
    }),
};

}  // namespace

bool Channels::HasFreePlace(GameServer& server, int gameServer, int channel) {
  return CountPlayersIn(server, gameServer, channel) < kMostPlayers;
}

bool Channels::IsForBeginners(int channel) { return channel <= kPlanets[0].last; }

int Channels::FindFreeChannel(GameServer& server, int gameServer) {
  for (int channel = 1; channel <= kLastChannel; ++channel)
    if (HasFreePlace(server, gameServer, channel)) return channel;
  return 0;
}

int Channels::PickGameServer(Session& player, int last) {
  constexpr int kWhenNobodyIsThere = 1;
  auto company = CountPlayersBy(player, [](Session& other) { return other.gameServer; });
  // Indexing adds an entry for `last` if it is missing, so the map is not empty and the maximum
  // below can be dereferenced.
  const int friendsThere = company[last].friends;
  const auto [best, most] = *std::ranges::max_element(company, {}, [](auto& each) { return each.second; });
  // A tie in friends keeps the player where they were. With 1 friend on `last` and 1 on a server
  // with far more players, `last` still wins.
  if (last && most.friends <= friendsThere) return last;
  // Key 0 stands for players on no game server, or for an empty tally, and cannot be offered.
  return best ? best : kWhenNobodyIsThere;
}

int Channels::PickStartChannel(Session& player, int gameServer) {
  // Players on other game servers are gathered under 0, which the loop below does not consider.
  auto company = CountPlayersBy(
      player, [&](Session& other) { return other.gameServer == gameServer ? other.channel : 0; });
  const int alone = kPlanets[IsBeginner(player) ? 0 : 1].first;
  // The second value only breaks ties. When all channels are empty, a beginner gets channel 1 and
  // anyone else channel 3.
  const auto draws = [&](int channel) { return std::pair(company[channel], channel == alone); };
  int best = 0;
  // The first channel with a free place is taken as it is, and later ones must be strictly better,
  // so remaining ties go to the lowest number.
  for (int channel = 1; channel <= kLastChannel; ++channel)
    if (HasFreePlace(player.server, gameServer, channel) && (!best || draws(channel) > draws(best)))
      best = channel;
  return best;
}

// Entering the current channel again succeeds even if it is full, because the player already holds
// a place there. A refusal leaves the player where they were, and the answer names that channel,
// or 0 if there is none.
void Channels::Enter(Session& player, int channel) {
  auto answer = Message::New<CS_PacketChannelenterRes>();
  if (channel < 1 || channel > kLastChannel) {
    answer->res = ret_error_code::ERROR_OPERATE_FAILED;
  } else if (channel != player.channel && !HasFreePlace(player.server, player.gameServer, channel)) {
    answer->res = kChannelFull;
  } else if (channel != player.channel) {
    // Must come before the new number is set, since it announces the old channel and then resets
    // it to 0.
    LeaveChannel(player);
    player.channel = channel;
  }
  answer->channelno = player.channel;
  answer->tick = Now();
  player.Send(*answer);
}

}  // namespace Server
