/*
 * Shows a chat message as coloured text or as a voice element, wraps the sender's skin around it
 * and reports the content's size.
 */
#include "client/chat/list/speech.hpp"

#include "client/chat/list/chat_cell_bg.hpp"
#include "client/chat/voice/chat_sound_record.hpp"
#include "client/model/chat/chat_manager.hpp"

Vector2 Speech::SizeOf(const Label& words) {
  // Empty text still takes up a line: a printed height of 0 at font size 24 gives 24.
  return {words.PrintedSize().x, std::max(words.PrintedSize().y, static_cast<float>(words.FontSize()))};
}

std::string Speech::Words(const ChatMessage& chat) {
  return Format("[{0}]{1}[-]", ChatManager::TextColorOf(ChatManager::SkinOrDefault(chat.bgcode)),
                chat.content);
}

Vector2 Speech::Show(const ChatMessage::Ptr& chat, ChatCellBgs& skin, Label& words, Widget& voice) {
  const bool isVoice = chat->IsVoice();
  words.node->SetActive(!isVoice);
  voice.node->SetActive(isVoice);
  if (isVoice)
    voice.node->Need<ChatSoundRecord>()->SetChat(chat);
  else
    words.SetText(Words(*chat));
  const Vector2 size = isVoice ? voice.LocalSize() : SizeOf(words);
  Widget& content = isVoice ? voice : words;
  skin.Surround(content.node, ChatManager::SkinOrDefault(chat->bgcode), size);
  const Vector2 pivot = content.PivotOffset();
  // Puts the content's top left corner where its position was, whatever the pivot: a centred pivot
  // (0.5, 0.5) at size 100 by 40 moves it by (50, -20), a top left one (0, 1) not at all.
  content.node->SetLocalPosition(content.node->LocalPosition() +
                                 Vector3(pivot.x * size.x, (pivot.y - 1) * size.y, 0));
  return size;
}
