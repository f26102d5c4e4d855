#pragma once
#include <functional>
#include <memory>
#include <string>

#include "client/net/frames.hpp"
#include "client/protocol/message.hpp"
#include "engine/data/json.hpp"
#include "engine/net/sockets.hpp"

class GameServer;
struct Account;

// A client, from its first message until its line ends.
class Session {
 public:
  Session(GameServer& server, std::shared_ptr<TcpConnection> line);

  GameServer& server;
  Account* account = nullptr;  // once signed in
  int gameServer = 0;          // that it has entered
  int channel = 0;
  int room = 0;                 // 0: in none
  Json notes = Json::Object();  // what handlers remember for as long as the line stands

  template <class T>
  void Send(std::function<void(T&)> fill = nullptr) {
    auto message = Message::New<T>();
    if (fill) fill(*message);
    Send(*message);
  }
  void Send(const Message& message);
  std::string Address() const;  // the client's, without its port
  std::string ServerAddress() const { return line->Local(); }
  void Close();       // when all is sent
  void ChangeKeys();  // for a client that begins: sends it a new key, in force from the next message on

  // For tests that stand between the server and the line.
  void SendBody(std::string body);  // one message
  void SendRaw(std::string bytes) { line->Send(std::move(bytes)); }

 private:
  friend class GameServer;
  std::size_t Received(std::string_view bytes);
  bool Open(std::string body);  // false when it cannot be trusted

  std::shared_ptr<TcpConnection> line;
  std::string received, key;
  int messageIndex = 0;
};

// What answers one message.
struct Handler {
  std::uint32_t ids = 0;
  std::function<void(Session&, std::string_view body)> answer;
};

template <class Request>
Handler On(std::function<void(Session&, const Request&)> answer) {
  Frames::Ids ids{static_cast<int>(Request::kFamily), static_cast<int>(Request::kMessage)};
  return {ids.Key(), [answer](Session& session, std::string_view body) {
            answer(session, *Message::Read<Request>(body));
          }};
}

// A list that joins what the server answers. It stands at the top level of a source.
class Handlers {
 public:
  Handlers(std::initializer_list<Handler> list);
  static const Handler* Find(std::uint32_t ids);
};
