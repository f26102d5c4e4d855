#pragma once
// Which kind of line a message gets, on which template.
#include "client/chat/list/chat_item_base.hpp"

namespace ChatInfo {

// Of the chat window; the templates are those of the piece UI/chat/board.
class ChatItemManager : public ChatItemManagerBase {
 public:
  void SetTemplet(Node* left, Node* right, Node* sys, Node* oth);
  Item CreateChatItem(ChatMessage::Ptr chat) override;
  bool IsSelfChat(ChatMessage::Ptr chat);

  Ref<Node> lefttemplet, righttemplet, othertmplet, systemplet;
};

// Of the boards; the templates are those of the piece UI/chat/small_board.
class ChatItemManagerHall : public ChatItemManagerBase {
 public:
  void SetTemplet(Node* item, Node* sys);
  Item CreateChatItem(ChatMessage::Ptr chat) override;

  Ref<Node> itemtemplet, systemplet;
};

// Of a room's own list.
class ChatItemManagerRoom : public ChatItemManagerBase {
 public:
  void SetTemplet(Node* item, Node* other, Node* sys);
  Item CreateChatItem(ChatMessage::Ptr chat) override;

  Ref<Node> itemtemplet, otheritemitemplet, sysitemplet;
};

}  // namespace ChatInfo
