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

// Holds one structure of each type, created on first access: state that need not outlast the server.
class FeatureStates {
 public:
  template <class T>
  T& Of() {
    static char kind;  // the address of `kind` is the key of T
    auto& one = all[&kind];
    if (!one) one = std::make_shared<T>();
    return *static_cast<T*>(one.get());
  }

 private:
  std::map<const void*, std::shared_ptr<void>> all;
};

// A client until it disconnects, or, without a connection, an inhabitant or a test's guest.
class Session : public std::enable_shared_from_this<Session> {
 public:
  Session(GameServer& server, std::shared_ptr<TcpConnection> line);

  GameServer& server;
  int usersn = 0;      // the player's number; 0 before the sign-in
  int gameServer = 0;  // 0: none; see GameServer::Enter
  int channel = 0;
  int room = 0;      // 0: none
  std::string host;  // address at which the client reaches the server, if known
  bool isInhabitant = false;
  std::int64_t number = 0;  // number of the current request; 0: none
  FeatureStates notes;

  template <class Record>
  Record& My() {
    return Records().Get<Record>(usersn);
  }
  void After(double seconds, std::function<void(Session&)> job);  // skips `job` if the player has left
  // Simulates a client's request, delayed: the same handler runs.
  template <class Request>
  void Ask(double seconds, std::function<void(Request&)> fill = nullptr) {
    auto request = Message::New<Request>();
    if (fill) fill(*request);
    Ask(seconds, *request);
  }
  void Ask(double seconds, const Message& request);
  std::function<void(const std::string& body)> inbox;  // receives messages if there is no connection
  void RollBack();                                     // drops the job's changes and messages
  void StoreGrantedRequest();  // stores the request's number; refuses if a release changed its prices

  template <class T>
  void Send(std::function<void(T&)> fill = nullptr) {
    auto message = Message::New<T>();
    if (fill) fill(*message);
    Send(*message);
  }
  void Send(const Message& message, bool isNews = false);
  // For frequent updates about others: sends the first at once, then batches them per tenth of a second.
  void SendBatched(const Message& message) { Send(message, true); }
  // Answers with `why` and the request's members, by which windows match it; not if the answer has no `res`.
  void Refuse(std::string_view request, Qm::ret_error_code why);
  void SendReplacingEarlier(const Message& message);  // replaces messages of this type that the job has sent

  // Rate limit for what a player can make the server send to others, since a client takes only a few messages
  // a frame. Runs the job at once, unless one of that topic ran within `seconds`: then it waits, and a later
  // one replaces it. Jobs that must not be merged use IsWithinRateLimit. It counts per account, so
  // reconnecting does not help.
  void RunRateLimited(const std::string& topic, double seconds, std::function<void(Session&)> job);
  bool IsWithinRateLimit(const std::string& topic, int times, double seconds);

  // Runs slow work, which must not touch the server, on another thread; `then` is a separate job. The next
  // request waits for it, and other addresses take turns with this one.
  void RunInBackground(std::function<void()> work, std::function<void(Session&)> then);

  std::string Address() const;  // the client's, without its port
  std::string ServerAddress() const { return line && host.empty() ? line->Local() : host; }
  void Close();       // disconnects after sending all messages; reads no more
  void ChangeKeys();  // for a client that starts: sends a new key, valid from the next message on

  // For tests that intercept messages.
  void SendBody(std::string body, bool isNews = false);  // sends one encoded message
  void SendRaw(std::string bytes) { line->Send(std::move(bytes)); }

 private:
  friend class GameServer;
  struct RateLimitedTopic {
    double until = -1;  // end of the current interval
    std::function<void(Session&)> waiting;
  };
  Store& Records();
  void Deliver(std::string body, bool isNews = false);
  void SendGathered(bool hasNews);
  void ReportFailedCommit();
  std::size_t Received(std::string_view bytes);
  void Serve();
  void ServeLater();
  static void ServeNext(GameServer& server);
  bool DecodeAndHandle(std::string body);  // false if invalid
  void CloseWhenSent();
  void Disconnect(const std::string& why);

  std::shared_ptr<TcpConnection> line;
  std::string received, key, gathered;
  double newsFrom = 0;  // earliest time to send news
  int messageIndex = 0, silentMinutes = 0;
  bool waits = false, isQueued = false, isClosing = false;
  std::map<std::string, RateLimitedTopic> topics;
};

}  // namespace Server
