/*
 * Runs one connection at a time. The socket's thread only pushes bytes into `received`, sets
 * `lost` and posts results; state changes and message handling happen on the main thread. There
 * `Run` cuts frames from the buffer and gives them to the channel, which dispatches them. `Close`
 * returns everything to the start, and `Connect` begins with it.
 */
#include "client/net/tcp_client.hpp"

#include "client/core/replaced.hpp"
#include "client/net/frames.hpp"
#include "client/net/network_helper.hpp"
#include "engine/objects/world.hpp"

namespace Qm {

CLASS(TCPClient, Object);
FIELDS(TCPClient, Dispatcher, Channel);
METHODS(TCPClient, IsConnected, IsConnecting, ServerAddress);

TCPClient::TCPClient() { channel.Reset(); }

void TCPClient::Connect(const std::string& ip, int port, OnBoolChange callback) {
  SCRIPTED(TCPClient, Connect, ip, port, callback);
  Close();
  state = State::Connecting;
  connected = callback;
  // Each attempt has its number, so a result posted by an earlier one is ignored when it arrives
  // late.
  auto tell = [self = Ref<TCPClient>(this), now = ++attempt](bool success) {
    World::Post([self, now, success] {
      if (self && self->attempt == now) self->Finish(success);
    });
  };
  // Resolving a name may take seconds, so the connection does it in the background and tries every address,
  // unless scripts replace it.
  std::string address = ip;
  int family = 0;  // unused
  if (AreReplacedByScripts<NetworkHelper>("GetIPType", "GetIPv6"))
    NetworkHelper::GetIPType(ip, address, family);
  connection = std::make_unique<TcpConnection>(loop);
  connection->Open(address, port, kConnectSeconds,
                   {.opened = [tell] { tell(true); },
                    .received = [this](std::string_view bytes) { return Receive(bytes); },
                    .closed =
                        [this, tell](const std::string& reason) {
                          LogInfo("The connection has ended: " + reason);
                          // Stops sending at once, while `Run` still handles what has already
                          // arrived.
                          lost = true;
                          tell(false);
                        }});
}

void TCPClient::Finish(bool success) {
  // The end of an established connection also reports failure; it is ignored here, because `Run`
  // closes after the last message.
  if (state != State::Connecting) return;
  state = success ? State::Connected : State::Close;
  // Cleared before the call, since the callback may call `Connect` again and set a new one.
  std::exchange(connected, nullptr)(success);
}

void TCPClient::Close() {
  SCRIPTED(TCPClient, Close);
  ++attempt;
  // Must precede clearing the buffer, or late bytes of the old connection would be read as the
  // start of the new one.
  connection = nullptr;  // nothing is received from here on
  state = State::Close;
  connected = nullptr;
  lost = false;
  received.Clear();
  Channel->Reset();
}

std::string TCPClient::ServerAddress() const {
  const std::string peer = IsConnected() ? connection->Peer() : "";
  // Cuts at the last colon, so those within an IPv6 address remain.
  return peer.substr(0, peer.rfind(':'));
}

void TCPClient::Run() {
  SCRIPTED(TCPClient, Run);
  const int steps = std::max(budget.Take(Time::FrameUnscaled()), 1);
  // Two steps allow 10 messages; after an overflow it is 200 whatever the steps.
  const int most = received.WasFull() ? kFramesARunWhenFull : kFramesARun * steps;
  const bool wasLost = lost;  // read first: later messages may still arrive before the end
  bool all = false;
  for (int i = 0; i < most && !all; ++i) all = !HandleFrame();
  if (all && wasLost && state == State::Connected) Close();
}

bool TCPClient::HandleFrame() {
  char head[Frames::kHead];
  if (!received.Peek(head, sizeof(head))) return false;
  std::size_t length = Frames::Length(head);
  // The length includes its own 2 bytes; a smaller one would make the subtraction below wrap
  // around to a huge size.
  if (length < Frames::kHead) {
    LogError(Format("A message of the impossible length {0} came: the connection is closed.", length));
    Close();
    return false;
  }
  // The head was only peeked at, so an incomplete frame stays whole for a later call.
  if (received.Size() < length) return false;
  Bytes body;
  body.resize(length - Frames::kHead);
  received.Pop(head, sizeof(head));
  received.Pop(body.data(), body.size());
  // The frame has already left the buffer, so a failing handler cannot make it come again, and the
  // next one is still handled.
  RunGuarded("a message from the server", [&] { Channel->Handle(std::move(body)); });
  return true;
}

bool TCPClient::CanSend() const { return state == State::Connected && !lost; }

bool TCPClient::Write(std::string frame) { return connection && connection->Send(std::move(frame)); }

}  // namespace Qm
