/*
 * Keeps the connection to the game server running and the server's clock known. Each frame, Update
 * drives chat, voice messages and the connection, and at intervals sends a ping. The server's time
 * is stored as an offset to Time::Real, from which days and midnights are derived.
 */
#include "client/net/client.hpp"

#include "client/core/upstairs.hpp"

CLASS(Client, LuaObjectBase);
FIELDS(Client, tcpClient, gslist);
METHODS(Client, ServerDay);

// Makes the field known to scripts as _tcpClient, too.
static constexpr reflect::Field kLine{"_tcpClient", &reflect::TypeOf<decltype(Client::tcpClient)>::type,
                                      offsetof(Client, tcpClient)};
// A second entry for the same class that adds nothing but the alias.
static constinit const reflect::ClassEntry kAlias{&typeid(Client), nullptr, nullptr, nullptr,
                                                  false,           &kLine,  1};
REFLECT_KEEP("scripted_classes") const reflect::ClassEntry* const kAliasEntry = &kAlias;

Client::Client() : tcpClient(new Qm::TCPClient) {}

Client::~Client() {
  if (!tcpClient) return;
  reflect::RunWithoutScripts("the end of the line", [this] { tcpClient->Close(); });
  DestroyNow(tcpClient.get());
}

void Client::Update(float deltaTime) {
  SCRIPTED(Client, Update, deltaTime);
  if (!tcpClient || !tcpClient->IsConnected()) return;
  RunGuarded("ChatManager.Update", [&] { Upstairs::UpdateChat(deltaTime); });
  RunGuarded("ChatRecord.Update", [&] { Upstairs::UpdateVoiceMessages(deltaTime); });
  RunGuarded("Client.Update", [&] { tcpClient->Run(); });
  // Counts connected time only. Pings that Answers requests do not reset it.
  sincePing += deltaTime;
  if (sincePing <= kPingSeconds) return;
  sincePing = 0;
  RunGuarded("Client.ping", [&] { ping(); });
}

void Client::ping() {
  SCRIPTED(Client, ping);
  // After a touch at 100, a ping at 130.6 reports 30 whole seconds.
  Send<Qm::CS_PacketLoginPingReq>(
      [this](auto& request) { request.untouched = static_cast<int>(Time::Real() - touched); });
}

void Client::OnPlayerTouch() { touched = Time::Real(); }

std::uint32_t Client::ServerTime() const {
  SCRIPTED(Client, ServerTime);
  return static_cast<std::uint32_t>(startedAt + static_cast<std::int64_t>(Time::Real()));
}

// If 1000000 arrives when Time::Real is 50.7, startedAt becomes 999950, and at 60.2 ServerTime
// returns 1000010.
void Client::SetServerTime(std::uint32_t time) {
  startedAt = static_cast<std::int64_t>(time) - static_cast<std::int64_t>(Time::Real());
}

WallClocks Client::Clocks() const { return serverClocks ? *serverClocks : WallClocks::Here(ServerTime()); }

int Client::ServerDay(std::uint32_t time) const { return Clocks().Day(time); }

std::int64_t Client::Midnight(int daysLater) const { return Clocks().Midnight(ServerTime(), daysLater); }
