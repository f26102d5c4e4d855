#include "server/core/session.hpp"

#include <openssl/rand.h>

#include "client/core/rc4.hpp"
#include "client/protocol/messages/login.hpp"
#include "server/core/game_server.hpp"

namespace Server {

Session::Session(GameServer& server, std::shared_ptr<TcpConnection> line)
    : server(server), line(std::move(line)), key(Rc4::BuiltInKey()) {}

Store& Session::Records() { return server.store; }
void Session::TakeBack() { server.TakeBack(); }

void Session::After(double seconds, std::function<void(Session&)> job) {
  server.After(seconds, [weak = weak_from_this(), job] {
    if (auto self = weak.lock(); self && self->gameServer) job(*self);
  });
}

void Session::Ask(double seconds, const Message& request) {
  After(seconds, [body = request.Encode()](Session& self) { self.server.Handle(self, body); });
}

void Session::Send(const Message& message) {
  server.outbox.push_back([self = shared_from_this(), body = message.Encode()] { self->Deliver(body); });
}

void Session::Deliver(std::string body) {
  if (line) return server.between ? server.between(*this, body) : SendBody(std::move(body));
  if (inbox) inbox(body);
  if (!isInhabitant) return;
  for (auto& handler : Handlers::Find(Handler::Push, Frames::ReadIds(body).Key()))
    After(0, [&handler, body](Session& me) { handler.run(me, body); });
}

void Session::SendBody(std::string body) {
  std::size_t size = body.size();
  if (auto frame = Frames::Pack(std::move(body), key))
    line->Send(std::move(*frame));
  else
    LogError(Format("An answer of {0} bytes is too long to be sent.", size));
}

std::string Session::Address() const {
  std::string peer = line ? line->Peer() : "";
  return peer.substr(0, peer.rfind(':'));
}

void Session::Close() {
  if (line) server.outbox.push_back([line = line] { line->CloseWhenSent(); });
}

void Session::ChangeKeys() {
  std::string fresh(8, '\0');
  RAND_bytes(reinterpret_cast<unsigned char*>(fresh.data()), static_cast<int>(fresh.size()));
  auto answer = Message::New<Qm::CS_PacketLoginKeyRes>();
  for (char byte : fresh) answer->key.push_back(static_cast<std::uint8_t>(byte));
  SendBody(answer->Encode());  // at once: nothing may come between the two keys
  key = fresh;
}

std::size_t Session::Received(std::string_view bytes) {
  received += bytes;
  std::size_t done = 0;
  while (received.size() - done >= Frames::kHead) {
    std::size_t length = Frames::Length(received.data() + done);
    if (length >= Frames::kHead && received.size() - done < length) break;
    if (length <= Frames::kHead || !Open(received.substr(done + Frames::kHead, length - Frames::kHead))) {
      LogWarning("The line to " + line->Peer() + " is closed: what comes from there makes no sense.");
      line->CloseWhenSent();
      received.clear();
      return bytes.size();
    }
    done += length;
  }
  received.erase(0, done);
  return bytes.size();
}

bool Session::Open(std::string body) {
  Frames::Decipher(body, key);
  int index = static_cast<std::uint8_t>(body.back());
  body.pop_back();
  try {
    auto ids = Frames::ReadIds(body);
    if (ids.Key() == 0) messageIndex = 0;  // a key request begins anew
    if (index != messageIndex) return false;
    messageIndex = (messageIndex + 1) & 0xff;
  } catch (const std::exception&) {
    return false;
  }
  server.Job([&] { server.Handle(*this, body); });
  return true;
}

}  // namespace Server
