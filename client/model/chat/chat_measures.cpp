// Names and counts as the chat shows them.
#include "client/model/chat/chat_manager.hpp"
#include "client/model/chat/chat_text.hpp"
#include "client/model/session/game_net_handler.hpp"

namespace {
// Drops the fraction: 299 times 1.5 gives 448.
int Times(int count, float factor) { return static_cast<int>(static_cast<float>(count) * factor); }
}  // namespace

// Needs a summary, not none. Any gender but male gets the second colour.
std::string ChatManager::GetColorName(std::shared_ptr<UserSimpleInfo> info) {
  SCRIPTED(ChatManager, GetColorName, info);
  return Format(info->gender == Qm::GENDER::GENDER_MALE ? "[3fb9ff]{0}[-]" : "[ff77da]{0}[-]",
                ChatText::Nick(info->name));
}

int ChatManager::getStrangeChannelUserNum() {
  SCRIPTED(ChatManager, getStrangeChannelUserNum);
  // The limit leaves room for the 300 added below, which could overflow otherwise.
  const int players = std::min(GameNetHandler::Instance().totalchanneluser, INT32_MAX - 300);
  // The steps meet at their borders: 49 gives 98 and 50 gives 100, 299 gives 448 and 300 gives
  // 450, 1499 gives 1798 and 1500 gives 1800.
  if (players < 50) return 2 * players;
  if (players < 100) return players + 50;
  if (players < 300) return Times(players, 1.5f);
  if (players < 800) return players + 150;
  return players < 1500 ? Times(players, 1.2f) : players + 300;
}

int ChatManager::getStrangeNearUserNum() {
  SCRIPTED(ChatManager, getStrangeNearUserNum);
  const int players = GameNetHandler::Instance().totalchanneluser;
  // The real count picks the divisor, but the raised one is divided: 300 players give 450 / 5 =
  // 90.
  return getStrangeChannelUserNum() / (players < 300 ? 3 : players < 800 ? 5 : 6);
}
