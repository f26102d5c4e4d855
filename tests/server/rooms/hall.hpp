/*
 * Gives the room tests a server, three guests and short forms of the requests they use. `Create`
 * stores the new room in `number`, and `Enter` and `Info` act on that room, so a test that picks a
 * room from a list must set `number` first. Helpers that use `Ask` return the server's answer,
 * while `SendRequest` leaves it for `Heard`. Server state is read and changed inside `server.Do`.
 */
#pragma once
#include <gtest/gtest.h>

#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/login.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/rounds.hpp"
#include "server/rooms/lobby.hpp"
#include "tests/server/guest.hpp"

// A server with its tables and three guests. Inhabitants stay out of rooms with a password.
struct Hall : testing::Test {
  static constexpr const char* kPassword = "sesame";
  static constexpr int kSong = 20021;

  explicit Hall(const std::string& database = {},
                const std::string& content = Server::ServerOptions().content)
      : server({.database = database, .content = content}) {
    Time::Turn(0);
  }

  // Time moves in half-second turns, each followed by an empty task for the server: `Seconds(3)`
  // makes six turns. One long `Time::Turn` would not give the server these steps.
  void Seconds(int seconds) {
    for (int i = 0; i < seconds * 2; ++i) {
      Time::Turn(0.5);
      server.Do([] {});
    }
  }
  template <class Request>
  void SendRequest(Guest& guest,
                   std::function<void(Request&)> fill = nullptr) {  // keeps any answer for `Heard`
    // The guest must be connected, because the session found is used without a check.
    server.Do([&] { server.FindPlayer(guest.usersn)->Ask<Request>(0, fill); });
  }
  int Create(Guest& guest, const std::string& password = kPassword, int mode = Server::kFalling,
             int teams = 0) {
    auto answer = guest.Ask<Qm::CS_PacketRoomCreateRes, Qm::CS_PacketRoomCreateReq>([&](auto& request) {
      request.roomname = "Ours";
      request.passwd = password;
      request.musicid = kSong;
      request.gamemode = static_cast<Qm::GAMEMODE>(mode);
      request.teammode = teams;
    });
    return number = answer->roominfo->roomno;
  }
  Qm::ret_error_code Enter(Guest& guest, const std::string& password = kPassword) {
    auto fill = [&](auto& request) {
      request.roomno = number;
      request.passwd = password;
    };
    return guest.Ask<Qm::CS_PacketRoomEnterRes, Qm::CS_PacketRoomEtnerReq>(fill)->res;
  }
  void GetReady(Guest& guest) {
    SendRequest<Qm::CS_PacketRoomReadyReq>(guest, [](auto& request) { request.ready = true; });
  }
  Qm::ret_error_code Start(Guest& guest) {
    return guest.Ask<Qm::CS_PacketGameStartRes, Qm::CS_PacketGameStartReq>()->res;
  }
  void Ping(Guest& guest, int untouched) {
    guest.Send<Qm::CS_PacketLoginPingReq>([&](auto& request) { request.untouched = untouched; });
  }
  void TouchScreen(Guest& guest) { Ping(guest, 0); }
  void Leave(Guest& guest) { guest.Ask<Qm::CS_PacketRoomLeaveRes, Qm::CS_PacketRoomLeaveReq>(); }
  // Copies the room's data inside `server.Do`. If the room is gone, the result is a default
  // `PacketRoomInfo`, so callers can ask about a closed room.
  Qm::PacketRoomInfo Info() {
    Qm::PacketRoomInfo info;
    server.Do([&] {
      if (auto* room = Server::Rooms::Find(server, number)) info = *Server::Rooms::Info(*room);
    });
    return info;
  }
  std::vector<std::shared_ptr<Qm::PacketSlotUserInfo>> Slots(Guest& guest) {
    return guest.Ask<Qm::CS_PacketRoomSlotlistRes, Qm::CS_PacketRoomSlotlistReq>()->userinfo;
  }
  std::vector<std::shared_ptr<Qm::PacketRoomInfo>> List(Guest& guest) {
    return guest.Ask<Qm::CS_PacketRoomlistRes, Qm::CS_PacketRoomlistReq>()->roominfo;
  }

  // Remembers the session in `away` before it leaves, as `Reconnect` needs it. Only one guest can
  // be away at a time, and `Reconnect` must follow a `Disconnect`. It does not bring the guest
  // back into the room; that takes an `Enter`.
  void Disconnect(Guest& guest) {
    server.Do([&] { server.Leave(*(away = server.FindPlayer(guest.usersn))); });
  }
  void Reconnect() {
    server.Do([&] { server.Enter(*away, 1), away->channel = 1; });
  }

  // Declared before the guests, since they are constructed with it and must be destroyed before
  // it.
  GameServer server;
  Guest ada{server, "Ada"}, ben{server, "Ben"}, cleo{server, "Cleo"};
  int number = 0;  // number of the tested room
  Session* away = nullptr;
};
