/*
 * Uses pings as markers in the ordered stream of answers. OnSent queues the time of each ping,
 * OnReceived takes the oldest when a ping is answered, and MayStillCome compares that time with
 * the request's.
 */
#include "client/net/answers.hpp"

#include "client/net/client.hpp"
#include "client/protocol/messages/login.hpp"

RECORD(Answers);
METHODS(Answers, MayStillCome);

namespace {

double lastHeard = 0;
std::deque<double> pings;     // sending times of unanswered pings
double lastAnsweredPing = 0;  // when that ping was sent

template <class Ping>
bool IsPing(Frames::Ids message) {
  return message.id1 == static_cast<int>(Ping::kFamily) && message.id2 == static_cast<int>(Ping::kMessage);
}

}  // namespace

double Answers::LastReceivedAt() { return lastHeard; }

bool Answers::MayStillCome(double asked) {
  auto& client = Client::Instance();
  if (!client.tcpClient->IsConnected() || lastAnsweredPing > asked) return false;
  // For a request sent at 100, a ping at 110 is enough: repeated calls send no other while it is
  // pending, and its answer makes the result false.
  if (pings.empty() || pings.back() <= asked) client.ping();
  return true;
}

void Answers::OnSent(Frames::Ids message) {
  if (IsPing<Qm::CS_PacketLoginPingReq>(message)) pings.push_back(Time::Real());
}

void Answers::OnReceived(Frames::Ids message) {
  lastHeard = Time::Real();
  if (pings.empty() || !IsPing<Qm::CS_PacketLoginPingRes>(message)) return;
  lastAnsweredPing = pings.front();
  pings.pop_front();
}

void Answers::Forget() {
  pings.clear();
  // Makes every request sent before now count as unanswerable.
  lastAnsweredPing = Time::Real();
}
