#pragma once
#include "client/model/chat/chat_message.hpp"

class ChatCellBgs;
class Label;
class Widget;

// What a message says, in its sender's skin: the words, or for a voice line the element that plays it.
namespace Speech {

Vector2 SizeOf(const Label& words);
std::string Words(const ChatMessage& chat);
// Shows one of the two with the skin around it, and gives its size.
Vector2 Show(const ChatMessage::Ptr& chat, ChatCellBgs& skin, Label& words, Widget& voice);

}  // namespace Speech
