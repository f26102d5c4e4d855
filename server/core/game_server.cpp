#include "server/core/game_server.hpp"

#include <fstream>
#include <future>

#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/strangers.hpp"
#include "engine/base/frozen_clock.hpp"
#include "server/core/damaged_record.hpp"
#include "server/core/every.hpp"
#include "server/core/results.hpp"

namespace Server {

namespace {
constexpr double kTick = 0.02, kTablesEvery = 1, kMinute = 60;
constexpr int kSilentMinutes = 15;  // clients ping twice a minute, but not in the background
constexpr std::size_t kRecorded = 100;

auto LocationOf(const Session* asking) {
  return asking ? std::tuple(asking->usersn, asking->gameServer, asking->channel, asking->room)
                : std::tuple(0, 0, 0, 0);
}
}  // namespace

GameServer::GameServer(ServerOptions given)
    : options(std::move(given)),
      catalogue(*Message::Read<Qm::Catalogue>(ReadContent("catalogue.bytes"))),
      store(options.database) {
  // Opens the ports first, as this may fail. Clients are served once the start handlers have run.
  std::promise<void> opened;
  loop.Post([&] {
    try {
      voices = std::make_unique<VoiceRelay>(*this, loop, options.ListenAddress(), options.voicePort);
      listener = std::make_unique<TcpListener>(loop, options.ListenAddress(), options.port,
                                               [this](auto line) { Accept(std::move(line)); });
    } catch (...) {
      return opened.set_exception(std::current_exception());
    }
    if (!options.tables.empty()) {
      RunJob([&] { LoadTables(); });
      RunJob([&] { Every(*this, kTablesEvery, [](GameServer& server) { server.LoadTables(); }); });
    }
    Session nobody(*this, nullptr);
    for (auto& handler : Handlers::Find(Handler::Starting)) RunJob([&] { handler.run(nobody, {}); });
    Tick();
    opened.set_value();
  });
  opened.get_future().get();
}

GameServer::~GameServer() {
  Do([&] { listener = nullptr; });
  CutLines();
  Do([&] {
    hasEnded = true;
    timers.clear();
  });
  aside = nullptr;
  Do([&] {  // background work has ended, and adds no more timers
    timers.clear();
    voices = nullptr;  // no more voice traffic
    notes = {};        // may hold connections: destroy before the loop
  });
}

int GameServer::Port() const { return listener->Port(); }

std::string GameServer::ReadContent(const std::string& file) const {
  const std::string path = options.content + "/" + file;
  std::ifstream in(path, std::ios::binary);
  if (!in) throw std::runtime_error(path + " is not there. Has the content been built?");
  return {std::istreambuf_iterator<char>(in), {}};
}

void GameServer::LogOnce(LogLevel level, const std::string& line) {
  if (told.insert(line).second) WriteLog(level, line);
}

// Sessions

void GameServer::Accept(std::shared_ptr<TcpConnection> line) {
  auto session = std::make_shared<Session>(*this, line);
  const std::string address = session->Address();
  if (std::ranges::count(sessions, address, [](auto& each) { return each->Address(); }) >=
      options.mostFromOneAddress)
    return LogOnce(LogLevel::Warning, Format("{0} has as many lines as one address may.", address));
  sessions.insert(session);
  line->Listen({.received = [session](std::string_view bytes) { return session->Received(bytes); },
                .closed =
                    [this, session](const std::string&) {
                      if (!session->isQueued) Drop(*session);  // a queued session: after its last requests
                    }});
  DropIfSilent(session);
}

// Drops a session that has not signed in after a minute, or has been silent for `kSilentMinutes`.
void GameServer::DropIfSilent(std::weak_ptr<Session> session) {
  timers.emplace(Time::Real() + kMinute, [this, session] {
    auto watched = session.lock();
    if (!watched) return;
    if (!watched->usersn || ++watched->silentMinutes > kSilentMinutes) return Drop(*watched);
    DropIfSilent(session);
  });
}

void GameServer::Drop(Session& session) {
  session.isClosing = true;
  loop.Post([this, gone = session.shared_from_this()] {
    RunJob([&] { Leave(*gone); });
    sessions.erase(gone);
  });
  session.line->Close();
}

void GameServer::CutLines() {
  Do([&] {
    for (auto& session : sessions) Drop(*session);
  });
}

std::vector<Session*> GameServer::Sessions() const {
  std::vector<Session*> all;
  for (auto& session : sessions) all.push_back(session.get());
  for (auto& session : lineless) all.push_back(session.get());
  return all;
}

std::vector<Session*> GameServer::Players() const {
  std::vector<Session*> all;
  for (auto& [usersn, player] : players) all.push_back(player);
  return all;
}

Session* GameServer::FindPlayer(int usersn) const {
  auto found = players.find(usersn);
  return found == players.end() ? nullptr : found->second;
}

void GameServer::Enter(Session& session, int gameServer) {
  if (Session* before = FindPlayer(session.usersn)) Leave(*before);
  session.gameServer = gameServer;
  players[session.usersn] = &session;
}

Session& GameServer::Admit(int usersn) {
  Session& session = *lineless.emplace_back(std::make_shared<Session>(*this, nullptr));
  session.usersn = usersn;
  Enter(session, 1);
  session.channel = 1;
  return session;
}

void GameServer::Leave(Session& session) {
  if (!session.gameServer) return;
  // One feature's failure must not keep the player in the others.
  for (auto& handler : Handlers::Find(Handler::Leaving))
    RunGuarded("a player's leaving", [&] { handler.run(session, {}); });
  players.erase(session.usersn);
  session.gameServer = 0;
}

void GameServer::Kick(Session& session) {
  Leave(session);
  session.Send<Qm::CS_PacketKickRes>();
  session.usersn = 0;
  session.Close();
}

// Jobs

// Runs a job, all or nothing: commits the store, and only then sends messages. If that fails, `asking` still
// gets an answer. Each request, timer and inhabitant's step is one job, during which the clock stands still.
bool GameServer::RunJob(const std::function<void()>& job, Session* asking) {
  const FrozenClock clock;
  const auto before = LocationOf(asking);
  catalogue.readings.latest = 0, catalogue.readings.isPaid = false;
  bool isKept = false;
  try {
    job();
    try {
      store.Commit();
    } catch (const std::exception&) {
      if (asking) asking->ReportFailedCommit();
      throw;
    }
    isKept = true;
    while (!outbox.empty())
      for (auto& step : std::exchange(outbox, {}))
        step.run ? step.run() : step.to->Deliver(std::move(step.body), step.isNews);
  } catch (const std::exception& error) {  // logged once, as it may recur every second
    LogOnce(LogLevel::Exception, std::string("the server: ") + error.what());
  }
  RollBack();
  if (!isKept && LocationOf(asking) != before && asking->line)  // the client missed its move: reconnect it
    asking->Disconnect("nothing came of its way to another place.");
  return isKept;
}

void GameServer::RollBack() {
  store.RollBack();
  outbox.clear();
}

void GameServer::After(double seconds, std::function<void()> job) {
  outbox.push_back({[this, due = Time::Real() + seconds, job] { timers.emplace(due, job); }});
}

void GameServer::RunDueTimers() {
  while (!timers.empty() && timers.begin()->first <= Time::Real())
    RunJob(timers.extract(timers.begin()).mapped());
}

void GameServer::Tick() {
  if (hasEnded) return;
  RunDueTimers();
  loop.After(kTick, [this] { Tick(); });
}

bool GameServer::Do(const std::function<void()>& job) {
  std::promise<bool> done;
  loop.Post([&] {
    RunDueTimers();
    const bool isKept = RunJob(job);
    RunDueTimers();
    loop.Post([&done, isKept] { done.set_value(isKept); });  // after everything that the job posted
  });
  return done.get_future().get();
}

namespace {
struct ToldOfDamage {  // per session
  bool isTold = false;
};

struct ServedRequest {  // a request, while its handler runs
  ServedRequest(Session& session, std::int64_t number) : session(session) { session.number = number; }
  ~ServedRequest() { session.number = 0; }
  Session& session;
};
}  // namespace

void GameServer::Handle(Session& session, std::string_view body) {
  const auto ids = Frames::ReadIds(body);
  const ServedRequest served{session, ids.number};
  if (recordsRequests && !session.isInhabitant) {
    auto& kept = received[ids.Key()];
    kept.emplace_back(body);
    if (kept.size() > kRecorded) kept.pop_front();
  }

  const auto place = LocationOf(&session);
  auto name = [&]() -> std::string {  // unknown ids share a name, so that they cannot fill the log
    auto* known = EnumNamesOf(Qm::PacketID2{}).Find(ids.id2);
    return known ? known->name : "a message without a name";
  };
  if (ids.id1 != 0 && !session.gameServer)
    return LogOnce(LogLevel::Warning, "Refused before the sign-in: " + name() + ".");
  auto own = replaced.find(ids.Key());
  auto& known = Handlers::Find(Handler::Request, ids.Key());
  try {
    const StrictReading strict({.keepsUnknown = false});  // unknown members must not be stored or sent
    if (own == replaced.end() && known.empty()) {
      LogOnce(LogLevel::Error, "Nobody answers " + name() + ".");
      return session.Refuse(body, kUnknownRequest);  // ends the client's wait
    }
    (own != replaced.end() ? own->second : known.front()).run(session, body);
  } catch (const DamagedMessage& error) {
    if (!session.line) throw;
    RollBack();
    session.Disconnect(name() + " is damaged: " + error.what());
  } catch (const DamagedRecord& damage) {  // the player's own record, or another's
    RollBack();
    LogOnce(LogLevel::Error, Format("the answer to {0}: {1}", name(), damage.what()));
    session.Refuse(body, kCannotBeRead);
    const bool isSilent = outbox.empty();                       // the answer has no field for a refusal
    if (LocationOf(&session) != place) return session.Close();  // the client does not know of its move
    if ((isSilent || session.gameServer) && !std::exchange(session.notes.Of<ToldOfDamage>().isTold, true))
      session.Send<Qm::CS_PacketSystemNoticeRes>(
          [&](auto& notice) { notice.notice = catalogue.Text("server_cannot_be_read"); });
  } catch (const Refusal& refusal) {  // the handler has not answered it; logged once, as it may recur
    RollBack();
    LogOnce(LogLevel::Error, Format("the answer to {0}: {1}", name(), refusal.what()));
    session.Refuse(body, refusal.code);
  } catch (const std::exception& error) {  // a bug, or a table row that an operator edited
    RollBack();
    LogOnce(LogLevel::Exception, Format("the answer to {0}: {1}", name(), error.what()));
    session.Refuse(body, Qm::ret_error_code::ERROR_OPERATE_FAILED);
    if (LocationOf(&session) != place) session.Close();
  }
}

}  // namespace Server
