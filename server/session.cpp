/*
 * Cuts a client's byte stream into frames, deciphers them and hands them to the server in order,
 * and packs what goes back. Received collects bytes until a frame is whole, Open checks it, and
 * the server gets the body. Both directions share one key, so ChangeKeys changes them together.
 * Handlers objects fill one table, in which Find looks up what answers a message.
 */
#include "server/session.hpp"

#include <openssl/rand.h>

#include "client/core/rc4.hpp"
#include "client/protocol/messages/login.hpp"
#include "server/game_server.hpp"

Session::Session(GameServer& server, std::shared_ptr<TcpConnection> line)
    : server(server), line(std::move(line)), key(Rc4::BuiltInKey()) {}

void Session::Send(const Message& message) {
  std::string body = message.Encode();
  if (server.between)
    server.between(*this, body);
  else
    SendBody(std::move(body));
}

void Session::SendBody(std::string body) {
  std::size_t size = body.size();
  if (auto frame = Frames::Pack(std::move(body), key))
    line->Send(std::move(*frame));
  else
    LogError(Format("An answer of {0} bytes is too long to be sent.", size));
}

std::string Session::Address() const {
  std::string peer = line->Peer();
  return peer.substr(0, peer.rfind(':'));
}

void Session::Close() { line->CloseWhenSent(); }

void Session::ChangeKeys() {
  std::string fresh(8, '\0');
  RAND_bytes(reinterpret_cast<unsigned char*>(fresh.data()), static_cast<int>(fresh.size()));
  auto answer = Message::New<Qm::CS_PacketLoginKeyRes>();
  for (char byte : fresh) answer->key.push_back(static_cast<std::uint8_t>(byte));
  // SendBody also bypasses server.between. The frame is still packed with the old key, the only
  // one the client can read it with.
  SendBody(answer->Encode());  // at once: nothing may come between the two keys
  key = fresh;
}

std::size_t Session::Received(std::string_view bytes) {
  received += bytes;
  std::size_t done = 0;
  while (received.size() - done >= Frames::kHead) {
    std::size_t length = Frames::Length(received.data() + done);
    if (length >= Frames::kHead && received.size() - done < length) break;
    // A length of kHead or less would leave no body, and Open needs at least the byte that it
    // takes off the end.
    if (length <= Frames::kHead || !Open(received.substr(done + Frames::kHead, length - Frames::kHead))) {
      LogWarning("The line to " + line->Peer() + " is closed: what comes from there makes no sense.");
      Close();
      received.clear();
      return bytes.size();
    }
    done += length;
  }
  // Keeps the start of an unfinished frame for the next call.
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
    // Messages must arrive in sequence: after 255 the index starts at 0 again, and a key request
    // must carry 0.
    if (index != messageIndex) return false;
    messageIndex = (messageIndex + 1) & 0xff;
  } catch (const std::exception&) {
    return false;
  }
  server.Handle(*this, body);
  return true;
}

namespace {
std::map<std::uint32_t, Handler>& All() {
  // Built at first use, because Handlers objects in other sources may be constructed before this
  // one's globals.
  static std::map<std::uint32_t, Handler> all;
  return all;
}
}  // namespace

Handlers::Handlers(std::initializer_list<Handler> list) {
  for (auto& handler : list) All()[handler.ids] = handler;
}

const Handler* Handlers::Find(std::uint32_t ids) {
  auto found = All().find(ids);
  return found == All().end() ? nullptr : &found->second;
}
