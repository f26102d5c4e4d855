/*
 * Runs a player's session on the server's thread, from received bytes to sent frames. Received
 * collects bytes, Serve cuts them into frames, and DecodeAndHandle deciphers each, checks its
 * counter and runs its handler as a job. Send only adds to the server's outbox, so a failed job
 * sends nothing; Deliver later passes a message to the connection, or to an inhabitant's handlers.
 * Sessions whose address took much time lately wait in a queue shared by the server, and `waits`
 * halts a session during background work or a pause for flooding.
 */
#include "server/core/session.hpp"

#include <chrono>

#include "client/core/rc4.hpp"
#include "client/protocol/members.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/login.hpp"
#include "client/protocol/script_messages.hpp"
#include "server/core/accounts_kept.hpp"
#include "server/core/fair_queue.hpp"
#include "server/core/game_server.hpp"
#include "server/core/random_bytes.hpp"
#include "server/core/rate_limits.hpp"
#include "server/core/release.hpp"
#include "server/core/results.hpp"

namespace Server {

namespace {
// Limits of a connection's turn: this many requests, and no further one once `kTurn` has passed.
constexpr int kRequestsInTurn = 16;
constexpr std::chrono::milliseconds kTurn{3};
// Requests from an address wait in a queue if the latest ones took more time than this.
constexpr std::chrono::milliseconds kAtOnce{20};
// Seconds between batches of news: a full channel has news every 15 ms, and each sending costs much.
constexpr double kNewsTogether = 0.1;

// Limits messages per player or address: `kAtOnce` may come together, and `kPerSecond` in the long run.
template <class Whose, int kPerSecond, int kAtOnce>
class RecentMessages {
 public:
  // Returns how many seconds `whose` must pause, 0 or less for none.
  double Add(const Whose& whose, int messages) {
    const double now = Time::Real();
    std::erase_if(fadesAt, [&](auto& each) { return each.second <= now; });
    double& end = fadesAt.try_emplace(whose, now).first->second;
    // Each message moves the end by its share of a second. With 20 per second and 100 at once, 120
    // messages together move it 6 s ahead; 5 s are allowed, so the pause is 1 s.
    end += messages / double{kPerSecond};
    return end - now - kAtOnce / double{kPerSecond};
  }

