#pragma once
#include "client/model/chat/chat_message.hpp"

// Sends a message by its channel's request.
class ChatSender : public Object {
 public:
  static void Send(ChatChannel channel, int partner, std::string content, int type);
  static bool IsMemberOf(ChatChannel channel);                  // false without such a room or guild
  static std::string WhyNot(ChatChannel channel, int partner);  // text for the player; empty if allowed
};
