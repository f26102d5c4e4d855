// The automatic horn, and items that flood the screen.
#include "client/model/chat/chat_manager.hpp"

void ChatManager::StartAutoLaba(std::string text, int count, bool autocount) {
  SCRIPTED(ChatManager, StartAutoLaba, text, count, autocount);
  // The same text goes on counting: after three horns a restart sends "x4", while another text
  // begins at "x1". The comparison must come before the text is replaced.
  if (text != autoLabaText) currentAutoLabaCount = 0;
  autoLabaText = std::move(text);
  autoLabaCount = count;
  isAutoLaba = true;
  isAutoLabaAutoCount = autocount;
  // Makes the first horn due at the next Update.
  lastAutoLabaTime = 0;
}

// Keeps the text and the number of horns sent, which StartAutoLaba needs to go on counting.
void ChatManager::StopAutoLaba() {
  SCRIPTED(ChatManager, StopAutoLaba);
  autoLabaCount = 0;
  isAutoLaba = false;
  ClientMsgDispatcher::Instance().Dispatch(MH_Chat, MA_AutoLabaStop, {});
}

// Sends the next automatic horn when it is due. onDaLaBaRes stops them if the server refuses one.
void ChatManager::SendDueAutoHorn(float seconds) {
  if ((lastAutoLabaTime -= seconds) > 0) return;
  // Reached when the horns were started with a count of zero or less: nothing is sent.
  if (autoLabaCount <= 0) return StopAutoLaba();
  lastAutoLabaTime = static_cast<float>(Helper::GetGlobalConfig("AUTO_HORN_SECONDS"));
  --autoLabaCount;
  ++currentAutoLabaCount;
  SendChatDaLaBaReq(
      isAutoLabaAutoCount ? Format("{0} x{1}", autoLabaText, currentAutoLabaCount) : autoLabaText,
      ChatMessage::kText);
  ClientMsgDispatcher::Instance().Dispatch(MH_Chat, MA_AutoLaba, {});
  // Stops right after the last horn rather than one interval later.
  if (autoLabaCount == 0) StopAutoLaba();
}

void ChatManager::NewShuaPing(Value o) {
  SCRIPTED(ChatManager, NewShuaPing, o);
  if (Qm::UIManager::GetWindow("Shuabing"))
    ClientMsgDispatcher::Instance().Dispatch(MH_Chat, MA_Shuabing, {o});
  else
    Qm::UIManager::OpenWindow("Shuabing", {o});
}
