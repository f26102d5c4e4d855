#pragma once
#include "client/model/chat/chat_message.hpp"

class ChatCellBgs;
class Label;
class Widget;

// A message's content in its sender's skin: the text, or the element that plays a voice message.
namespace Speech {

Vector2 SizeOf(const Label& words);
std::string Words(const ChatMessage& chat);
// Shows the text or the voice in its skin. Returns the content's size.
Vector2 Show(const ChatMessage::Ptr& chat, ChatCellBgs& skin, Label& words, Widget& voice);

}  // namespace Speech
