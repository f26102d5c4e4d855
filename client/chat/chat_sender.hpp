#pragma once
#include "client/model/chat/chat_message.hpp"

// Finds the chat manager's request for a channel.
class ChatSender : public Object {
 public:
  static void Send(ChatChannel channel, int partner, std::string content, int type);
  static bool IsMemberOf(ChatChannel channel);  // false for a room or a guild that the player has not
  static std::string WhyNot(ChatChannel channel, int partner);  // for the player; empty when he can send
};
