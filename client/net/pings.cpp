/*
 * Uses pings as markers in the stream of answers. The queue holds the sending times of unanswered
 * pings, oldest first, and each answer removes the front one. A request sent before an answered
 * ping can no longer expect a reply.
 */
#include "client/net/pings.hpp"

#include "client/net/client.hpp"
#include "client/protocol/messages/login.hpp"

namespace {

std::deque<double> onTheirWay;
double lastAnswered = 0;  // when it was sent

template <class Ping>
bool Is(Frames::Ids message) {
  return message.id1 == static_cast<int>(Ping::kFamily) && message.id2 == static_cast<int>(Ping::kMessage);
}

}  // namespace

void Pings::NoteSent(Frames::Ids message) {
  if (Is<Qm::CS_PacketLoginPingReq>(message)) onTheirWay.push_back(Time::Real());
}

void Pings::NoteHeard(Frames::Ids message) {
  if (onTheirWay.empty() || !Is<Qm::CS_PacketLoginPingRes>(message)) return;
  lastAnswered = onTheirWay.front();
  onTheirWay.pop_front();
}

void Pings::Forget() {
  onTheirWay.clear();
  // Counts everything asked before now as no longer answerable.
  lastAnswered = Time::Real();
}

bool Pings::MayStillBeAnswered(double asked) {
  auto& client = Client::Instance();
  if (!client.tcpClient->IsConnected() || lastAnswered > asked) return false;
  // Only a ping sent after the request can settle it: for one asked at 10, a ping from 9 proves
  // nothing, but one from 12 does once answered.
  if (onTheirWay.empty() || onTheirWay.back() <= asked) client.ping();
  return true;
}
