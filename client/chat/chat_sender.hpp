#pragma once
#include "client/model/chat/chat_message.hpp"

// Sends a message by its channel's request.
class ChatSender : public Object {
 public:
  static void Send(ChatChannel channel, int partner, std::string content, int type);
  static bool IsMemberOf(ChatChannel channel);                  // false outside rooms, or without a guild
  static std::string WhyNot(ChatChannel channel, int partner);  // why sending is refused; empty if allowed
};
