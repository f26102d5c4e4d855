#pragma once
// Choose the item class and template for a message.
#include "client/chat/list/chat_item_base.hpp"

namespace ChatInfo {

// For the chat window, with templates from UI/chat/board.
class ChatItemManager : public ChatItemManagerBase {
 public:
  void SetTemplet(Node* left, Node* right, Node* sys, Node* oth);
  Item CreateChatItem(ChatMessage::Ptr chat) override;
  bool IsSelfChat(ChatMessage::Ptr chat);

  Ref<Node> lefttemplet, righttemplet, othertmplet, systemplet;
};

// For the boards, with templates from UI/chat/small_board.
class ChatItemManagerHall : public ChatItemManagerBase {
 public:
  void SetTemplet(Node* item, Node* sys);
  Item CreateChatItem(ChatMessage::Ptr chat) override;

  Ref<Node> itemtemplet, systemplet;
};

// For a room's list.
class ChatItemManagerRoom : public ChatItemManagerBase {
 public:
  void SetTemplet(Node* item, Node* other, Node* sys);
  Item CreateChatItem(ChatMessage::Ptr chat) override;

  Ref<Node> itemtemplet, otheritemitemplet, sysitemplet;
};

}  // namespace ChatInfo
