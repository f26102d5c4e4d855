/*
 * Exchanges datagrams with one address, for callers on several threads. The mutex guards only the
 * `socket` and `onError` members: `Send` copies them and works unlocked, and `StopReceive` takes
 * the socket out before closing it. Failures, including exceptions, end up in `onError` rather
 * than with the caller.
 */
#include "client/net/udp_client.hpp"

#include "client/net/network_helper.hpp"

namespace Qm {

RECORD(UDPClient);
METHODS(UDPClient, Send);  // callable from any thread

UDPClient::~UDPClient() {
  reflect::RunWithoutScripts("the end of a voice line", [this] { StopReceive(); });
}

void UDPClient::StartReceive(const std::string& ip, int port, ReceiveCallBack onReceive,
                             ErrorCallBack onError) {
  SCRIPTED(UDPClient, StartReceive, ip, port, onReceive, onError);
  // Ends the former socket first, and before locking, because it takes the same mutex.
  StopReceive();
  std::string failure;  // reported unlocked: onError may call this object
  {
    std::scoped_lock lock(mutex);
    this->onError = onError;
    try {
      // Thrown into the handler below, so a bad port is reported like any other failure and leaves
      // no socket.
      if (port < 1 || port > 0xffff) throw std::out_of_range(Format("There is no port {0}.", port));
      std::string address;
      int family = 0;
      NetworkHelper::GetIPType(ip, address, family);
      socket = std::make_shared<UdpSocket>(
          loop, address, port,
          UdpSocket::Events{.received =
                                [onReceive](std::string_view data) {
                                  onReceive(Bytes(std::string(data)), static_cast<int>(data.size()));
                                },
                            .failed = [onError](const std::string& reason) { onError(reason); }});
    } catch (const std::exception& error) {
      failure = error.what();
    }
  }
  if (!failure.empty()) onError(failure);
}

void UDPClient::Send(const Bytes& buffer, int length) {
  Held<UdpSocket> target;
  ErrorCallBack failed;
  {
    std::scoped_lock lock(mutex);
    // The copy keeps the socket object alive if another thread calls `StopReceive` during the
    // sending.
    target = socket;
    failed = onError;
  }
  try {
    if (!target) return failed("send buffer fail!  The udpClient is null!");
    // A negative length sends nothing from the buffer, and one beyond its end is cut: 500 for a
    // buffer of 320 bytes sends 320.
    auto data = std::string_view(buffer).substr(0, static_cast<std::size_t>(std::max(length, 0)));
    if (auto sent = target->Send(data); sent != data.size())
      failed(Format("send buffer fail!! {0} of {1}", sent, data.size()));
  } catch (const std::exception& error) {
    failed(error.what());
  }
}

void UDPClient::StopReceive() {
  SCRIPTED(UDPClient, StopReceive);
  Held<UdpSocket> old;
  {
    std::scoped_lock lock(mutex);
    // Only the swap is locked. Closing waits for a running callback, and if that callback were in
    // `Send`, waiting for the mutex, neither would go on.
    old.swap(socket);
  }
  if (old) old->Close();  // waits for a running callback
}

}  // namespace Qm
