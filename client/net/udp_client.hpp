#pragma once
#include "engine/base/callback.hpp"
#include "engine/base/held.hpp"
#include "engine/net/sockets.hpp"

namespace Qm {

using ReceiveCallBack = Callback<void(const Bytes&, int)>;  // a datagram and its length
using ErrorCallBack = Callback<void(const std::string&)>;

// Datagrams to and from one address. They are received on a separate thread; errors may also be reported on
// the caller's. Any thread may call Send.
class UDPClient : public Object {
 public:
  ~UDPClient() override;
  void StartReceive(const std::string& ip, int port, ReceiveCallBack onReceive, ErrorCallBack onError);
  void Send(const Bytes& buffer, int length);  // failures go to onError
  void StopReceive();                          // nothing is received after it returns

 private:
  std::mutex mutex;
  SocketLoop loop;
  Held<UdpSocket> socket;
  ErrorCallBack onError;
};

}  // namespace Qm
