// Channels: where players of one game server meet. Planets are groups of them.
#include "server/player/channels.hpp"

#include "client/protocol/messages/invitations.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "server/core/game_server.hpp"
#include "server/player/players.hpp"

namespace Server {

using namespace Qm;

namespace {

struct Planet {
  const char* name;
  int first, last;
};
constexpr Planet kPlanets[] = {{"Beginners ", 1, 2}, {"Market ", 3, 6}, {"Harbour ", 7, 10}};
constexpr int kLastChannel = 10, kMostPlayers = 200, kBeginnersLevel = 5;

int PlayersIn(GameServer& server, int gameServer, int channel) {
  auto players = server.Players();
  return static_cast<int>(std::count_if(players.begin(), players.end(), [&](Session* player) {
    return player->gameServer == gameServer && player->channel == channel;
  }));
}

const Handlers kChannels{
    Leaves(LeaveChannel),

    On<CS_PacketChannelenterReq>(
        [](Session& player, const auto& request) { EnterChannel(player, request.channelno); }),

    On<CS_PacketChannellistReq>([](Session& player, const auto&) {
      player.Send<CS_PacketChannellistRes>([&](auto& answer) {
        for (int number = 1; number <= kLastChannel; ++number) {
          auto channel = std::make_shared<PacketChannelInfo>();
          channel->channelno = number;
          channel->curuser = PlayersIn(player.server, player.gameServer, number);
          channel->maxuser = kMostPlayers;
          answer.channelinfo.push_back(channel);
        }
        for (auto& [name, first, last] : kPlanets) {
          auto planet = std::make_shared<PacketPlanetInfo>();
          planet->name = name;
          planet->startchannelno = first;
          planet->endchannelno = last;
          answer.planet.push_back(planet);
        }
        answer.newerlevel = kBeginnersLevel;
        answer.newerchannelcnt = kPlanets[0].last;
      });
    }),

    On<CS_PacketSystemNoticeReq>(
        [](Session& player, const auto&) { player.Send<CS_PacketSystemNoticeRes>(); }),

    On<CS_PacketInviteMaskReq>([](Session& player, const auto&) {  // the code that brings friends along
      player.Send<CS_PacketInviteMaskRes>([&](auto& answer) { answer.mask = Format("T{0}", player.usersn); });
    }),

    On<CS_PacketRoomKindInfoReq>(
        [](Session& player, const auto&) { player.Send<CS_PacketRoomKindInfoRes>(); }),
};

}  // namespace

void EnterChannel(Session& player, int channel) {
  const bool exists = channel >= 1 && channel <= kLastChannel;
  if (exists && channel != player.channel) LeaveChannel(player);
  player.Send<CS_PacketChannelenterRes>([&](auto& answer) {
    if (exists)
      player.channel = channel;
    else
      answer.res = ret_error_code::ERROR_OPERATE_FAILED;
    answer.channelno = player.channel;
    answer.tick = static_cast<int>(Time::Utc() / 1000);
  });
}

void LeaveChannel(Session& player) {
  const int channel = std::exchange(player.channel, 0);
  if (!channel || !player.My<Kept::Character>().base) return;
  auto players = player.server.Players();
  std::erase(players, &player);
  for (Session* other : players)
    if (other->usersn == player.usersn) return;
  for (Session* other : players)
    if (other->gameServer == player.gameServer && other->channel == channel)
      other->Send<CS_PacketLeaveUserRes>([&](auto& push) {
        push.usersn = player.usersn;
        push.nick = player.My<Kept::Character>().base->nick;
      });
}

}  // namespace Server
