/*
 * Stores the state of each kind of red dot in arrays indexed by the enum's value. RedDotReq asks
 * the server unless it did so recently; OnRedDotRes stores the state and notes when a new dot
 * came, which IsFromLatestAnswer reads. A reset or reconnect clears the request times, so that
 * they no longer hold back requests.
 */
#include "client/ui/overlay/red_dot_manager.hpp"

#include "client/net/client.hpp"
#include "client/net/request_number.hpp"
#include "client/protocol/messages/account.hpp"

CLASS(RedDotManager, LuaObjectBase);
METHODS(RedDotManager, HasTaskReward);

static std::size_t Place(Qm::REDPOINT type) { return static_cast<std::size_t>(type); }

RedDotManager::RedDotManager() {
  Listen<Qm::CS_PacketRedPointRes>({this, &RedDotManager::OnRedDotRes});
  Listen(MH_RESET, MA_RESET, [this](Args) { getRedPointTime = {}, isAsked = {}, redpointState = {}; });
  Listen(MH_Reconnect, MA_Refresh, [this](Args news) {  // dots may have changed while offline
    if (!news.Get<bool>(1, false)) return;
    getRedPointTime = {};
    GetAllRedPoint();
  });
}

void RedDotManager::GetAllRedPoint() {
  SCRIPTED(RedDotManager, GetAllRedPoint);
  for (std::size_t i = 1; i < kKinds; ++i) RedDotReq(static_cast<Qm::REDPOINT>(i));
}

void RedDotManager::RedDotReq(Qm::REDPOINT type, bool force) {
  SCRIPTED(RedDotManager, RedDotReq, type, force);
  constexpr std::uint32_t kPause = 30;
  const auto& client = Client::Instance();
  const std::uint32_t now = client.ServerTime();
  std::uint32_t& last = getRedPointTime.at(Place(type));
  // The difference is unsigned: after a request at 1000, one at 1029 is skipped and one at 1030 is
  // sent. If the clock steps back, the difference wraps to a huge value and the request goes out.
  const bool known = type == Qm::REDPOINT::REDPOINT_SIGN ? client.ServerDay(now) == client.ServerDay(last)
                                                         : now - last < kPause;
  if (known && !force) return;
  last = now;
  isAsked.at(Place(type)) =
      Client::Send<Qm::CS_PacketRedPointReq>([&](auto& request) { request.point = type; });
}

void RedDotManager::OnRedDotRes(const Bytes& stream) {
  SCRIPTED(RedDotManager, OnRedDotRes, stream);
  auto answer = Message::Read<Qm::CS_PacketRedPointRes>(stream);
  redpointState.at(Place(answer->point)) = answer->bNew;
  const std::int64_t number = RequestNumber::LastAnswered();
  // isAsked is used up only if there is no request number; such an answer does not count as a
  // newly arrived dot.
  const bool isAnswer = !number && std::exchange(isAsked.at(Place(answer->point)), false);
  if (answer->bNew && !isAnswer) latest.at(Place(answer->point)) = {Time::Game(), number};
}

bool RedDotManager::IsFromLatestAnswer(Qm::REDPOINT type) const {
  constexpr double kSeconds = 1;
  const auto [at, number] = latest.at(Place(type));
  if (RequestNumber::LastAnswered()) return number == RequestNumber::LastAnswered();
  // A dot noted at 50 counts until just before 51; an `at` of 0 means that none was noted.
  return at != 0 && Time::Game() - at < kSeconds;
}

bool RedDotManager::IsRedDot(Qm::REDPOINT type) {
  SCRIPTED(RedDotManager, IsRedDot, type);
  return redpointState.at(Place(type));
}

bool RedDotManager::HasTaskReward() {
  return IsRedDot(Qm::REDPOINT::REDPOINT_QUEST) || IsRedDot(Qm::REDPOINT::REDPOINT_GROWTASK);
}

void RedDotManager::HideRedDot(Qm::REDPOINT type) {
  SCRIPTED(RedDotManager, HideRedDot, type);
  // Nothing is sent, so a later message from the server can set the dot again.
  redpointState.at(Place(type)) = false;
}
