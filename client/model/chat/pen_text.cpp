/*
 * Converts a flying comment between its pen and words and the single string that is sent and
 * stored, split at the first "#".
 */
#include "client/model/chat/pen_text.hpp"

#include "client/model/chat/chat_manager.hpp"
#include "client/model/chat/chat_text.hpp"

PenText::Written PenText::Read(std::string_view content) {
  const auto mark = content.find('#');
  const auto pen = mark == content.npos ? std::nullopt : ToNumber<int>(content.substr(0, mark));
  const bool isKnown = pen && ChatManager::GetChatSettingInfoByID(*pen);
  // A number that the table lacks still loses its prefix, while text without a number is passed on
  // whole: "hi#x" keeps its "hi#".
  return {isKnown ? *pen : ChatManager::DEFAULT_PENCIL(),
          ChatText::Line(pen ? content.substr(mark + 1) : content)};
}

std::string PenText::Write(int pen, const std::string& words) { return Format("{0}#{1}", pen, words); }