 private:
  // When all messages of a sender will have faded. A time in the past means the same as no entry,
  // so Add may erase it.
  std::map<Whose, double> fadesAt;
};
// Messages from a player to the client that gets most. Per account, so reconnecting does not reset it.
using MessagesOfPlayers = RecentMessages<int, 20, 100>;
// Messages to one client from all players at an address. A client handles 150 a second, and twenty friends
// walking in one room make 80.
using MessagesOfAddresses = RecentMessages<std::string, 100, 300>;

// Seconds to delay the next request of a player who floods other clients, whatever the feature.
double FloodDelay(Session& player, const std::map<Session*, int>& told) {
  // The player's own limit counts the listener who gets most, not the sum: one message to each of
  // 30 people counts as 1.
  int most = 0;
  double quiet = 0;
  const std::string address = player.Address();
  for (auto& [listener, messages] : told) {
    most = std::max(most, messages);
    // Kept in the listener's notes, so each listener has a separate count for this address.
    quiet = std::max(quiet, listener->notes.Of<MessagesOfAddresses>().Add(address, messages));
  }
  return std::max(quiet, player.server.notes.Of<MessagesOfPlayers>().Add(player.usersn, most));
}

// One for the whole server, in its notes. The queue holds weak pointers, so waiting does not keep
// a session alive.
struct WaitingSessions {
  FairQueue<std::weak_ptr<Session>> turns;
  bool isNextCalled = false;
};

// Replaces a message that cannot be sent: numeric fields and an error code, so nobody waits.
std::string MakeErrorReply(const Message& message, Qm::ret_error_code why) {
  auto& members = message.Members();
  const auto rest = members.Make();
  for (auto& member : members.members)
    if (member.rule != Rule::Repeated && member.wire < Wire::Text)
      member.type->assign(member.In(rest.get()),
                          member.type->load(member.In(const_cast<Message*>(&message))));
  // Set after the copying, which would otherwise bring back the original result.
  if (auto* result = members.Find("res")) result->type->assign(result->In(rest.get()), why);
  return rest->Encode();
}

// Clients can break connections endlessly: logs some per minute, and counts the others.
void LogClosed(GameServer& server, const std::string& peer, const std::string& why) {
  constexpr int kNamed = 10, kSeconds = 60;
  struct Closed {
    int minute = 0, lines = 0;
  };
  auto& closed = server.notes.Of<Closed>();
  const int minute = Now() / kSeconds;
  // The count of a past minute is logged when the next line closes. After 25 in one minute, ten
  // are named, and the first in a later minute reports 15 more.
  if (std::exchange(closed.minute, minute) != minute) {
    if (closed.lines > kNamed) LogWarning(Format("{0} more lines were closed.", closed.lines - kNamed));
    closed.lines = 0;
  }
  if (++closed.lines <= kNamed) LogWarning(Format("The line to {0} is closed: {1}", peer, why));
}

}  // namespace

// Every connection begins with the built-in key, until ChangeKeys replaces it. `line` is empty for
// players without a connection.
Session::Session(GameServer& server, std::shared_ptr<TcpConnection> line)
    : server(server), line(std::move(line)), key(Rc4::BuiltInKey()) {}

Store& Session::Records() { return server.store; }
void Session::RollBack() { server.RollBack(); }

// Repeats MayCharge for values read after paying. Stores the request's number, in case its answer is lost.
void Session::StoreGrantedRequest() {
  // Throws before the number is stored. Answer catches the refusal, rolls the purchase back and
  // sends this code.
  Require(!server.catalogue.readings.isPaid || server.MayCharge(*this),
          Qm::ret_error_code::ERROR_SHOP_BUY_UNKNOWN);
  constexpr std::size_t kMost = 20;  // more answers than any client awaits
  if (!number || !gameServer) return;
  auto& granted = My<Kept::Granted>().numbers;
  granted.push_back(number);
  if (granted.size() > kMost) granted.erase(granted.begin());
}

void Session::After(double seconds, std::function<void(Session&)> job) {
  // The timer does not keep the session alive, and the job is dropped if the player is in no game
  // server by then.
  server.After(seconds, [weak = weak_from_this(), job] {
    if (auto self = weak.lock(); self && self->gameServer) job(*self);
  });
}

// Handles `request` later as if the client had sent it. It is encoded now, so later changes to it
// have no effect.
void Session::Ask(double seconds, const Message& request) {
  After(seconds, [body = request.Encode()](Session& self) { self.server.Handle(self, body); });
}

void Session::Send(const Message& message, bool isNews) {
  const std::string head = Frames::EncodeRequestNumber(number);  // answers repeat the request's number
  std::string body = head + message.Encode();
  if (body.size() + Frames::kHead > Frames::kMost) {
    server.LogOnce(LogLevel::Error, Format("{0} is too long to be sent.", message.Members().name));
    // The replacement repeats the head, so the client can still match it to its request.
    body = head + MakeErrorReply(message, Qm::ret_error_code::ERROR_OPERATE_FAILED);
  }
  server.outbox.push_back(
      {.to = shared_from_this(), .kind = &message.Members(), .body = std::move(body), .isNews = isNews});
}

void Session::Refuse(std::string_view request, Qm::ret_error_code why) {
  // Made once, on the first refusal. A request and its answer share their ids, so the request's
  // ids find the answer's type, here only types with a `res`.
  static const auto answers = [] {
    std::map<std::uint32_t, std::string> names;
    for (auto* info : reflect::ClassInfo::All())
      if (auto answer = !info->isObject && info->FindField("res") ? Message::Create(info->name) : nullptr)
        names[Frames::Ids{answer->Members().family, answer->Members().message}.Key()] = info->name;
    return names;
  }();
  const auto name = answers.find(Frames::ReadIds(request).Key());
  if (name == answers.end()) return;
  const auto answer = Messages::New(name->second);
  // The request's type follows from the name: CS_PacketLoginKeyRes gives CS_PacketLoginKeyReq.
  // Members with the same name and type are copied back, except secret ones.
  if (const auto asked = Message::Create(name->second.substr(0, name->second.rfind("Res")) + "Req")) {
    asked->Decode(request);
    for (auto& member : answer->Members().members)
      if (auto* same = asked->Members().Find(member.name); same && same->type == member.type && !same->secret)
        member.type->assign(member.In(answer.get()), same->type->load(same->In(asked.get())));
  }
  auto& result = *answer->Members().Find("res");
  result.type->assign(result.In(answer.get()), why);
  Send(*answer);
}

void Session::SendReplacingEarlier(const Message& message) {
  // Reaches only messages still in the outbox. The new one goes to the end, not to the place of
  // the earlier one.
  std::erase_if(server.outbox,
                [&](auto& step) { return step.to.get() == this && step.kind == &message.Members(); });
  Send(message);
}

// Runs the first job at once, and later only the latest of those that came too early. With 5
// seconds and calls at 0, 1 and 2, the first runs at 0, the third at 5, the second never, and
// another not before 10.
void Session::RunRateLimited(const std::string& name, double seconds, std::function<void(Session&)> job) {
  RateLimitedTopic& topic = topics[name];
  if (!topic.waiting && Time::Real() >= topic.until) {
    topic.until = Time::Real() + seconds;
    return job(*this);
  }
  server.outbox.push_back({[self = shared_from_this(), &topic, seconds, job] {
    // If a job was waiting already, its timer runs the new one instead.
    if (std::exchange(topic.waiting, job)) return;
    self->server.After(topic.until - Time::Real(), [self, &topic, seconds] {
      topic.until = Time::Real() + seconds;
      // Empties `waiting` even if the player has left the game server; otherwise later calls would
      // find a job waiting and start no timer.
      if (auto latest = std::exchange(topic.waiting, nullptr); self->gameServer) latest(*self);
    });
  }});
}

bool Session::IsWithinRateLimit(const std::string& topic, int times, double seconds) {
  // Counted by player number in the server's notes, so reconnecting does not reset it.
  return server.notes.Of<RateLimits>().Take(Format("{0} {1}", usersn, topic), times, seconds);
}

// `work` runs on another thread, so it must not touch the session or the store; `then` runs as a
// job on the server's thread. Until then the session handles no further request, which keeps
// requests in order.
void Session::RunInBackground(std::function<void()> work, std::function<void(Session&)> then) {
  server.outbox.push_back({[this, weak = weak_from_this(), work, then] {
    waits = true;
    server.aside->Post(Address(), [&server = server, weak, work, then] {
      if (weak.expired()) return;
      bool done = false;
      RunGuarded("work aside", [&] { work(), done = true; });
      server.loop.Post([weak, then, done] {
        auto self = weak.lock();
        if (!self || self->isClosing) return;
        // Cleared before the job, as `then` may start background work again. If `work` failed,
        // only `then` is skipped, and the session goes on.
        self->waits = false;
        if (done) self->server.RunJob([&] { then(*self); }, self.get());
        // Requests that were already in `received` would otherwise wait for the next bytes.
        self->Serve();
      });
    });
  }});
}

void Session::ReportFailedCommit() {
  constexpr double kMinute = 60;
  std::vector<std::string> answers;
  for (auto& step : server.outbox) {
    // Steps that only run a function have no receiver and no `kind`; the first test skips them
    // before the second reads it.
    if (step.to.get() != this || !step.kind->Find("res")) continue;
    auto answer = step.kind->Make();
    answer->Decode(step.body);
    answers.push_back(Frames::EncodeRequestNumber(Frames::ReadIds(step.body).number) +
                      MakeErrorReply(*answer, kNothingIsKept));
  }
  server.RollBack();
  if (answers.empty() && gameServer && IsWithinRateLimit("news of a full disk", 1, kMinute)) {
    auto notice = Message::New<Qm::CS_PacketSystemNoticeRes>();
    notice->notice = server.catalogue.Text("server_nothing_is_kept");
    answers.push_back(notice->Encode());
  }
  // Delivered directly, not through the outbox, whose job has failed.
  for (auto& answer : answers) Deliver(std::move(answer));
}

void Session::Deliver(std::string body, bool isNews) {
  if (line) return server.between ? server.between(*this, body) : SendBody(std::move(body), isNews);
  if (inbox) inbox(body);
  if (!isInhabitant) return;
  // Each reaction is put off with After, so it does not run in the middle of this delivery.
  for (auto& handler : Handlers::Find(Handler::Push, Frames::ReadIds(body).Key()))
    After(0, [&handler, body](Session& me) { handler.run(me, body); });
}

void Session::SendBody(std::string body, bool isNews) {
  std::size_t size = body.size();
  auto frame = Frames::Pack(std::move(body), key);
  if (!frame) return LogError(Format("An answer of {0} bytes is too long to be sent.", size));
  // Anything gathered before this message is news that waits for a timer. News at 0 s goes at
  // once, news at 0.015 s and 0.03 s goes together at 0.1 s. Another message at 0.05 s takes the
  // waiting news along, ahead of itself, so the order holds.
  const bool newsWait = !gathered.empty();
  gathered += *frame;
  if (!isNews || Time::Real() >= newsFrom) return SendGathered(isNews || newsWait);
  if (newsWait) return;
  server.timers.emplace(newsFrom, [weak = weak_from_this()] {
    // If such a message has sent the news early, `newsFrom` has moved on, and this timer does
    // nothing.
    if (auto self = weak.lock(); self && Time::Real() >= self->newsFrom) self->SendGathered(true);
  });
}

void Session::SendGathered(bool hasNews) {
  if (hasNews) newsFrom = Time::Real() + kNewsTogether;
  if (gathered.empty() || line->Send(std::exchange(gathered, {})) || !line->IsOpen()) return;
  LogClosed(server, line->Peer(), "nobody reads there.");
  server.Drop(*this);
}

std::string Session::Address() const {
  std::string peer = line ? line->Peer() : "";
  // Cuts off the port, so that all connections from one host count together.
  return peer.substr(0, peer.rfind(':'));
}

void Session::Close() {
  if (!line) return;
  // Through the outbox, so the job's earlier messages go first, and a failed job closes nothing.
  server.outbox.push_back({[self = shared_from_this()] { self->CloseWhenSent(); }});
}

void Session::CloseWhenSent() {
  // News that still waits must go before the line closes. From then on, Received discards what
  // arrives.
  SendGathered(false);
  isClosing = true;
  line->CloseWhenSent();
}

void Session::Disconnect(const std::string& why) {
  LogClosed(server, line->Peer(), why);
  CloseWhenSent();
}

void Session::ChangeKeys() {
  const std::string fresh = RandomBytes(8);
  auto answer = Message::New<Qm::CS_PacketLoginKeyRes>();
  for (char byte : fresh) answer->key.push_back(static_cast<std::uint8_t>(byte));
  SendBody(answer->Encode());  // sent at once: no message may come between the two keys
  key = fresh;
}

// Returns how many bytes were taken.
std::size_t Session::Received(std::string_view bytes) {
  silentMinutes = 0;
  if (isClosing) return bytes.size();
  if (waits || (isQueued && received.size() > Frames::kMost)) return 0;  // no bytes taken: offered again
  received += bytes;
  if (!isQueued)
    server.notes.Of<WaitingSessions>().turns.ServedTimeOf(Address()) > kAtOnce ? ServeLater() : Serve();
  return bytes.size();
}

void Session::Serve() {
  std::size_t done = 0;
  const auto begin = std::chrono::steady_clock::now();
  // The first request of a turn always runs, so every turn makes progress. The time is checked
  // only between requests: a slow handler is not interrupted.
  const auto hasHadItsTurn = [&](int served) {
    return served > kRequestsInTurn || (served > 1 && std::chrono::steady_clock::now() > begin + kTurn);
  };
  for (int served = 0; !waits && !isQueued && !isClosing && received.size() - done >= Frames::kHead;) {
    std::size_t length = Frames::Length(received.data() + done);
    if (received.size() - done < length) break;
    // The 17th request is not added to `done`, so its bytes stay in `received` for the next turn.
    if (hasHadItsTurn(++served))
      ServeLater();
    else if (length > Frames::kHead &&
             DecodeAndHandle(received.substr(done + Frames::kHead, length - Frames::kHead)))
      done += length;
    else
      Disconnect("what comes from there makes no sense.");
  }
  received.erase(0, done);
  server.notes.Of<WaitingSessions>().turns.AddServedTime(Address(), std::chrono::steady_clock::now() - begin);
}

void Session::ServeLater() {
  isQueued = true;
  server.notes.Of<WaitingSessions>().turns.Add(Address(), weak_from_this());
  ServeNext(server);
}

// Serves one waiting session per call of the loop, so that new connections are served in between.
void Session::ServeNext(GameServer& server) {
  auto& lines = server.notes.Of<WaitingSessions>();
  // At most one call is posted at a time, however many sessions wait.
  if (lines.turns.IsEmpty() || std::exchange(lines.isNextCalled, true)) return;
  server.loop.Post([&server] {
    auto& lines = server.notes.Of<WaitingSessions>();
    // Cleared before ServeNext below, which could not post the next call otherwise.
    lines.isNextCalled = false;
    std::shared_ptr<Session> next;
    while (!lines.turns.IsEmpty() && !next) next = lines.turns.Next().second.lock();
    ServeNext(server);
    if (!next) return;
    // Serve handles nothing while this is set.
    next->isQueued = false;
    next->Serve();
    if (!next->line->IsOpen()) server.Drop(*next);  // disconnected while it waited: gets no further turn
  });
}

// False if the message is malformed or out of order; Serve then disconnects. A handler's failure
// does not count.
bool Session::DecodeAndHandle(std::string body) {
  Frames::Decipher(body, key);
  int index = static_cast<std::uint8_t>(body.back());
  body.pop_back();
  try {
    auto ids = Frames::ReadIds(body);
    if (ids.Key() == 0) messageIndex = 0;  // a key request restarts the count
    if (index != messageIndex) return false;
    // The counter is one byte: 0 follows 255.
    messageIndex = (messageIndex + 1) & 0xff;
  } catch (const std::exception&) {
    return false;
  }
  double quiet = 0;
  const auto handle = [&] {
    server.Handle(*this, body);
    // Counted within the job, while its messages are still in the outbox.
    std::map<Session*, int> told;
    for (auto& step : server.outbox)
      if (step.to && step.to.get() != this && step.to->line) ++told[step.to.get()];
    if (!told.empty()) quiet = FloodDelay(*this, told);
  };
  if (CheckForNewRelease(server)) server.RunJob([this] { server.LoadTables(); });
  server.RunJob(handle, this);
  // If background work has begun, it will clear `waits` itself, so no pause is added.
  if (quiet <= 0 || waits) return true;
  waits = true;
  server.timers.emplace(Time::Real() + quiet, [weak = weak_from_this()] {
    if (auto self = weak.lock()) self->waits = false, self->ServeLater();
  });
  return true;
}

}  // namespace Server
