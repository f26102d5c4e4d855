/*
 * Accepts connections, keeps a session for each, and passes their messages to the handlers. A
 * session joins the set when its line opens and leaves it when the line closes; it counts as a
 * player only while its gameServer is set. Connections, timers and posted jobs share one loop, and
 * other threads reach the server's state through Do.
 */
#include "server/game_server.hpp"

#include <future>

#include "server/channels.hpp"

GameServer::GameServer(ServerOptions given) : options(std::move(given)), accounts(options.accounts) {
  if (!options.tables.empty()) LoadTables(options.tables);
  voices = std::make_unique<VoiceRelay>(*this, loop, options.address);
  listener = std::make_unique<TcpListener>(
      loop, options.address, options.port, [this](std::shared_ptr<TcpConnection> line) {
        auto session = std::make_shared<Session>(*this, line);
        sessions.insert(session);
        line->Listen({.received = [session](std::string_view bytes) { return session->Received(bytes); },
                      .closed =
                          [this, session](const std::string&) {
                            // The lambda holds the session too, so it is still alive for
                            // LeaveChannel after leaving the set.
                            sessions.erase(session);
                            LeaveChannel(*session);
                          }});
      });
}

GameServer::~GameServer() {
  Do([&] {
    listener = nullptr;
    voices = nullptr;
  });
  CutLines();
}

int GameServer::Port() const { return listener->Port(); }

std::vector<Session*> GameServer::Sessions() const {
  std::vector<Session*> all;
  for (auto& session : sessions) all.push_back(session.get());
  return all;
}

std::vector<Session*> GameServer::Players() const {
  auto players = Sessions();
  std::erase_if(players, [](Session* session) { return !session->gameServer; });
  return players;
}

Session* GameServer::FindPlayer(int usersn) const {
  for (Session* player : Players())
    if (player->account->usersn == usersn) return player;
  return nullptr;
}

void GameServer::After(double seconds, std::function<void()> job) { loop.After(seconds, std::move(job)); }

void GameServer::Kick(Session& session) {
  LeaveChannel(session);
  session.Send<Qm::CS_PacketKickRes>();
  // Cleared together with the account, because FindPlayer reads the account of every session whose
  // gameServer is set.
  session.gameServer = 0;
  session.account = nullptr;
  session.Close();
}

// Call this only from outside the loop's thread, which would otherwise wait for a job that it must
// run itself.
void GameServer::Do(const std::function<void()>& job) {
  std::promise<void> done;
  loop.Post([&] {
    Guarded("GameServer.Do", job);
    done.set_value();
  });
  done.get_future().wait();
}

void GameServer::CutLines() {
  Do([&] {
    for (auto& session : sessions) session->line->Close();
    sessions.clear();
  });
  Do([] {});  // the lines close behind that job
}

void GameServer::Handle(Session& session, std::string_view body) {
  constexpr std::size_t kKept = 100;
  auto ids = Frames::ReadIds(body);
  auto& kept = received[ids.Key()];
  kept.emplace_back(body);
  if (kept.size() > kKept) kept.pop_front();

  // A handler in `replaced` takes precedence over the registered one.
  auto own = replaced.find(ids.Key());
  const Handler* handler = own != replaced.end() ? &own->second : Handlers::Find(ids.Key());
  std::string name = Format("message {0}/{1}", ids.id1, ids.id2);
  if (!handler) return LogInfo("Nobody answers " + name + ".");
  // Only messages whose first id is 0 are answered before the sign-in.
  if (ids.id1 != 0 && !session.gameServer) return LogWarning("Refused before the sign-in: " + name + ".");
  Guarded("the answer to " + name, [&] { handler->answer(session, body); });
}
