#include "client/net/client.hpp"

#include "client/core/elsewhere.hpp"
#include "client/core/lua_call_host_functions.hpp"

CLASS(Client, LuaObjectBase);
FIELDS(Client, tcpClient, gslist);

namespace {

// Handlers of the scripts, which take the message as a value.
struct ScriptHandler {
  int id1, id2;
  Callback<void(Value)> own;
  Qm::HandleMsgCallback registered;
};

void LetScriptsIn() {
  auto handlers = std::make_shared<std::vector<ScriptHandler>>();
  LuaCallHostFunctions::registerMessage = [handlers](int id1, int id2, Callback<void(Value)> own) {
    Qm::HandleMsgCallback handler = [own](const Bytes& stream) { own(stream); };
    Client::Dispatcher().Register(static_cast<Qm::PacketID>(id1), static_cast<Qm::PacketID2>(id2), handler);
    handlers->push_back({id1, id2, std::move(own), std::move(handler)});
  };
  LuaCallHostFunctions::unregisterMessage = [handlers](int id1, int id2, const Callback<void(Value)>& own) {
    auto found = std::find_if(handlers->begin(), handlers->end(), [&](const ScriptHandler& handler) {
      return handler.id1 == id1 && handler.id2 == id2 && handler.own == own;
    });
    if (found == handlers->end()) return;
    Client::Dispatcher().Unregister(static_cast<Qm::PacketID>(id1), static_cast<Qm::PacketID2>(id2),
                                    found->registered);
    handlers->erase(found);
  };
  LuaCallHostFunctions::sendBuffer = [](const Bytes& message) {
    return Client::Channel().SendBuffer(message);
  };
}

}  // namespace

Client::Client() : tcpClient(new Qm::TCPClient) { LetScriptsIn(); }

Client::~Client() {
  if (!tcpClient) return;
  tcpClient->Close();
  DestroyNow(tcpClient.get());
}

void Client::Update(float deltaTime) {
  SCRIPTED(Client, Update, deltaTime);
  if (!tcpClient || !tcpClient->IsConnected()) return;
  Guarded("ChatManager.Update", [&] { Elsewhere::Call("ChatManager.Update", {deltaTime}); });
  Guarded("ChatRecord.Update", [&] { Elsewhere::Call("ChatRecord.Update", {deltaTime}); });
  Guarded("Client.Update", [&] { tcpClient->Run(); });
  sincePing += deltaTime;
  if (sincePing <= kPingSeconds) return;
  sincePing = 0;
  Guarded("Client.ping", [&] { ping(); });
}

void Client::ping() {
  SCRIPTED(Client, ping);
  Send<Qm::CS_PacketLoginPingReq>();
}

std::uint32_t Client::ServerTime() const {
  SCRIPTED(Client, ServerTime);
  return static_cast<std::uint32_t>(startedAt + static_cast<std::int64_t>(Time::Real()));
}

void Client::SetServerTime(std::uint32_t time) {
  startedAt = static_cast<std::int64_t>(time) - static_cast<std::int64_t>(Time::Real());
}
