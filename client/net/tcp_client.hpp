#pragma once
#include "client/core/callbacks.hpp"
#include "client/core/frame_steps.hpp"
#include "client/net/msg_dispatcher.hpp"
#include "client/net/pb_channel.hpp"
#include "client/net/ring_buffer.hpp"
#include "engine/net/sockets.hpp"

namespace Qm {

// The connection to the game server. Handlers stay registered while connections come and go.
class TCPClient : public Object {
  MsgDispatcher dispatcher;
  PBChannel channel{*this};

 public:
  TCPClient();

  // Reports success or failure on the main thread. An earlier connection or attempt ends without callback.
  void Connect(const std::string& ip, int port, OnBoolChange callback);
  // True from the success of Connect until Close, or until all messages are handled after a disconnect.
  bool IsConnected() const { return state == State::Connected; }
  bool IsConnecting() const { return state == State::Connecting; }
  std::string ServerAddress() const;  // without the port; empty while disconnected
  void Close();
  void Run();  // call once per frame: handles up to five messages per 1/30 s, more after the buffer was full

  std::size_t Receive(std::string_view bytes) { return received.Push(bytes); }  // run on the socket's thread
  bool CanSend() const;
  bool Write(std::string frame);

  const Ref<MsgDispatcher> Dispatcher{&dispatcher};
  const Ref<PBChannel> Channel{&channel};

  static constexpr double kConnectSeconds = 10;
  static constexpr int kFramesARun = 5, kFramesARunWhenFull = 200;

 private:
  enum class State { Close, Connecting, Connected };
  void Finish(bool success);
  bool HandleFrame();  // false if no message is complete

  State state = State::Close;
  int attempt = 0;
  OnBoolChange connected;
  RingBuffer received{1 << 20};
  std::atomic<bool> lost = false;
  FrameSteps budget;
  SocketLoop loop;
  std::unique_ptr<TcpConnection> connection;
};

}  // namespace Qm
