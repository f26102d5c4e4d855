#pragma once
// The other end of every message: a small game server for one machine. What it answers stands in the files
// beside this one, a list of handlers in each:
//
//   const Handlers kMail{
//       On<Qm::CS_PacketMailReadReq>([](Session& player, const auto& request) {
//         player.Send<Qm::CS_PacketMailReadRes>([&](auto& answer) { answer.id = request.id; });
//       }),
//   };
//
// All handlers run on the server's own thread, one after the other. Only messages of the login family are
// taken from somebody who has not signed in and entered a game server.
#include <deque>
#include <filesystem>
#include <functional>
#include <map>
#include <set>

#include "client/protocol/messages/login.hpp"
#include "server/core/accounts.hpp"
#include "server/core/handlers.hpp"
#include "server/core/voice_relay.hpp"

namespace Server {

struct ServerOptions {
  std::string address = "127.0.0.1";  // another one lets other machines in
  int port = 0;                       // 0: any that is free
  std::string accounts;               // the file that keeps them; without one they are forgotten
  std::string tables;                 // a folder with the configuration tables that clients download
};

class GameServer {
 public:
  explicit GameServer(ServerOptions options = {});
  ~GameServer();
  int Port() const;
  const ServerOptions options;

  // For handlers.
  Store store;
  Accounts accounts{store};
  Notes notes;
  std::vector<Session*> Sessions() const;
  std::vector<Session*> Players() const;  // who has entered a game server
  Session* FindPlayer(int usersn) const;
  void After(double seconds, std::function<void()> job);  // by Time::Real, which tests turn
  Session& Admit(int usersn);                             // enters the game without a line
  void Leave(Session& session);                           // the game; its line stays
  void Kick(Session& session);                            // ends its session, and tells the client so
  void SetTable(int number, const std::string& name, const std::string& rows);
  std::map<int, Qm::CS_PacketBinFileRes> tables;  // as they are sent

  // For tests, from their own thread.
  int VoicePort() const { return voices->Port(); }
  void Do(const std::function<void()>& job);  // on the server's thread; returns when it is done
  template <class Request>
  void Replace(std::function<void(Session&, const Request&)> answer) {
    Do([&, handler = On<Request>(std::move(answer))] { replaced[handler.ids] = handler; });
  }
  template <class Request>
  void Restore() {
    Do([&] { replaced.erase(IdsOf<Request>()); });
  }
  template <class Request>
  std::vector<std::shared_ptr<Request>> Received() {  // the latest hundred
    std::vector<std::shared_ptr<Request>> found;
    Do([&] {
      for (auto& body : received[IdsOf<Request>()]) found.push_back(Message::Read<Request>(body));
    });
    return found;
  }
  // Gets each message in place of the line, and passes on what it likes with Session::SendBody: late, in
  // another order, or not at all. Set it with Do.
  std::function<void(Session&, const std::string& body)> between;
  void CutLines();

 private:
  friend class Session;
  void Handle(Session& session, std::string_view body);
  void Job(const std::function<void()>& job);
  void TakeBack();
  void RunWhatIsDue();
  void Tick();
  void LoadTables(const std::string& folder);
  std::map<std::string, std::filesystem::file_time_type> tableTimes;

  std::map<std::uint32_t, Handler> replaced;
  std::map<std::uint32_t, std::deque<std::string>> received;
  std::vector<std::function<void()>> outbox;  // of the job that runs
  std::multimap<double, std::function<void()>> timers;
  std::vector<std::shared_ptr<Session>> lineless;
  SocketLoop loop;
  std::set<std::shared_ptr<Session>> sessions;
  std::unique_ptr<TcpListener> listener;
  std::unique_ptr<VoiceRelay> voices;
};

}  // namespace Server

using Server::GameServer, Server::ServerOptions, Server::Session;  // for tests and programs
