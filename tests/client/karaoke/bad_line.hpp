/*
 * Sits between the client and the server's voice port as a relay on the local machine. The
 * replaced address request gives the client the port of `near` and opens `far` to the real relay;
 * datagrams from the client pass unchanged, those to the client go through ForwardToClient. The
 * sockets are handled on `loop`, so opening and closing are posted to it.
 */
#pragma once
#include <future>

#include "client/karaoke/voice/delay_probe.hpp"
#include "client/protocol/messages/voice.hpp"
#include "engine/net/sockets.hpp"
#include "server/core/game_server.hpp"
#include "server/core/voice_relay.hpp"

// A bad connection: of ten voice datagrams to the client, one is lost, one doubled, and one overtaken.
struct LossyConnection {
  explicit LossyConnection(GameServer& server)
      : server(server), near(loop, "127.0.0.1", 0, [this](auto& from, std::string_view bytes) {
          client = from;
          if (!isDown && far) far->Send(bytes);
        }) {
    server.Replace<Qm::CS_PacketRoomGetUdpAddrReq>([this](Session& player, auto&) {
      const int port = player.server.Voices().Port();
      loop.Post([this, port] {
        if (far) far->Close();
        far.emplace(loop, "127.0.0.1", port,
                    UdpSocket::Events{
                        .received = [this](std::string_view bytes) { ForwardToClient(std::string(bytes)); },
                        .failed = [](auto&) {}});
      });
      player.Send<Qm::CS_PacketRoomGetUdpAddrRes>([&](auto& answer) {
        answer.ip = "127.0.0.1";
        answer.port = near.Port();
        answer.ticket = player.server.Voices().MakeTicket(player.usersn);
      });
    });
  }
  ~LossyConnection() {
    server.Restore<Qm::CS_PacketRoomGetUdpAddrReq>();  // so that no request reopens `far`
    isDown = true;
    std::promise<void> closed;
    loop.Post([&] {
      if (far) far->Close();
      closed.set_value();
    });
    // Waits for the loop to close `far` before the members are destroyed; `closed` also lives on
    // this stack.
    closed.get_future().wait();
  }
  // Datagrams up to DelayProbe::kSize get turn -1 and pass uncounted. For the others, turns 0 to 9
  // arrive as 1 2 3 3 4 5 7 6 8 9.
  void ForwardToClient(std::string bytes) {
    if (isDown) return;
    const int turn = bytes.size() > DelayProbe::kSize ? count++ % 10 : -1;
    if (turn == 0) return;
    if (turn == 6) return void(late = bytes);
    near.Send(client, bytes);
    if (turn == 3) near.Send(client, bytes);
    if (turn == 7) near.Send(client, late);
  }

  GameServer& server;
  std::atomic<bool> isDown = false;
  int count = 0;
  std::string late;
  UdpListener::Peer client;
  SocketLoop loop;
  std::optional<UdpSocket> far;
  UdpListener near;  // declared last, so destroyed first: uses `far`
};
