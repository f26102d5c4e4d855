#pragma once
#include "client/core/singleton.hpp"
#include "client/net/tcp_client.hpp"
#include "client/protocol/wall_clocks.hpp"

// The session with the game server.
class Client : public Singleton<Client> {
 public:
  Client();
  ~Client() override;

  void Update(float deltaTime);  // called once per frame
  void ping();
  void OnPlayerTouch();  // records a touch; pings tell the server how long ago it was

  std::uint32_t ServerTime() const;  // seconds since 1970, UTC, by the server's clock
  void SetServerTime(std::uint32_t time);
  // The server's local time, by which days and weeks begin; the device's until the server sends it.
  WallClocks Clocks() const;
  int ServerDay(std::uint32_t time) const;  // number of the day, counted from 1970
  std::int64_t Midnight(int daysLater) const;
  std::optional<WallClocks> serverClocks;

  Ref<Qm::TCPClient> tcpClient;
  std::vector<int> gslist;  // the game servers that the account has played on

  // Example: Client::Send<Qm::CS_PacketEnterGameReq>([&](auto& request) { request.gsid = gsid; });
  template <class Request>
  static bool Send(std::function<void(Request&)> fill = nullptr) {
    auto request = Message::New<Request>();
    if (fill) fill(*request);
    return Channel().Send(request);
  }
  static Qm::PBChannel& Channel() { return *Instance().tcpClient->Channel; }
  static Qm::MsgDispatcher& Dispatcher() { return *Instance().tcpClient->Dispatcher; }

  static constexpr float kPingSeconds = 30;

 private:
  float sincePing = 0;
  double touched = 0;          // time of the latest touch
  std::int64_t startedAt = 0;  // server time when Time::Real was 0
};
