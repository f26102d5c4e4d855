#pragma once
// The server side of every message: a small game server for one machine. Most handlers are in the folders
// beside this one, in lists (see handlers.hpp).
//
// All handlers run on the server's own thread, one after the other. Before signing in and entering a game
// server, clients may send only messages of the login family.
#include <any>
#include <deque>
#include <filesystem>
#include <functional>
#include <map>
#include <set>

#include "client/protocol/messages/login.hpp"
#include "engine/base/time.hpp"
#include "server/core/accounts.hpp"
#include "server/core/catalogue.hpp"
#include "server/core/fair_thread.hpp"
#include "server/core/handlers.hpp"
#include "server/core/voice_relay.hpp"

namespace Server {

struct ServerOptions {
  std::string address = "127.0.0.1";             // by default, only this machine connects
  int port = 0, voicePort = 0;                   // 0: any free port
  std::string database;                          // the store's file; if empty, nothing is saved
  std::string content = "build/content/server";  // the catalogue and the tables that handlers read
  std::string tables;                            // a folder with the tables that clients download
  int mostFromOneAddress = 100;                  // connections at once, new accounts per hour

  // Returns the address to listen on. `address` may be a router's, and the operator's client uses 127.0.0.1.
  std::string ListenAddress() const { return address == "127.0.0.1" ? address : "0.0.0.0"; }
};

inline int Now() { return static_cast<int>(Time::Utc() / 1000); }  // seconds, as in messages

class GameServer {
 public:
  explicit GameServer(ServerOptions options = {});
  ~GameServer();
  int Port() const;
  const ServerOptions options;

  // Members that handlers use.
  Catalogue catalogue;
  // A table of the server's content: Rows<Qm::SceneInfo>("scene"), Rows<int>("charmlevellist"). The
  // reference holds until the end of the job.
  template <class Row>
  const std::vector<Row>& Rows(const std::string& table);
  Store store;
  Accounts accounts{store};
  FeatureStates notes;
  std::vector<Session*> Sessions() const;
  std::vector<Session*> Players() const;  // everyone in a game server, by number; inhabitants, too
  Session* FindPlayer(int usersn) const;
  void After(double seconds, std::function<void()> job);  // by Time::Real, which tests may advance
  void Enter(Session& session, int gameServer);
  Session& Admit(int usersn);    // lets a player in without a connection
  void Leave(Session& session);  // the player leaves the game server, but stays connected
  void Kick(Session& session);   // notifies the client, and disconnects it
  void SetTable(int number, const std::string& name, const std::string& rows);
  std::map<int, Qm::CS_PacketBinFileRes> tables;  // by table number, ready to send
  // Call before taking money or items, and after reading any price or amount. False if a release may have
  // changed anything that the running job has read, and the client may still show the old value.
  bool MayCharge(Session& player);
  VoiceRelay& Voices() { return *voices; }

  // For other threads: runs `job` on the server's thread, and waits for it. False if it failed.
  bool Do(const std::function<void()>& job);

  // For tests, from their own thread: replaces the handler of a request.
  template <class Request>
  void Replace(std::function<void(Session&, const Request&)> answer) {
    Do([&, handler = On<Request>(std::move(answer))] { replaced[handler.ids] = handler; });
  }
  template <class Request>
  void Restore() {
    Do([&] { replaced.erase(MessageKeyOf<Request>()); });
  }
  static inline bool recordsRequests = false;  // requests hold passwords: only for tests
  template <class Request>
  std::vector<std::shared_ptr<Request>> Received() {  // the latest hundred of this type from clients
    std::vector<std::shared_ptr<Request>> found;
    Do([&] {
      for (auto& body : received[MessageKeyOf<Request>()]) found.push_back(Message::Read<Request>(body));
    });
    return found;
  }
  // For tests: receives each message instead of the connection, and may pass it on with Session::SendBody:
  // late, reordered, or not at all. Set it with Do.
  std::function<void(Session&, const std::string& body)> between;
  void CutLines();

 private:
  friend class Session;
  friend class VoiceRelay;
  struct Step {                   // runs after a successful job
    std::function<void()> run;    // empty if the step sends a message
    std::shared_ptr<Session> to;  // receiver of the message
    const MemberTable* kind = nullptr;
    std::string body;
    bool isNews = false;
  };
  void Accept(std::shared_ptr<TcpConnection> line);
  void DropIfSilent(std::weak_ptr<Session> session);
  void Drop(Session& session);  // disconnects; leaves the game after the running job
  void Handle(Session& session, std::string_view body);
  bool RunJob(const std::function<void()>& job, Session* asking = nullptr);
  void RollBack();
  void RunDueTimers();
  void Tick();
  std::string ReadContent(const std::string& file) const;
  void LoadTables();
  bool LoadCatalogue();  // true if changed
  void LogOnce(LogLevel level, const std::string& line);

  std::map<std::string, std::filesystem::file_time_type> tableTimes;
  std::map<std::string, std::any> rows;
  std::map<std::size_t, Handler> replaced;
  std::map<std::uint32_t, std::deque<std::string>> received;
  std::set<std::string> told;  // lines that LogOnce has logged
  std::vector<Step> outbox;    // steps of the running job
  std::map<int, Session*> players;
  SocketLoop loop;  // the members below may hold connections: destroyed first
  std::multimap<double, std::function<void()>> timers;
  std::vector<std::shared_ptr<Session>> lineless;
  std::set<std::shared_ptr<Session>> sessions;
  std::unique_ptr<FairThread> aside = std::make_unique<FairThread>();
  std::unique_ptr<TcpListener> listener;
  std::unique_ptr<VoiceRelay> voices;
  bool hasEnded = false;
};

template <class Row>
const std::vector<Row>& GameServer::Rows(const std::string& table) {
  catalogue.readings.NoteRead(table);
  auto& known = rows[table];
  if (!known.has_value()) {
    const std::string bytes = ReadContent("tables/" + table + ".bytes");
    if constexpr (std::is_same_v<Row, int>) {
      known = ReadNumbers(bytes);
    } else {
      std::vector<Row> all;
      for (auto& row : ReadRows(Row::Table(), bytes)) all.push_back(static_cast<Row&>(*row));
      known = std::move(all);
    }
  }
  return std::any_cast<const std::vector<Row>&>(known);
}

}  // namespace Server

using Server::GameServer, Server::ServerOptions, Server::Session;  // for tests and programs
