/*
 * Measures a game server under load through 200 real TCP connections, all driven by this one
 * thread. One benchmark compares the messages that the lines heard with the TCP segments that
 * carried them; the other puts the players into rounds and times how scores spread within each
 * room. Both sign in all players before measuring, so that this setup stays out of the result.
 */
#include <linux/tcp.h>

#include "benchmarks/bench.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/rounds.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "server/rooms/rooms.hpp"
#include "tests/server/raw_connection.hpp"

namespace {

using namespace Qm;
using Server::kDancerSlots;

// The number must differ between lines, since it makes both the device and the nickname distinct.
void SignIn(RawConnection& line, int number) {
  line.EnterAsGuest(1, Format("device of dancer {0}", number));
  line.Ask<CS_PacketCreateCharRes, CS_PacketCreateCharReq>([&](auto& request) {
    request.nick = Format("Dancer{0}", number);
    request.gender = GENDER::GENDER_FEMALE;
  });
}

// Takes consecutive lines, beginning at `master`, as one room. The order matters: the master
// creates the room, the others enter it and report ready, and only then does the master start the
// game.
void StartRound(std::deque<RawConnection>& lines, std::size_t master) {
  auto made = lines[master].Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>([](auto& request) {
    request.roomname = request.passwd = "Bench";
    request.gamemode = GAMEMODE::SINGLE_GAMEMODE_VOS;
    request.musicdiff = 3;
  });
  if (!made->roominfo) throw std::runtime_error("there is no room");
  for (std::size_t i = master + 1; i < master + kDancerSlots; ++i) {
    lines[i].Ask<CS_PacketRoomEnterRes, CS_PacketRoomEtnerReq>([&](auto& request) {
      request.roomno = made->roominfo->roomno;
      request.passwd = "Bench";
    });
    lines[i].Ask<CS_PacketRoomReadyRes, CS_PacketRoomReadyReq>([](auto& request) { request.ready = true; });
  }
  lines[master].Ask<CS_PacketGameStartRes, CS_PacketGameStartReq>();
  // All lines send before any waits, so that an answer which depends on the whole room cannot
  // block this thread.
  for (std::size_t i = master; i < master + kDancerSlots; ++i) lines[i].SendRequest<CS_PacketGameSyncReq>();
  for (std::size_t i = master; i < master + kDancerSlots; ++i) lines[i].Hear<CS_PacketGameSyncRes>();
}

// Returns the number of TCP segments received. Each small send call of the server makes one.
unsigned PacketsFor(const RawConnection& line) {
  tcp_info info{};
  socklen_t size = sizeof(info);
  getsockopt(line.handle, IPPROTO_TCP, TCP_INFO, &info, &size);
  return info.tcpi_data_segs_in;
}

}  // namespace

// Counts the messages that the server sends in one call, on average, in a channel of 200 players.
// Each player acts every three seconds: one action in eight is a chat message, the others are steps.
BENCH(sends, "messages") {
  // With 15 ms between acts, 200 players take 3 seconds for a turn each. The 400 acts are two
  // turns and contain 50 chat messages and 350 steps.
  constexpr std::size_t kPeople = 200, kActs = 400, kTalks = 8;
  constexpr std::chrono::milliseconds kApart{15};
  GameServer server({.mostFromOneAddress = kPeople});
  std::deque<RawConnection> lines;
  while (lines.size() < kPeople) {
    SignIn(lines.emplace_back(server.Port()), static_cast<int>(lines.size()));
    lines.back().Ask<CS_PacketUserlistRes, CS_PacketUserlistReq>();
  }
  int messages = 0;
  unsigned packets = 0;
  // Called with -1 before the acts and 1 after them, this leaves just the increase in both totals.
  // `packets` may wrap below zero in between, which is well defined for unsigned numbers:
  // subtracting 300 and adding 700 still gives 400.
  const auto count = [&](int sign) {
    for (auto& line : lines) {
      // Waiting for the answer reads what arrived ahead of it on this line, so that `heard`
      // includes those messages.
      line.Ask<CS_PacketLoginPingRes, CS_PacketLoginPingReq>();
      messages += sign * line.heard, packets += static_cast<unsigned>(sign) * PacketsFor(line);
    }
  };
  count(-1);
  auto next = std::chrono::steady_clock::now();
  for (std::size_t act = 0; act < kActs; ++act) {
    RawConnection& one = lines[act % kPeople];
    if (act % kTalks)
      one.SendRequest<CS_PacketRoomWalkReq>(
          [&](auto& request) { request.posx = static_cast<float>(act % 20); });
    else
      one.SendRequest<CS_PacketChatLobbyReq>([](auto& request) { request.content = "What a crowd!"; });
    // Advances a fixed schedule instead of sleeping 15 ms after each act, so that the time spent
    // on sending does not add up.
    std::this_thread::sleep_until(next += kApart);
  }
  count(1);
  return static_cast<double>(messages) / packets;
}

// Measures the delay from a player's score report until another player of the room receives
// the score, while 200 players in 50 rooms report at once. Returns the 99th percentile.
BENCH(score_relay, "ms") {
  constexpr std::size_t kPlayers = 200, kReports = 20;
  GameServer server({.mostFromOneAddress = kPlayers});
  std::deque<RawConnection> lines;
  while (lines.size() < kPlayers) SignIn(lines.emplace_back(server.Port()), static_cast<int>(lines.size()));
  for (std::size_t master = 0; master < kPlayers; master += kDancerSlots) StartRound(lines, master);

  std::vector<double> sent(kPlayers), delays;
  for (std::size_t report = 0; report < kReports; ++report) {
    for (std::size_t i = 0; i < kPlayers; ++i) {
      // Taken before the send, so that the delay includes it. The next report overwrites these
      // times, so the loop below must first receive every relay of this one.
      sent[i] = Time::Real();
      lines[i].SendRequest<CS_PacketGameInGameReq>([](auto& request) {
        request.echo = std::make_shared<PacketInGameEcho>();
        request.echo->panding.assign(6, PANJUNG::PERFECT);
      });
    }
    // Each line hears the whole room, itself included.
    for (std::size_t i = 0; i < kPlayers; ++i)
      for (int heard = 0; heard < kDancerSlots; ++heard) {
        auto relay = lines[i].Hear<CS_PacketGameInGameRes>();
        if (!relay) throw std::runtime_error("a line was closed");
        const std::size_t from = i - i % kDancerSlots + relay->slot;
        // Leaves out a player's own score, so each line adds three delays per report: 200 * 3 * 20
        // = 12,000 in all.
        if (from != i) delays.push_back(Time::Real() - sent[from]);
      }
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
  }
  std::ranges::sort(delays);
  // Of 12,000 sorted delays this picks index 11,880. Multiplying before dividing keeps the integer
  // division from giving 0.
  return 1000 * delays[delays.size() * 99 / 100];
}
