#include "server/core/game_server.hpp"

#include <future>

namespace Server {

GameServer::GameServer(ServerOptions given) : options(std::move(given)), store(options.accounts) {
  if (!options.tables.empty()) Do([&] { LoadTables(options.tables); });
  Do([&] {
    Session nobody(*this, nullptr);
    for (auto& handler : Handlers::Find(Handler::Starting)) handler.run(nobody, {});
    Tick();
  });
  voices = std::make_unique<VoiceRelay>(*this, loop, options.address);
  listener = std::make_unique<TcpListener>(
      loop, options.address, options.port, [this](std::shared_ptr<TcpConnection> line) {
        auto session = std::make_shared<Session>(*this, line);
        sessions.insert(session);
        line->Listen({.received = [session](std::string_view bytes) { return session->Received(bytes); },
                      .closed =
                          [this, session](const std::string&) {
                            sessions.erase(session);
                            Job([&] { Leave(*session); });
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
  for (auto& session : lineless) all.push_back(session.get());
  return all;
}

std::vector<Session*> GameServer::Players() const {
  auto players = Sessions();
  std::erase_if(players, [](Session* session) { return !session->gameServer; });
  return players;
}

Session* GameServer::FindPlayer(int usersn) const {
  for (Session* player : Players())
    if (player->usersn == usersn) return player;
  return nullptr;
}

Session& GameServer::Admit(int usersn) {
  Session& session = *lineless.emplace_back(std::make_shared<Session>(*this, nullptr));
  session.usersn = usersn;
  session.gameServer = session.channel = 1;
  return session;
}

void GameServer::Leave(Session& session) {
  if (!session.gameServer) return;
  for (auto& handler : Handlers::Find(Handler::Leaving)) handler.run(session, {});
  session.gameServer = 0;
}

void GameServer::Kick(Session& session) {
  Leave(session);
  session.Send<Qm::CS_PacketKickRes>();
  session.usersn = 0;
  session.Close();
}

void GameServer::After(double seconds, std::function<void()> job) {
  outbox.push_back([this, due = Time::Real() + seconds, job] { timers.emplace(due, job); });
}

// All or nothing: the store first, and only then does anybody hear of it.
void GameServer::Job(const std::function<void()>& job) {
  Guarded("the server", [&] {
    job();
    store.Commit();
    while (!outbox.empty())
      for (auto& step : std::exchange(outbox, {})) step();
  });
  TakeBack();
}

void GameServer::TakeBack() {
  store.Forget();
  outbox.clear();
}

void GameServer::RunWhatIsDue() {
  while (!timers.empty() && timers.begin()->first <= Time::Real())
    Job(timers.extract(timers.begin()).mapped());
}

void GameServer::Tick() {
  RunWhatIsDue();
  loop.After(0.02, [this] { Tick(); });
}

void GameServer::Do(const std::function<void()>& job) {
  std::promise<void> done;
  loop.Post([&] {
    RunWhatIsDue();
    Job(job);
    RunWhatIsDue();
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

  auto own = replaced.find(ids.Key());
  auto& known = Handlers::Find(Handler::Request, ids.Key());
  std::string name = NameOf(static_cast<Qm::PacketID2>(ids.id2));
  if (own == replaced.end() && known.empty()) return LogWarning("Nobody answers " + name + ".");
  if (ids.id1 != 0 && !session.gameServer) return LogWarning("Refused before the sign-in: " + name + ".");
  try {
    (own != replaced.end() ? own->second : known.front()).run(session, body);
  } catch (const std::exception& error) {
    throw std::runtime_error("the answer to " + name + ": " + error.what());
  }
}

}  // namespace Server
