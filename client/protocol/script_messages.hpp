#pragma once
#include "client/protocol/message.hpp"

// Messages for scripts, by their names:
//
//   local answer = Messages.Read('CS_PacketEnterGameRes', stream)
//   local request = Messages.New 'CS_PacketEnterGameReq'     -- with its two ids set
//   request.gsid = 3
//   Client.Instance.tcpClient.Channel:Send(request)
class Messages {
 public:
  static std::shared_ptr<Message> New(std::string name);
  static std::shared_ptr<Message> Read(std::string name, Bytes stream);
  static Bytes Write(std::shared_ptr<Message> message);
};
