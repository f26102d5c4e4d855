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
  int gameServer = 0;  // that it has entered; see GameServer::Enter
  int channel = 0;
  int room = 0;      // 0: in none
  std::string host;  // address at which the client reaches the server, if it has told
  bool isInhabitant = false;
  std::int64_t number = 0;  // of the request that is served, if it has one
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
  void Grant();  // the request that runs: throws a Refusal when a release has changed what was paid by

  template <class T>
  void Send(std::function<void(T&)> fill = nullptr) {
    auto message = Message::New<T>();
    if (fill) fill(*message);
    Send(*message);
  }
  void Send(const Message& message, bool isNews = false);
  // What others do in a crowd: alone it leaves at once, and what follows within a tenth of a second together.
  void SendNews(const Message& message) { Send(message, true); }
  // If the answer to such a request can say so. It also repeats what was asked, by which windows know theirs.
  void Refuse(std::string_view request, Qm::ret_error_code why);
  void SendLatest(const Message& message);  // in place of those of its kind that this job has sent before

  // For whatever a player can make the server tell others, since a client takes only a few messages a frame.
  // The job runs at once, unless one of that topic has run within so many seconds: then it waits, and gives
  // way to any later one. What must not be merged is refused: Require(player.Allows("chat", 5, 10), ...).
  // That goes by account, so that a new line changes nothing.
  void Pace(const std::string& topic, double seconds, std::function<void(Session&)> job);
  bool Allows(const std::string& topic, int times, double seconds);

  // Slow work, which touches nothing of the server, on another thread; `then` is a job of its own. The line's
  // next request waits for it, and other addresses take turns with this one.
  void Aside(std::function<void()> work, std::function<void(Session&)> then);

  std::string Address() const;  // the client's, without its port
  std::string ServerAddress() const { return line && host.empty() ? line->Local() : host; }
  void Close();       // when all is sent; it is served no more
  void ChangeKeys();  // for a client that begins: sends it a new key, in force from the next message on

  // For tests that stand between the server and the line.
  void SendBody(std::string body, bool isNews = false);  // one message
  void SendRaw(std::string bytes) { line->Send(std::move(bytes)); }

 private:
  friend class GameServer;
  struct Topic {
    double until = -1;  // the end of its present stretch of time
    std::function<void(Session&)> waiting;
  };
  Store& Records();
  void Deliver(std::string body, bool isNews = false);
  void SendGathered(bool hasNews);
  void TellThatNothingIsKept();  // of this job, which it has asked for
  std::size_t Received(std::string_view bytes);
  void Serve();
  void ServeLater();
  static void CallNext(GameServer& server);
  bool Open(std::string body);  // false when it cannot be trusted
  void CloseWhenSent();
  void ShowTheDoor(const std::string& why);

  std::shared_ptr<TcpConnection> line;
  std::string received, key, gathered;
  double newsFrom = 0;  // until then news are gathered
  int messageIndex = 0, silentMinutes = 0;
  bool waits = false, isQueued = false, isClosing = false;
  std::map<std::string, Topic> topics;
};

}  // namespace Server
