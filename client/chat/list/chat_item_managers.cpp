/*
 * Maps each message to an item class and a template, by its channel and sender. ItemOf returns the
 * item already known for the message's number, or makes one and measures it at once. SetTemplet
 * must therefore run before the first CreateChatItem.
 */
#include "client/chat/list/chat_item_managers.hpp"

#include "client/chat/list/chat_items.hpp"
#include "client/model/player/role_manager.hpp"

using namespace ChatInfo;

CLASS(ChatItemManager, ChatItemManagerBase);
FIELDS(ChatItemManager, lefttemplet, righttemplet, othertmplet, systemplet);
CLASS(ChatItemManagerHall, ChatItemManagerBase);
FIELDS(ChatItemManagerHall, itemtemplet, systemplet);
CLASS(ChatItemManagerRoom, ChatItemManagerBase);
FIELDS(ChatItemManagerRoom, itemtemplet, otheritemitemplet, sysitemplet);

void ChatItemManager::SetTemplet(Node* left, Node* right, Node* sys, Node* oth) {
  SCRIPTED(ChatItemManager, SetTemplet, left, right, sys, oth);
  lefttemplet = left, righttemplet = right, systemplet = sys, othertmplet = oth;
}

ChatItemManager::Item ChatItemManager::CreateChatItem(ChatMessage::Ptr chat) {
  SCRIPTED(ChatItemManager, CreateChatItem, chat);
  // The channel is tested before the sender, so an announcement gets its own class whatever its
  // sender number is.
  if (chat->channel == ChatChannel::Sys) return ItemOf<ChatItemSys>(chat, systemplet);
  if (chat->sendusersn < ChatMessage::MAX) return ItemOf<ChatItemOther>(chat, othertmplet);
  return IsSelfChat(chat) ? ItemOf<ChatItemRight>(chat, righttemplet)
                          : ItemOf<ChatItemLeft>(chat, lefttemplet);
}

bool ChatItemManager::IsSelfChat(ChatMessage::Ptr chat) {
  SCRIPTED(ChatItemManager, IsSelfChat, chat);
  // Compares with the current role at the time of the call; an item made earlier keeps its class.
  return chat->sendusersn == RoleManager::Instance().UID();
}

void ChatItemManagerHall::SetTemplet(Node* item, Node* sys) {
  SCRIPTED(ChatItemManagerHall, SetTemplet, item, sys);
  itemtemplet = item, systemplet = sys;
}

ChatItemManagerHall::Item ChatItemManagerHall::CreateChatItem(ChatMessage::Ptr chat) {
  SCRIPTED(ChatItemManagerHall, CreateChatItem, chat);
  const bool isNamed = chat->channel == ChatChannel::Sys || chat->sendusersn > ChatMessage::MAX;
  // Both classes share one template, but GetInstantiate compares classes, so they do not take over
  // each other's widgets.
  return isNamed ? ItemOf<ChatItemHall>(chat, itemtemplet) : ItemOf<ChatItemRoomOther>(chat, itemtemplet);
}

void ChatItemManagerRoom::SetTemplet(Node* item, Node* other, Node* sys) {
  SCRIPTED(ChatItemManagerRoom, SetTemplet, item, other, sys);
  itemtemplet = item, otheritemitemplet = other, sysitemplet = sys;
}

ChatItemManagerRoom::Item ChatItemManagerRoom::CreateChatItem(ChatMessage::Ptr chat) {
  SCRIPTED(ChatItemManagerRoom, CreateChatItem, chat);
  // Unlike on the boards, the channel does not matter here: a system-channel line with a low
  // sender number becomes a ChatItemRoomOther.
  return chat->sendusersn > ChatMessage::MAX ? ItemOf<ChatItemHall>(chat, itemtemplet)
                                             : ItemOf<ChatItemRoomOther>(chat, otheritemitemplet);
}
