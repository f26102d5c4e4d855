#pragma once
#include "client/protocol/message.hpp"

namespace Qm {

class TCPClient;

// Encrypts, sends and receives the connection's messages.
class PBChannel : public Object {
 public:
  explicit PBChannel(TCPClient& client) : client(client) {}

  // Returns false, and drops the message, when disconnected or awaiting a key, or if it is too long. Does not
  // wait for an answer.
  bool Send(const std::shared_ptr<Message>& message);
  bool SendBuffer(const Bytes& bytes);  // sends a message that is already encoded

  void Handle(Bytes body);  // handles one frame, without its length
  void SetKey(const Bytes& newKey);
  void Reset();  // returns to the built-in key, for a new connection

  // Blocks sending between the request for a new key and its answer: the valid key is unknown.
  bool awaitsKey = false;
  int messageIndex = 0;  // appended to each message; counts from 0 to 255

 private:
  TCPClient& client;
  Bytes key;
};

}  // namespace Qm
