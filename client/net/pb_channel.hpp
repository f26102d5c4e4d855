#pragma once
#include "client/protocol/message.hpp"

namespace Qm {

class TCPClient;

// Encrypts, sends and receives the connection's messages.
class PBChannel : public Object {
 public:
  explicit PBChannel(TCPClient& client) : client(client) {}

  // False when disconnected or awaiting a key, or if the message is too long: it is dropped then. Does not
  // wait for an answer.
  bool Send(const std::shared_ptr<Message>& message);
  bool SendBuffer(const Bytes& bytes);  // an already encoded message

  void Handle(Bytes body);  // one frame without its length
  void SetKey(const Bytes& newKey);
  void Reset();  // back to the built-in key, for a new connection

  // Blocks sending between the request for a new key and its answer: the valid key is unknown.
  bool awaitsKey = false;
  int messageIndex = 0;  // appended to each message; counts from 0 to 255

 private:
  TCPClient& client;
  Bytes key;
};

}  // namespace Qm
