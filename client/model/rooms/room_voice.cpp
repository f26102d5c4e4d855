// A room's voice relay connection. Sends player number and ticket until a single byte comes back; other
// datagrams are voice, passed to the listeners.
#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/timer_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/net/client.hpp"
#include "client/net/udp_client.hpp"
#include "client/protocol/messages/karaoke.hpp"
#include "client/protocol/messages/voice.hpp"

FIELDS(Room, _udpClient, hasReceive);

namespace {
constexpr float kAskAgainSeconds = 1, kKeepAliveSeconds = 0.5f;
// At one try each half second, a socket without an answer is replaced after about 2.5 seconds.
constexpr int kTriesOnOneSocket = 5;
Bytes ticket;  // from the latest answer; only the current room has a connection
}  // namespace

void Room::OpenVoiceLink() {
  SCRIPTED(Room, OpenVoiceLink);
  // An existing client is kept, so a repeated call just asks for the address again.
  if (!_udpClient) _udpClient = std::make_shared<Qm::UDPClient>();
  GetUdpAddrReq();
}

METHODS(Room, CloseVoiceLink);  // the destructor calls it, so no script may replace it
void Room::CloseVoiceLink() {
  // The member is emptied before the socket stops, so timers that fire later see a closed link. A
  // second call does nothing.
  if (auto socket = std::exchange(_udpClient, nullptr)) socket->StopReceive();
}

void Room::GetUdpAddrReq() {
  SCRIPTED_STATIC(Room, GetUdpAddrReq);
  Client::Send<Qm::CS_PacketRoomGetUdpAddrReq>();
}

void Room::GetUdpAddrssRes(const Bytes& ms) {
  SCRIPTED(Room, GetUdpAddrssRes, ms);
  auto answer = Message::Read<Qm::CS_PacketRoomGetUdpAddrRes>(ms);
  LogInfo(Format("ip:{0}  port:{1}", answer->ip, answer->port));
  // The link may have been closed while the request was under way.
  if (!_udpClient) return;
  auto& timers = TimerManager::Instance();
  // Port 0 means there is no address to use yet, so the question is repeated after a second.
  if (answer->port == 0) return timers.AddTimer(kAskAgainSeconds, {this, &Room::WaiteGetUdpAddr});
  _udpServerIp = answer->ip;
  _udpServerPort = answer->port;
  ticket = answer->ticket.value_or(Bytes());
  RestartVoiceSocket();
  SendVoiceKeepAlive();
  // isWaiting keeps a second address answer from starting another chain of timers beside the
  // first.
  if (!std::exchange(isWaiting, true)) timers.AddTimer(kKeepAliveSeconds, {this, &Room::OnUdpWaiteFinish});
}

void Room::WaiteGetUdpAddr(Args pars) {
  SCRIPTED(Room, WaiteGetUdpAddr, pars);
  if (_udpClient) GetUdpAddrReq();
}

void Room::OnUdpWaiteFinish(Args pars) {
  SCRIPTED(Room, OnUdpWaiteFinish, pars);
  // The chain ends here once the relay has answered or the link or room is gone; otherwise each
  // run sets the next timer.
  if (!current || !_udpClient || hasReceive) return;
  if (++_udpTryTimes >= kTriesOnOneSocket) RestartVoiceSocket();
  SendVoiceKeepAlive();
  TimerManager::Instance().AddTimer(kKeepAliveSeconds, {this, &Room::OnUdpWaiteFinish});
}

// Asks for no new address, whatever its name says: it opens a new socket to the stored one and
// starts the keep-alive again.
void Room::RegetUdpAddr() {
  SCRIPTED(Room, RegetUdpAddr);
  if (!_udpClient) return;
  RestartVoiceSocket();
  SendVoiceKeepAlive();
  TimerManager::Instance().AddTimer(kKeepAliveSeconds, {this, &Room::OnUdpWaiteFinish});
}

// Needs a client, which its callers check. The flag and the counter are reset before receiving
// starts, so an early answer isn't wiped out.
void Room::RestartVoiceSocket() {
  _udpClient->StopReceive();
  hasReceive = false;
  _udpTryTimes = 0;
  _udpClient->StartReceive(_udpServerIp, _udpServerPort, {this, &Room::ReceiveUdpMsg},
                           {this, &Room::OnUdpClientError});
}

void Room::SendVoiceKeepAlive() {
  const auto usersn = static_cast<std::uint32_t>(RoleManager::Instance().UID());
  Bytes datagram;
  // The number goes out lowest byte first: 0x01020304 is sent as 04 03 02 01. The ticket follows,
  // and without one the datagram is just these four bytes.
  for (int shift : {0, 8, 16, 24}) datagram.push_back(static_cast<char>(usersn >> shift));
  datagram += ticket;
  LogInfo(Format("send udp buffet:{0}", datagram.size()));
  _udpClient->Send(datagram, static_cast<int>(datagram.size()));
}

void Room::ReceiveUdpMsg(const Bytes& buffer, int length) {
  if (length != 1)
    return ClientMsgDispatcher::Instance().Dispatch(MH_Room, MA_RcvUdpBuffer, {buffer, length});
  LogInfo("Recv udp buffer:1");
  // Stops the keep-alive at the next run of OnUdpWaiteFinish.
  hasReceive = true;
}

// Errors are only logged; a new attempt comes from the keep-alive timer.
void Room::OnUdpClientError(const std::string& str) { LogInfo("UDP ERROR:" + str); }
