#pragma once
#include "client/protocol/message.hpp"

namespace Qm {

class TCPClient;

// Sends messages over the connection and opens those that come.
class PBChannel : public Object {
 public:
  explicit PBChannel(TCPClient& client) : client(client) {}

  // False when the connection is down or the message is too long; it is lost then. Nobody waits for an
  // answer.
  bool Send(const std::shared_ptr<Message>& message);
  bool SendBuffer(const Bytes& bytes);  // a message that somebody else encoded

  void Handle(Bytes body);  // one frame without its length
  void SetKey(const Bytes& newKey);
  void Reset();  // for a new connection: the built-in key

  // Between the request for a new key and the answer nobody can tell which key holds: nothing is sent.
  bool awaitsKey = false;
  int messageIndex = 0;  // goes out behind each message and counts from 0 to 255

 private:
  TCPClient& client;
  Bytes key;
};

}  // namespace Qm
