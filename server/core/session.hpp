#pragma once
#include <functional>
#include <memory>
#include <string>

#include "client/net/frames.hpp"
#include "client/protocol/ids.hpp"
#include "client/protocol/message.hpp"
#include "engine/net/sockets.hpp"
#include "server/core/store.hpp"

namespace Server {

class GameServer;

// One plain structure of each type, made when it is first asked for: what need not outlast the server.
class Notes {
 public:
  template <class T>
  T& Of() {
    static char kind;  // its address tells the type
    auto& one = all[&kind];
    if (!one) one = std::make_shared<T>();
    return *static_cast<T*>(one.get());
  }

 private:
  std::map<const void*, std::shared_ptr<void>> all;
};

// Somebody who asks and is told: a client until its line ends, or, without a line, an inhabitant or a test's
// guest.
class Session : public std::enable_shared_from_this<Session> {
 public:
  Session(GameServer& server, std::shared_ptr<TcpConnection> line);

  GameServer& server;
  int usersn = 0;      // once signed in
  int gameServer = 0;  // that it has entered
  int channel = 0;
  int room = 0;  // 0: in none
  bool isInhabitant = false;
  Notes notes;

  template <class Record>
  Record& My() {
    return Records().Get<Record>(usersn);
  }
  void After(double seconds, std::function<void(Session&)> job);  // unless it has gone by then
  // As a client would, after a while: the same handler takes it.
  template <class Request>
  void Ask(double seconds, std::function<void(Request&)> fill = nullptr) {
    auto request = Message::New<Request>();
    if (fill) fill(*request);
    Ask(seconds, *request);
  }
  void Ask(double seconds, const Message& request);
  std::function<void(const std::string& body)> inbox;  // of one without a line
  void TakeBack();                                     // all that this job has changed and sent

  template <class T>
  void Send(std::function<void(T&)> fill = nullptr) {
    auto message = Message::New<T>();
    if (fill) fill(*message);
    Send(*message);
  }
  void Send(const Message& message);
  std::string Address() const;  // the client's, without its port
  std::string ServerAddress() const { return line ? line->Local() : ""; }
  void Close();       // when all is sent
  void ChangeKeys();  // for a client that begins: sends it a new key, in force from the next message on

  // For tests that stand between the server and the line.
  void SendBody(std::string body);  // one message
  void SendRaw(std::string bytes) { line->Send(std::move(bytes)); }

 private:
  friend class GameServer;
  Store& Records();
  void Deliver(std::string body);
  std::size_t Received(std::string_view bytes);
  bool Open(std::string body);  // false when it cannot be trusted

  std::shared_ptr<TcpConnection> line;
  std::string received, key;
  int messageIndex = 0;
};

}  // namespace Server
